import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { collectParams } from '../kit/fields'
import { sendFrom } from '../kit/sending'
import { askConfirm, type BigWindow } from '../kit/windows'
import { pressOnce } from '../waiting'

/** Sends what a control with `data-api` stands for, and keeps it busy until the answer. */
export function doClick(button: HTMLElement & { disabled?: boolean }): Promise<unknown> {
  return pressOnce(button, async () => {
    const { api = '', confirm: question, collectparams, closeonsuccess } = button.dataset
    if (button.matches(':disabled')) return
    // What is asked about is what was pressed: the page around may be drawn anew before the answer.
    const request = {
      origin: button.closest<HTMLElement>('[data-origin]')?.dataset.origin,
      ...(collectparams !== undefined && { params: collectParams(button) }),
    }
    const about = button.closest<BigWindow>('.bigwindow')?.showing
    if (question !== undefined && !(await askConfirm(question, about))) return
    log(`API request ${api} ${JSON.stringify(request)}`)
    button.classList.add('processing')
    if ('disabled' in button) button.disabled = true
    const send = () => slot('API')?.(api, request, button)
    await sendFrom(button, closeonsuccess !== undefined, send).finally(() => button.classList.remove('processing'))
  })
}
