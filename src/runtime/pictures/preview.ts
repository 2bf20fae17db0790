/*
 * Keeps a single big window with one image, made on the first call and refilled for later
 * pictures.
 */
import { markup } from '../../base/markup'
import { makeBigWindow } from '../kit/bigwindow'
import type { BigWindow } from '../kit/stack'

let preview: BigWindow | undefined

/** Shows a picture large over the dimmed page. */
export function previewImg(event: Event | undefined, address: string, candidates = ''): void {
  event?.stopPropagation()
  event?.preventDefault()
  preview ??= makeBigWindow({ id: 'picture-preview', closeonclick: 'yes' }, markup`<img class="preview" alt="">`)
  const image = preview.querySelector('img')!
  image.classList.add('loading')
  // Assigning the property replaces the handler of the previous picture, and does so before the
  // new address can load.
  image.onload = () => image.classList.remove('loading')
  image.srcset = candidates
  image.src = address
  preview.show()
}
