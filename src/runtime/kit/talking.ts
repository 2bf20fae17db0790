import { type Markup, markup } from '../../base/markup'
import type { Content } from '../../lang/phrases'
import { fillMagicIMG } from '../pictures/images'
import { makeBigWindow } from './bigwindow'

/** Somebody says something and offers answers; gives the value of the one that was pressed. */
export function speak(picture: string, text: Content, buttons: Markup): Promise<string> {
  const image = fillMagicIMG(picture, { size: 128, nozoom: true })
  const content = markup`<div class="speaker column">
    <div class="flexline">${image}<div class="speech">${text}</div></div><div class="buttons">${buttons}</div></div>`
  return makeBigWindow({ repeatid: 'speaktome' }, content).promiseShow()
}

/** Tells something in a window that closes on any click; with a picture, somebody tells it. */
export function bigInfo(given: string | Markup | { text: Content; picture?: string }): void {
  const { text, picture } = typeof given === 'object' && 'text' in given ? given : { text: given, picture: undefined }
  const image = picture && fillMagicIMG(picture, { size: 256, nozoom: true })
  const content = markup`<div class="${image ? 'talkinghead' : 'column'}">${image}${text}</div>`
  void makeBigWindow({ repeatid: 'biginfo', closeonclick: 'yes' }, content).show()
}
