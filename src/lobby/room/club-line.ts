import type { ClubModule } from '../../core/commands/effects'
import type { User } from '../../core/users/user'
import { loadModule } from '../../runtime/modules/loader'

/** What the club's line needs of the view. */
export interface ClubView {
  readonly team: User | undefined
  readonly headersArea: HTMLElement
}

declare module '../../core/commands/effects' {
  interface ClubModule {
    /** The line of the club in view: the user's balance there, and the way to manage it. */
    TeamLine: new (
      view: ClubView,
    ) => { update(): void }
  }
}

/** Shows the club's line once a club is in view; from then on it follows the view. */
export class ClubLine {
  private line: InstanceType<ClubModule['TeamLine']> | undefined

  constructor(private readonly view: ClubView) {}

  async update(): Promise<void> {
    if (!this.line && !this.view.team) return
    const club = await loadModule('mods/team')
    this.line ??= club && new club.TeamLine(this.view)
    this.line?.update()
  }
}
