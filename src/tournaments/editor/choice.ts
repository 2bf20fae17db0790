import { stored } from '../../base/storage'
import { tourEditor } from '../../runtime/actions/features'
import { loadModule } from '../../runtime/modules/loader'
import type { EditStartReply } from './draft'
import type { CreateParams } from './opening'

/** What both editors offer. */
export interface EditorModule {
  create(params: string | CreateParams): Promise<void>
  clone(tourid: string | number): Promise<void>
  edit(params: { tourid?: unknown }): Promise<void>
  /** Opens the editor on parameters that are known already. */
  open(reply: EditStartReply): void
}

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/touredit': EditorModule
    'mods/touredit_tools': EditorModule
  }
}

/** The editor that the user has chosen. */
export const loadEditor = (): Promise<EditorModule | undefined> => loadModule(tourEditor())

/** Goes on in the other editor with what was entered. */
export async function switchEditor(to: 'new' | 'old', reply: EditStartReply): Promise<void> {
  stored.set('touredit_interface', to)
  ;(await loadEditor())?.open(reply)
}
