import { log } from '../base/log'
import { type LazyModules, loadModule, type ModuleName } from '../runtime/modules/loader'

/** A module that the table can do without: undefined when this page lacks it, or it could not be loaded. */
export async function loadOptional<K extends ModuleName>(name: K): Promise<LazyModules[K] | undefined> {
  try {
    return await loadModule(name)
  } catch {
    log(`game: going on without ${name}`)
    return undefined
  }
}

/** Plays an effect on an element, once the effects are there. */
export async function playEffect(name: 'puff' | 'explode', element: HTMLElement): Promise<void> {
  await (await loadOptional('mods/effects'))?.[name](element)
}
