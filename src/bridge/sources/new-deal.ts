import { markup } from '../../base/markup'
import { setContent } from '../../lang/phrases'
import { hide } from '../../runtime/kit/elements'
import { makeBigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import type { PbnBoardRecord } from '../pbn/boards'
import { textOfFile } from '../pbn/file-text'
import type { PlainHands } from '../pbn/plain'
import { readDeals } from './boards'

/** A table that shows the hands while they are typed. */
export interface PreviewTable {
  /** Shows its own hands again. */
  sendHands(): void
  send(line: string): void
}

/** A text with what was read from it. */
export interface ReadText extends PlainHands {
  data: string
  filename?: string
  boards?: PbnBoardRecord[]
}

/** Longer texts are pasted files, which are read only on OK. */
const LONGEST_PREVIEW = 99

const form = (mayEdit: boolean) => markup`<div class="column newdeal">
  <textarea rows="5" spellcheck="false" aria-label="{Deal}" placeholder="{Pasteafileorspecifyurl}. {Ortypeahand} &quot;AKQ JT9 876 5432&quot;"></textarea>
  <input type="file" accept=".pbn" hidden>
  <p class="fault" role="alert"></p>
  <div class="buttons whileempty"><span>{or}</span><button type="button" class="choosefile">{Choosefile} (pbn)</button>${
    mayEdit && markup`<span>{or}</span><button type="button" data-closeselect="edit">{Edit}</button>`
  }</div>
  <div class="buttons whilefilled"><button type="button" class="default" name="ok">{OK}</button></div></div>`

/** Asks for deals as a text or a file. Gives "edit" when the user wants to lay the cards by hand. */
export async function open({
  solo,
  edit = true,
}: {
  solo?: PreviewTable
  edit?: boolean
} = {}): Promise<ReadText | 'edit' | undefined> {
  await cssInject('deal')
  const window = makeBigWindow({ repeatid: 'newboardform', title: '{New}' }, form(edit))
  const field = window.querySelector('textarea')
  const chooser = window.querySelector('input')
  const fault = window.querySelector<HTMLElement>('.fault')
  if (!field || !chooser || !fault) return undefined

  let read: ReadText | undefined
  // What cannot be read stays in the window, to be put right.
  const take = (data: string, filename?: string) => {
    const deals = readDeals(data)
    // A solo table also opens addresses.
    if (!deals && !(solo && /^\s*https?:\/\/\S+\s*$/.test(data))) {
      setContent(fault, '{Nodealsintext}')
      return field.focus()
    }
    read = { data, ...(filename && { filename }), ...deals }
    void hide(window, filename ? 'file' : 'ok')
  }
  window.querySelector('[name=ok]')?.addEventListener('click', () => take(field.value))
  window.querySelector('.choosefile')?.addEventListener('click', () => chooser.click())
  chooser.onchange = async () => {
    const file = chooser.files?.[0]
    if (file) take(await textOfFile(file), file.name)
    chooser.value = ''
  }
  field.oninput = () => {
    fault.replaceChildren()
    if (solo) preview(solo, field.value)
  }
  const answer = await window.promiseShow()
  if (field.value) solo?.sendHands()
  return answer === 'edit' ? answer : read
}

function preview(solo: PreviewTable, text: string): void {
  if (text.length > LONGEST_PREVIEW) return
  const hands = readDeals(text)
  if (!text.trim()) solo.sendHands()
  else if (hands && !('boards' in hands)) {
    for (const [seat, hand] of [hands.n, hands.e, hands.s, hands.w].entries()) solo.send(`.${seat}_hand ${hand ?? ''}`)
  }
}
