import { env } from '../../base/env'
import { isUUID } from '../../base/identity'

/** Where the picture of an id lies. */
export type Picture =
  | { kind: 'stored' | 'icon' | 'photo'; folder: string; steps: readonly number[]; id: string }
  | { kind: 'address'; address: string }
  | { kind: 'none' }

const NONE: Picture = { kind: 'none' }
const PHOTO_STEPS = [48, 96, 256]

export const isStoredId = (id: string): boolean => id.length === 32
const isAddress = (id: string) => /^(https?:)?\/\//i.test(id)
const isPerson = (id: string) => isUUID(id) || (Number(id) !== 0 && Number.isFinite(Number(id)))

/** A file of the embedded pictures: "svg/icons/robot.svg". */
export const embedded = (path: string): string => `${env.IMGEMBEDPATH}/${path.replace(/^\/+/, '')}`

export const svgIcon = (name: string): string => `url(${env.svgIconsPath}/svg/icons/${name})`

export const robotIconUrl = (): string =>
  env.OZVENA ? `${env.IMGPATH}/halvex/images/land/v1_withrobots.svg` : `${env.svgIconsPath}/svg/icons/robot.svg`

/** The person without a picture. */
export const personIcon = (): string => `${env.IMGPATH}/svg/icons/ic_person_outline_black_18px.svg`

/**
 * Tells a picture id's kind: 32 characters are a stored picture ("avatar", "preview" …: `type`), an address stands for
 * itself, a path is an embedded file, a number or a UUID a person's photo, "S" the site's logo, a word an icon.
 */
export function pictureOf(given: string | number | null | undefined, type?: string): Picture {
  const id = String(given ?? '')
  if (!id || id === '-' || id === '0') return NONE
  if (isStoredId(id)) {
    const kind = type && type !== 'none' && type !== 'logo' ? type : 'preview'
    const steps = kind === 'avatar' ? [48, 96, 128, 256] : [48, 128, 256, 512, 1024]
    return { kind: 'stored', folder: `${env.MAGICSTORAGE}/images/${kind}`, steps, id }
  }
  if (isAddress(id)) return { kind: 'address', address: id }
  if (id.startsWith('icon:')) return { kind: 'address', address: embedded(`svg/icons/${id.slice(5)}.svg`) }
  if (id.includes('/')) return { kind: 'address', address: embedded(id) }
  if (id === 'S' || id === '-1') return iconPicture(env.OZVENA ? 'tuvalk' : env.ZENTOLA ? 'gaspo' : 'kobrl')
  if (!isPerson(id)) return iconPicture(id)
  if (env.ZENTOLA || env.OZVENA) return NONE
  return { kind: 'photo', folder: `${env.IMGPATH}/photo`, steps: PHOTO_STEPS, id }
}

const iconPicture = (id: string): Picture => ({ kind: 'icon', folder: `${env.IMGPATH}/icons`, steps: PHOTO_STEPS, id })

/** The stored size that suits a display size, and the one for screens of double density. */
export function sizesFor(size: number, steps: readonly number[]): [number, number] {
  const single = stepFor(size, steps)
  return [single, get2ws(single, steps)]
}

/** The first step of at least double size, else the largest. */
const get2ws = (size: number, steps: readonly number[]): number => Math.max(size, stepFor(size * 2, steps))

const stepFor = (size: number, steps: readonly number[]) => steps.find(step => step >= size) ?? steps.at(-1) ?? size

/** The step of an icon that is sharp on this screen. */
const iconSize = (size = 1024): number => stepFor(size * devicePixelRatio, [64, 96, 128, 256, 512, 1024])

/** The address of an icon or stored picture that is sharp on this screen. */
export function getHiresIcon(id: string | undefined, size = 1024): string {
  if (!id) return ''
  if (!isStoredId(id)) return `${env.IMGPATH}/icons/${iconSize(size)}/${id}`
  return `${env.MAGICSTORAGE}/images/preview/${stepFor(size * devicePixelRatio, [48, 96, 128, 256, 512, 1024])}/${id}`
}
