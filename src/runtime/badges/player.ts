import { faceUrl } from '../../base/domains'
import { env } from '../../base/env'
import { asWritten, type Markup, markup } from '../../base/markup'
import { slot } from '../../base/slots'
import { checkMS } from '../../base/time'
import { session } from '../../gate/session'
import { type Content, localizeMarkup } from '../../lang/phrases'
import { type AttributeValue, attributes, dataset } from '../attributes'
import { personIcon } from '../pictures/addresses'
import { fillMagicIMG, type MagicOptions, setMagic } from '../pictures/images'
import { initialsAvatar } from '../pictures/initials'
import { showBalance } from './amounts'
import { dayString } from './days'

/** A person or club as badges show it: a `User` record, or what a list of the service tells. */
export interface BadgePerson {
  id?: string | number | undefined
  itemid?: string | undefined
  getShowName?: string | undefined
  name?: string | undefined
  title?: string | undefined
  /** Official full name. */
  fio?: string | undefined
  officialName?: string | undefined
  getPicture?: string | undefined
  picture?: string | undefined
  officialfoto?: string | undefined
  subtitle?: string | undefined
  subname?: string | undefined
  imgorder?: string | number | undefined
  /** In seconds. */
  time?: number | undefined
  /** A number on the picture's corner. */
  count?: number | undefined
  mybalance?: number | undefined
  currency?: string | undefined
}

export interface PlayerOptions {
  /** The field that holds the name, when it is not the shown name. */
  namefield?: string | undefined
  /** The official full name in place of the shown one. */
  fullname?: boolean | undefined
  nofio?: boolean | undefined
  name?: string | undefined
  picture?: string | undefined
  size?: number | undefined
  type?: string | undefined
  defimg?: string | undefined
  imgoptions?: MagicOptions | undefined
  nopicture?: boolean | undefined
  notext?: boolean | undefined
  notextblock?: boolean | undefined
  /** The name lies over the lower part of the picture. */
  textonpicture?: boolean | undefined
  textstyle?: string | undefined
  /** The name once more under the picture. */
  bottomname?: boolean | undefined
  /** A moment; the picture carries a clock that runs towards it. */
  countdownto?: number | undefined
  /** The line under the name. */
  message?: Content
  undername?: Content
  /** In place of the official name. */
  descr?: Content
  /** At the end of the badge. */
  text?: Content
  showbalance?: boolean | undefined
  selectbox?: boolean | 'checked' | undefined
  control?: boolean | undefined
  draggable?: boolean | undefined
  editable?: boolean | undefined
  noinfo?: boolean | undefined
  nozoom?: boolean | undefined
  /** "noinfo": a click on the picture does not open the card. */
  photoclick?: 'noinfo' | undefined
  noimgorder?: boolean | undefined
  classes?: string | undefined
  style?: string | undefined
  attributes?: Readonly<Record<string, AttributeValue>> | undefined
  dataset?: Readonly<Record<string, AttributeValue>> | undefined
}

/** The badge of a person: picture, name and what else the options ask for. It follows the person's record. */
export function fillPlayerHTML(
  given: BadgePerson | string | number | null | undefined,
  options: PlayerOptions = {},
): Markup {
  if (!given) return markup``
  const player: BadgePerson =
    typeof given === 'object' ? given : (slot('namedRecord')?.(String(given)) ?? { id: given })
  const name = nameOf(player, options)
  const kinds = (['control', 'message', 'textonpicture'] as const).filter(kind => options[kind])
  const shape = options.textonpicture ? 'border-radius:10%' : ''
  const badge = markup`<div${attributes({
    class: ['imagehead', ...kinds, options.classes].filter(Boolean).join(' '),
    style: [options.style, shape].filter(Boolean).join(';') || undefined,
    draggable: options.draggable && 'true',
    ...options.attributes,
  })}${dataset({
    ...options.dataset,
    noinfo: options.noinfo && '1',
    imgorder: options.noimgorder ? undefined : (player.imgorder ?? ''),
    origin: originOf(player),
    daystring: player.time && dayString(checkMS(player.time)),
  })}>${
    options.selectbox && markup`<span class="flexline checkbox">${options.selectbox === 'checked' ? '⬤' : '◯'}</span>`
  }${!options.nopicture && pictureBlock(player, name, options)}${!options.notext && textBlock(player, name, options)}${
    options.text
  }</div>`
  return localizeMarkup(badge, { notranslit: env.ZENTOLA || env.OZVENA })
}

const originOf = ({ itemid, id }: BadgePerson) => String(itemid ?? id ?? '')

/** What people call themselves and their clubs is no phrase; a title may be one. */
function nameOf(player: BadgePerson, { fullname, namefield, name }: PlayerOptions): string | Markup {
  const field = namefield && namefield !== 'showname' && (player as Readonly<Record<string, unknown>>)[namefield]
  const own = (fullname && player.fio) || field || player.getShowName || player.name
  return own ? asWritten(String(own)) : player.title || name || ''
}

function pictureBlock(player: BadgePerson, name: string | Markup, options: PlayerOptions): Markup {
  const { noinfo, countdownto } = options
  const picture = pictureOf(player, name, options)
  const image = fillMagicIMG(picture, {
    drawn: initialsOf(player, picture),
    size: options.size ?? 48,
    type: options.type ?? 'avatar',
    origin: originOf(player),
    nozoom: options.nozoom || noinfo,
    title: name,
    defimg: options.defimg,
    editable: options.editable,
    noinfo: noinfo || options.photoclick === 'noinfo',
    ...options.imgoptions,
  })
  const badge = player.count ? { badge: player.count, badgetype: 'counter' } : {}
  return markup`<div class="badge"${dataset({ origin: originOf(player), ...badge })}>${image}${
    options.bottomname && markup`<span class="bottomname">${name}</span>`
  }${countdownto && markup`<ozu-timer class="display_none visible" data-to="${countdownto}"></ozu-timer>`}</div>`
}

function pictureOf(player: BadgePerson, name: string | Markup, options: PlayerOptions): string {
  const picture = player.getPicture || player.picture || options.picture || ''
  // A letter in place of a picture is no picture to edit.
  if (picture && !(options.editable && picture.includes('sign.svg'))) return picture
  if (!name) return ''
  return options.textonpicture ? 'pixel' : 'nophoto'
}

/** Who has no photo looks the same here as in `ozu-person`. */
function initialsOf({ id, getShowName }: BadgePerson, picture: string | undefined): string | undefined {
  if (!id || !getShowName || !picture?.includes('sign.svg')) return undefined
  return initialsAvatar({ id: String(id), getShowName })
}

function textBlock(player: BadgePerson, name: string | Markup, options: PlayerOptions): Markup {
  const { itemid } = player
  const bound = (field: string) => itemid && dataset({ name: `${itemid}.${field}` })
  const classes = [!options.notextblock && 'textblock', options.textonpicture && 'onpicture'].filter(Boolean).join(' ')
  const number = Number(name.toString())
  const change = number > 0 ? ' increment' : number < 0 ? ' decrement' : ''
  const hidesOfficial = options.fullname || options.nofio
  const official =
    player.officialName && markup`<span class="official"${bound('official')}>${asWritten(player.officialName)}</span>`
  return markup`<div${attributes({ class: classes || undefined, style: options.textstyle })}>
    <span class="username hideempty${change}"${bound(options.namefield ?? 'showname')}>${name}</span>${
      hidesOfficial ? options.descr : official
    }${underName(player, options, bound('subtitle'))}${options.showbalance && balance(player)}</div>`
}

function underName(player: BadgePerson, { message, undername }: PlayerOptions, binding: Markup | '' | undefined) {
  const own = message || undername
  const text = own || player.subtitle || player.subname
  if (!text && !binding) return ''
  return markup`<a class="undername hideempty"${!own && binding}>${text}</a>`
}

function balance(player: BadgePerson): Markup {
  const name = `user_${session.uid}_${player.itemid}.balance`
  return markup`<span class="amount"${dataset({ name, after: ` ${player.currency ?? ''}` })}>${showBalance(
    player.mybalance,
    player.currency,
  )}</span>`
}

/** The round photo of a person of the hosted accounts, else the initials. */
export function avatar(
  person: { picture_id?: string | null; first_name?: string | null; last_name?: string | null },
  size = 96,
): Markup {
  if (person.picture_id) {
    const { url, url2 } = faceUrl(person.picture_id, size)
    return markup`<img${attributes({ class: 'face', alt: '', width: size, height: size, src: url, srcset: `${url} 1x, ${url2} 2x` })}>`
  }
  const initials = [person.first_name, person.last_name].map(name => [...(name ?? '')][0] ?? '').join('')
  const style = `width:${size}px;height:${size}px;font-size:${Math.floor(size * 0.35)}px`
  return markup`<span class="face" style="${style}">${initials}</span>`
}

/** Shows a person's picture in an image that exists. */
export function setMagicUser(image: HTMLImageElement, given: BadgePerson | string | number): void {
  const player =
    typeof given === 'object' ? given : ((slot('namedRecord')?.(String(given)) as BadgePerson) ?? undefined)
  if (player?.officialfoto && image.dataset.magicid === player.officialfoto) return
  const id = String(player?.id ?? '')
  const isNumber = /^-?\d+$/.test(id)
  const picture = player?.getPicture ?? (isNumber ? id : undefined)
  setMagic(image, picture, player?.itemid)
  const initials = player && initialsOf(player, picture)
  if (initials) image.src = initials
  if (!picture && player && image.dataset.magictype === 'avatar' && !isNumber) image.src = personIcon()
}
