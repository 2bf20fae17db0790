/*
 * Opens a window with an editable PBN text and stores what the field holds at the moment of the
 * click, edits included. Saving goes through the browser's file picker where there is one, else
 * through a download link; failures of either way end in the click handler.
 */
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { encodeText } from '../../base/text'
import { makeBigWindow, toast } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'

declare global {
  interface Window {
    showSaveFilePicker?(options: object): Promise<FileSystemFileHandle>
  }
}

const FILE_NAME = 'board.pbn'

/** Shows a table's deal as PBN, to be copied, changed or saved as a file. */
export async function showExport(text: string): Promise<void> {
  await cssInject('deal')
  const exportWindow = makeBigWindow(
    { repeatid: 'pbnexport', title: '{Export} PBN' },
    markup`<textarea class="pbndata" spellcheck="false" aria-label="PBN"></textarea>
      <div class="buttons"><button type="button" class="default" data-action="store">{Store}</button></div>`,
  )
  const field = exportWindow.querySelector('textarea')
  const button = exportWindow.querySelector<HTMLElement>('[data-action=store]')
  if (!field || !button) return
  field.defaultValue = text
  button.onclick = event => {
    event.stopPropagation()
    save(field.value).catch(failure => {
      // The picker rejects with AbortError when the user closes it, which is a choice and needs no
      // message.
      if (failure instanceof DOMException && failure.name === 'AbortError') return
      log(`PBN export failed: ${messageOf(failure)}`)
      toast('{Filenotsaved}')
    })
  }
  exportWindow.show()
}

async function save(text: string): Promise<void> {
  if (!window.showSaveFilePicker) return download(text)
  const types = [{ description: 'PBN Text Files', accept: { 'text/plain': ['.pbn'] } }]
  const file = await window.showSaveFilePicker({ suggestedName: FILE_NAME, types })
  const stream = await file.createWritable()
  await stream.write(text)
  // The written text reaches the chosen file only when the stream is closed.
  await stream.close()
}

function download(text: string): void {
  const link = document.createElement('a')
  // A bare "#" in a data link would start its fragment and cut the text off there, hence the
  // encoding.
  link.href = `data:text/plain;charset=utf-8,${encodeText(text)}`
  link.download = FILE_NAME
  link.click()
}
