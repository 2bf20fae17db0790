import { markup } from '../../base/markup'
import type { Scope } from '../../base/scope'
import { tabStored } from '../../base/storage'
import { type Content, setContent } from '../../lang/phrases'
import { makeBigWindow } from './bigwindow'
import type { BigWindow } from './stack'

declare module '../../base/storage' {
  interface TabKeys {
    /** Something important was just on the screen: the next advertisement comes at its shorter delay. */
    showingAd: string
  }
}

const LONG_QUESTION = 100
let window: BigWindow | undefined

/** Asks a question; true only for {Yes}. It closes when what it is about is over. */
export async function askConfirm(question?: Content, within?: Scope): Promise<boolean> {
  if (within?.ended) return false
  window ??= makeBigWindow(
    { id: 'confirmwindow', compact: true },
    markup`<form class="question column">
      <p class="questiontext"></p>
      <div class="buttons">
        <button type="button" data-closeselect="no">{No}</button>
        <button type="button" name="yes" class="primary" data-closeselect="yes">{Yes}</button>
      </div>
    </form>`,
  )
  const text = window.querySelector<HTMLElement>('.questiontext')!
  setContent(text, question || '{Confirmation}')
  text.classList.toggle('long', text.textContent.length > LONG_QUESTION)
  tabStored.set('showingAd', 'true')
  return (await window.promiseShow(within)) === 'yes' && !within?.ended
}
