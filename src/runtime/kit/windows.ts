/** The windows of the client in one import: modal windows, notices, questions. */
export { keepForm } from './begun'
export { type BigWindowOptions, makeBigWindow } from './bigwindow'
export {
  closeBigWindows,
  closeTopBigwindow,
  getTopBigWindow,
  hideWindowsByOrigin,
  leaveWindows,
  stepBack,
} from './closing'
export { askConfirm } from './confirm'
export type { BigWindow, WinBody } from './stack'
export { bigInfo, speak } from './talking'
export { type ToastDuration, type ToastOptions, toast } from './toast'
