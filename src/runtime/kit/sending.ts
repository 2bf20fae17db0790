import { withSpinner } from '../waiting'
import type { BigWindow } from './stack'
import { hide } from './visibility'

type Send = () => Promise<{ ok?: unknown } | undefined> | undefined

/**
 * Sends what a control stands for. With `closes` an answer of success closes the window around it, unless that has been
 * opened anew for something else.
 */
export async function sendFrom(control: HTMLElement, closes: boolean, send: Send): Promise<void> {
  const window = control.closest<BigWindow>('.bigwindow')
  const showing = window?.showing
  const reply = await withSpinner(control, async () => send())
  if (reply?.ok && closes && window && !showing?.ended && control.isConnected) void hide(window)
}
