import { Bus } from '../base/bus'
import { faceUrl } from '../base/domains'
import { env } from '../base/env'
import { User } from '../core/users/user'
import { wsGate } from '../gate/ws-gate'
import { setContent } from '../lang/phrases'
import { markButton } from '../runtime/kit/made-button'
import { loadModule } from '../runtime/modules/loader'
import { personIcon } from '../runtime/pictures/addresses'
import { setMagic } from '../runtime/pictures/images'
import { initialsAvatar } from '../runtime/pictures/initials'
import { avatarStep, faceFor } from './avatar'
import { type Held, LiveComponent } from './live-component'
import { whereSubtitle } from './where'

export { avatarStep, faceFor, initialsAvatar, whereSubtitle }

/** One of a person's live records arrived. */
export interface LiveChange {
  /** The record's name: "where". */
  minor: string
  value: unknown
}

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'custom/person': unknown
  }
}
declare global {
  interface HTMLElementTagNameMap {
    'ozu-person': OzuPerson
  }
  interface HTMLElementEventMap {
    livechange: CustomEvent<LiveChange>
  }
}

const ATTRIBUTES = ['id', 'size', 'caption', 'layout', 'shape', 'sub', 'live', 'presence', 'placeholder', 'ring']
const SIZE = 48
const FILL_SIZE = 96
/** There a press is something else's, or the name stands beside the picture and no key is to stop at each line. */
const NO_BUTTON = '[data-noinfo], button, a, [role=button], [role=checkbox], [role=log]'
const STUDENT = 'ic_student_outline_black_18px.svg'

/**
 * A person: picture, name, and a line below, which tells where the person is when `data-live` is "1".
 * A click opens the person's card: <ozu-person data-id="17" data-size="32" data-layout="row"></ozu-person>
 */
export class OzuPerson extends LiveComponent {
  static readonly observedAttributes = ATTRIBUTES.map(name => `data-${name}`)
  static override observeVisibility = true

  user: User | undefined
  /** The person's live records by name. */
  live: Readonly<Record<string, unknown>> = {}
  private followed: User | undefined
  private readonly picture = make('div', 'pic')
  private readonly image = make('img')
  private readonly dot = make('i', 'presence')
  private readonly texts = make('div', 'text')
  private readonly caption = make('span', 'name')
  private readonly subtitle = make('a', 'sub')
  /** What the image was last told to show: drawing again must not load it again. */
  private shown: string | undefined
  /** A picture that could not be loaded. */
  private missing: string | undefined

  get where(): unknown {
    return this.live.where
  }

  protected override build(): void {
    this.image.alt = ''
    // The click belongs to the person's card.
    this.image.className = 'nozoom'
    this.image.dataset.magictype = 'avatar'
    this.image.draggable = false
    this.image.loading = 'lazy'
    this.image.onerror = () => {
      this.missing = this.shown
      this.draw()
    }
    this.picture.append(this.image, this.dot)
    this.texts.append(this.caption, this.subtitle)
    this.replaceChildren(this.picture, this.texts)
    this.onclick ??= event => this.openCard(event)
    this.changePerson()
  }

  protected override onLive(): void {
    this.hearOfChanges()
    this.sub('retry', () => ({ release: Bus.on('connected', () => this.retryPicture()) }))
    this.followPerson()
  }

  protected override onDead(): void {
    this.followed = undefined
  }

  protected override onVisible(): void {
    this.followPerson()
  }

  /** People in a closed pane are not followed; those merely scrolled away are. */
  protected override onHidden(): void {
    if (this.getClientRects().length > 0) return
    this.unsub('live')
    this.followed = undefined
  }

  attributeChangedCallback(name: string, before: string | null, after: string | null): void {
    if (!this.isBuilt || before === after) return
    if (name === 'data-id') this.changePerson()
    else {
      if (name === 'data-live') this.followPerson()
      this.draw()
    }
  }

  private changePerson(): void {
    const { id } = this.dataset
    const user = (id && User.set(id)) || undefined
    this.user = user
    this.missing = undefined
    this.hearOfChanges()
    this.followPerson()
    this.draw()
    void (user && User.whenloaded(user.id))?.then(() => this.user === user && this.draw())
  }

  private hearOfChanges(): void {
    const { user } = this
    this.unsub('update')
    if (user && this.isConnected) this.sub('update', () => whenChanged(user, () => this.draw()))
  }

  private followPerson(): void {
    const wanted = this.dataset.live === '1' && this.isConnected ? this.user : undefined
    if (wanted === this.followed) return
    this.unsub('live')
    this.followed = wanted
    this.live = {}
    if (!wanted) {
      this.draw()
      return
    }
    this.sub('live', () =>
      wsGate.subscribe(`user_${wanted.id}`, (value, minor, { type }) => {
        if (!minor || type === 'done') return
        this.live = { ...this.live, [minor]: value }
        this.draw()
        this.dispatchEvent(new CustomEvent('livechange', { detail: { minor, value }, bubbles: true }))
      }),
    )
  }

  // ---- Drawing

  private draw(): void {
    const { size: given, caption, sub, presence } = this.dataset
    const fills = given === 'fill'
    const size = fills ? 0 : Number(given) > 0 ? Number(given) : SIZE
    this.classList.toggle('fill', fills)
    for (const side of ['width', 'height'] as const) {
      if (fills) this.image.removeAttribute(side)
      else if (this.image.getAttribute(side) !== String(size)) this.image[side] = size
    }
    if (fills) this.sub('size', () => this.watchWidth())
    else this.unsub('size')
    this.drawPicture(size || Math.max(this.clientWidth, FILL_SIZE), size || this.clientWidth || FILL_SIZE)
    this.drawPresence(size, presence)
    this.drawCaption(captionOf(this.user, caption), caption !== 'none')
    this.drawSubtitle(sub)
    this.texts.hidden = this.caption.hidden && this.subtitle.hidden
    this.drawButton()
  }

  /** The picture may have been missing only because the network was. */
  private retryPicture(): void {
    if (this.missing === undefined) return
    this.missing = undefined
    this.draw()
  }

  private watchWidth(): { release(): void } {
    let drawn = this.clientWidth
    const observer = new ResizeObserver(() => {
      if (!this.clientWidth || this.clientWidth === drawn || !this.user?.picture_id) return
      drawn = this.clientWidth
      this.draw()
    })
    observer.observe(this)
    return { release: () => observer.disconnect() }
  }

  private drawPicture(magicSize: number, faceSize: number): void {
    const { user, image } = this
    const kind = this.drawFace(magicSize, faceSize)
      ? 'face'
      : this.drawAddress(user && initialsAvatar(user))
        ? 'initials'
        : 'placeholder'
    if (kind === 'placeholder') {
      const isStudent = this.dataset.placeholder === 'student'
      this.drawAddress(isStudent ? `${env.IMGPATH}/svg/icons/${STUDENT}` : personIcon())
      image.dataset.invertable = '1'
    } else delete image.dataset.invertable
    this.picture.dataset.kind = kind
  }

  /** A photo, or what stands for one: a robot, a guest's animal. False when the person has none. */
  private drawFace(magicSize: number, faceSize: number): boolean {
    const { user, image } = this
    if (user?.picture_id) {
      const [single, double] = [faceSize, 2 * faceSize].map(px => faceUrl(user.picture_id!, faceFor(px)).url)
      const set = `${single} 1x, ${double} 2x`
      if (set === this.missing) return false
      if (set !== this.shown) image.srcset = this.shown = set
      return true
    }
    const reference = user && pictureOf(user)
    if (!reference || reference === this.missing) return false
    if (reference !== this.shown) setMagic(image, (this.shown = reference), { size: magicSize })
    return true
  }

  private drawAddress(address: string | undefined): boolean {
    if (!address) return false
    if (address === this.shown) return true
    this.image.removeAttribute('srcset')
    this.image.src = this.shown = address
    return true
  }

  private drawPresence(size: number, presence: string | undefined): void {
    this.dot.hidden = presence !== 'here' && presence !== 'away'
    if (this.dot.hidden) return
    const isSquare = this.dataset.shape === 'square'
    const diameter = size ? `${Math.max(8, Math.round(size * 0.22))}px` : '22%'
    const offset = isSquare ? '0' : size ? `${Math.round(size * 0.03)}px` : '3%'
    Object.assign(this.dot.style, { width: diameter, height: diameter, right: offset, bottom: offset })
  }

  private drawCaption(caption: string, isWanted: boolean): void {
    // A name on its way keeps its place.
    const isComing = isWanted && !caption && this.user !== undefined && this.user.loading !== 'DONE'
    this.caption.textContent = caption
    this.caption.classList.toggle('skeleton', isComing)
    this.caption.hidden = !caption && !isComing
    this.image.title = caption
  }

  /** For the keyboard and for whoever listens the name is the button; where none is shown, the picture is. */
  private drawButton(): void {
    const { caption, picture, image, user } = this
    const isNamed = !caption.hidden
    const button = user && !this.closest(NO_BUTTON) ? (isNamed ? caption : picture) : undefined
    for (const part of [caption, picture]) markButton(part, part === button)
    picture.ariaHidden = isNamed ? 'true' : null
    image.alt = button === picture ? (user?.getShowName ?? '') : ''
  }

  private drawSubtitle(fixed: string | undefined): void {
    const place = fixed ? undefined : whereSubtitle(this.where)
    setContent(this.subtitle, fixed || place?.html)
    if (place?.href) this.subtitle.href = place.href
    else this.subtitle.removeAttribute('href')
    this.subtitle.hidden = !fixed && !place
  }

  private async openCard({ target }: Event): Promise<void> {
    const { user } = this
    if (!user || this.closest('[data-noinfo]') || (target as Element).closest('a[href]')) return
    const around = (name: string) => this.closest(`[data-${name}]`)?.getAttribute(`data-${name}`) ?? undefined
    const card = await loadModule('mods/userinfo')
    card?.show(`user_${user.id}`, around('gameid'), around('userclickparams'))
  }
}

const redraws = new WeakMap<User, Set<() => void>>()
const changed = new Set<User>()

// One listener serves all: with one each, a list of people who are just arriving would cost the square of its length.
// A person arrives field by field, and is drawn when all are there: else initials would be made just before the photo.
document.addEventListener('userupdate', event => {
  if (changed.size === 0) queueMicrotask(redrawChanged)
  changed.add((event as CustomEvent<User>).detail)
})

function redrawChanged(): void {
  const due = [...changed].flatMap(user => [...(redraws.get(user) ?? [])])
  changed.clear()
  for (const redraw of due) redraw()
}

function whenChanged(user: User, redraw: () => void): Held {
  const all = redraws.get(user) ?? new Set()
  redraws.set(user, all.add(redraw))
  return { release: () => all.delete(redraw) }
}

function make<K extends keyof HTMLElementTagNameMap>(tag: K, name = ''): HTMLElementTagNameMap[K] {
  const element = document.createElement(tag)
  element.className = name
  return element
}

function captionOf(user: User | undefined, form: string | undefined): string {
  if (!user || form === 'none') return ''
  if (form === 'first') return user.firstname
  return (form === 'official' && user.officialName) || user.getShowName
}

/** What the image functions draw; the generic letter counts as no picture, for initials say more. */
function pictureOf(user: User): string | undefined {
  // Before the record has come nobody knows whether there is a photo under the id.
  const reference = user.getPicture || (user.loading === 'DONE' && Number(user.id) ? user.id : undefined)
  return reference?.includes('sign.svg') ? undefined : reference
}

customElements.define('ozu-person', OzuPerson)
