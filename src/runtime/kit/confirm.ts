import { Bus } from '../../base/bus'
import { markup } from '../../base/markup'
import { Scope } from '../../base/scope'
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

let last: Promise<unknown> = Promise.resolve()
let unanswered: { words: string; within: Scope | undefined }[] = []

/**
 * Asks a question; true only for {Yes}. It is answered "no" when what it is about has ended, or the person has gone. One
 * that comes while another is open waits its turn; the same one about the same, from a second press, is not asked again.
 */
export async function askConfirm(question?: Content, within?: Scope): Promise<boolean> {
  const words = String(question ?? '')
  if (unanswered.some(each => each.words === words && each.within === within)) return false
  const asked = { words, within }
  unanswered.push(asked)
  const forget = () => (unanswered = unanswered.filter(each => each !== asked))
  const answer = last.then(() => ask(question, within)).finally(forget)
  last = answer.catch(() => {})
  return answer
}

async function ask(question: Content, within = new Scope()): Promise<boolean> {
  if (within.ended) return false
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
  const moment = within.child()
  moment.add(Bus.on('loggedout', () => moment.end()))
  const isYes = (await window.promiseShow(moment)) === 'yes' && !moment.ended
  moment.end()
  return isYes
}
