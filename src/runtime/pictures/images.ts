import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { isUUID } from '../../base/identity'
import { type Markup, markup } from '../../base/markup'
import { type AttributeValue, attributes, dataset } from '../attributes'
import { embedded, isStoredId, type Picture, personIcon, pictureOf, sizesFor } from './addresses'

const EMPTY_PICTURE = 'data:image/gif;base64,R0lGODlhAQABAAD/ACwAAAAAAQABAAACADs='
const CAMERA = 'svg/icons/photo_camera-24px.svg'

/** The size of 1x and 2x as addresses for `src` and `srcset`. */
function sources({ folder, id, steps }: Exclude<Picture, { kind: 'address' | 'none' }>, size: number) {
  const [single, double] = sizesFor(size, steps)
  return { src: `${folder}/${single}/${id}`, srcset: `${folder}/${single}/${id} 1x, ${folder}/${double}/${id} 2x` }
}

/** Shows the picture of an id in an image that exists. `origin` is its owner, such as "user_17". */
export function setMagic(
  image: HTMLImageElement,
  id: string | number | null | undefined,
  given: string | { origin?: string; size?: number } = {},
): void {
  const { origin, size } = typeof given === 'string' ? { origin: given, size: undefined } : given
  const picture = pictureOf(id, image.dataset.magictype === 'avatar' ? 'avatar' : 'preview')
  const isOwn = 'folder' in picture
  image.dataset.magicid = picture.kind === 'stored' ? picture.id : ''
  image.dataset.value = isOwn ? picture.id : String(id ?? '')
  if (origin) image.dataset.origin = origin
  if (isOwn) {
    const { src, srcset } = sources(picture, size ?? (Number(image.getAttribute('width')) || 48))
    image.srcset = srcset
    image.src = src
  } else {
    image.removeAttribute('srcset')
    image.src = addressOf(picture, image, String(id ?? ''))
  }
  image.toggleAttribute('data-ownimg', isOwn)
  if (isOwn) image.dataset.ownimg = 'yes'
  if (image.dataset.emptyfade && picture.kind !== 'none') {
    image.classList.remove('fade')
    delete image.dataset.emptyfade
  }
}

function addressOf(picture: Picture, { dataset: { editable, origin } }: HTMLImageElement, id: string): string {
  if (editable) return embedded(CAMERA)
  if (picture.kind === 'address') return picture.address
  return isUUID(id) || origin?.includes('user') ? personIcon() : EMPTY_PICTURE
}

export interface MagicOptions {
  /** Width and height in px. */
  size?: number | undefined
  /** Picture kind: "avatar", "logo", "preview", "screenshot" … */
  type?: string | undefined
  /** The owner, such as "user_17" or "team_12". */
  origin?: string | undefined
  editable?: 'yes' | 'always' | boolean | undefined
  /** The address of a drawing that stands in for the picture. */
  drawn?: string | undefined
  /** Name of the picture shown when there is none. */
  defimg?: string | undefined
  draggable?: boolean | undefined
  /** A click does not show the picture large. */
  nozoom?: boolean | undefined
  /** A click does not open the owner's card. */
  noinfo?: boolean | undefined
  classes?: string | undefined
  title?: string | Markup | undefined
  style?: string | undefined
  /** Width and height as a style: "2rem". */
  stylesize?: string | undefined
  dataset?: Readonly<Record<string, AttributeValue>> | undefined
}

/** The markup of an image for a picture id: fillMagicIMG(user.picture, { size: 32, type: 'avatar' }). */
export function fillMagicIMG(
  given: string | number | null | undefined,
  sizeOrOptions?: number | MagicOptions,
  more?: MagicOptions,
): Markup {
  const options: MagicOptions =
    typeof sizeOrOptions === 'object' ? sizeOrOptions : { ...more, size: sizeOrOptions ?? more?.size }
  const size = options.size ?? 48
  const id = String(given ?? '')
  const type = kindOf(id, options)
  const picture = pictureOf(id, type)
  const isOwn = 'folder' in picture
  // Icons are small files: one size serves every place.
  const source = options.drawn
    ? { src: options.drawn }
    : isOwn
      ? sources(picture, picture.kind === 'icon' ? 96 : size)
      : sourceWithout(picture, id, type, options)
  const isEmpty = source.src === undefined
  const { stylesize } = options
  // A press replaces the picture.
  const isButton = options.editable === 'always'
  const style = [
    options.style,
    stylesize && `width:${stylesize};height:${stylesize}`,
    picture.kind === 'stored' && type === 'logo' && size < 512 && 'border-radius:10%',
  ]
  return markup`<img${attributes({
    alt: isButton ? options.title : '',
    width: size,
    height: size,
    // A list may hold hundreds of people.
    loading: 'lazy',
    ...source,
    draggable: options.draggable === undefined ? undefined : String(options.draggable),
    class: [options.nozoom ? 'nozoom' : 'zoomable', options.classes, isEmpty && 'fade'].filter(Boolean).join(' '),
    title: options.title || undefined,
    ...(isButton && { role: 'button', tabindex: 0 }),
    style: style.filter(Boolean).join(';') || undefined,
  })}${dataset({
    magicid: picture.kind === 'stored' ? id : '',
    magictype: type || undefined,
    ownimg: isOwn && 'yes',
    origin: options.origin,
    emptyfade: isEmpty && '1',
    editable: options.editable === true ? 'yes' : options.editable,
    noinfo: options.noinfo && '1',
    value: id,
    ...options.dataset,
  })}>`
}

function kindOf(id: string, { type, origin }: MagicOptions): string | undefined {
  if (type === 'avatar' && origin && !origin.startsWith('user_')) return 'logo'
  return isStoredId(id) && (!type || type === 'none') ? 'logo' : type
}

function sourceWithout(
  picture: Picture,
  id: string,
  type: string | undefined,
  options: MagicOptions,
): { src?: string } {
  if (id === '-') return {}
  if (picture.kind === 'address') return { src: picture.address }
  if (options.editable) return { src: embedded(CAMERA) }
  if (options.defimg) return { src: `${env.IMGPATH}/icons/svg/${options.defimg}.svg` }
  if (options.origin?.startsWith('tour_') && !env.OZVENA) return { src: `${env.IMGPATH}/icons/svg/romansoldier.svg` }
  return type === 'avatar' ? { src: personIcon() } : {}
}

/** A picture that cannot be had leaves its place empty, and is asked for again when the network is back. */
export function startPictures(): void {
  const show = ({ target }: Event, isHere: boolean) => {
    if (!(target instanceof HTMLImageElement) || isHere !== 'emptyfade' in target.dataset) return
    const { editable, ownimg } = target.dataset
    // Whoever may put up another one finds the way to do it.
    if (!isHere && editable && ownimg) return setMagic(target, '')
    target.classList.toggle('fade', !isHere)
    if (isHere) delete target.dataset.emptyfade
    else target.dataset.emptyfade = '1'
  }
  document.addEventListener('error', event => show(event, false), { capture: true })
  document.addEventListener('load', event => show(event, true), { capture: true })
  Bus.on('connected', () => {
    for (const image of document.querySelectorAll<HTMLImageElement>('img[data-emptyfade][src]')) {
      image.setAttribute('src', image.src)
    }
  })
}
