import type { Area, Commands } from '../area'

/** Commands that only tell where a client is and that it lives. */
export class Liveness implements Area {
  readonly commands: Commands = {
    getstartplace: () => undefined,
    void: () => undefined,
    interact: () => undefined,
    bye: () => undefined,
    iamhere: () => undefined,
    register: () => undefined,
  }
}
