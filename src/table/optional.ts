import { log } from '../base/log'
import { hasModule, loadModule, type ModuleName } from '../runtime/modules/loader'

/** A module that the table can do without: undefined when this build lacks it, or it could not be loaded. */
export async function loadOptional<T>(name: string): Promise<T | undefined> {
  if (!hasModule(name)) return undefined
  try {
    return (await loadModule(name as ModuleName)) as T
  } catch {
    log(`game: going on without ${name}`)
    return undefined
  }
}

/** Plays an effect on an element, once the effects are there. */
export async function playEffect(name: 'puff' | 'explode', element: HTMLElement): Promise<void> {
  const effects = await loadOptional<Partial<Record<typeof name, (element: HTMLElement) => unknown>>>('mods/effects')
  await effects?.[name]?.(element)
}
