import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { collectParams } from '../kit/fields'
import { hide } from '../kit/visibility'
import { askConfirm } from '../kit/windows'
import { setSpinner } from '../waiting'

/** Sends what a button with `data-api` stands for, and keeps it busy until the answer. */
export async function doClick(button: HTMLElement & { disabled?: boolean }): Promise<void> {
  const { api = '', confirm: question, collectparams, closeonsuccess } = button.dataset
  if (button.matches(':disabled')) return
  if (question && !(await askConfirm(question))) return
  const request = {
    origin: button.closest<HTMLElement>('[data-origin]')?.dataset.origin,
    ...(collectparams !== undefined && { params: collectParams(button) }),
  }
  log(`API request ${api} ${JSON.stringify(request)}`)
  button.classList.add('processing')
  setSpinner(button, true)
  if ('disabled' in button) button.disabled = true
  try {
    const reply = await slot('API')?.(api, request, button)
    const window = button.closest('.bigwindow')
    if (reply?.ok && closeonsuccess !== undefined && window) hide(window)
  } finally {
    setSpinner(button, false)
    button.classList.remove('processing')
  }
}
