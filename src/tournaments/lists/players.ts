/*
 * Draws a strip of person buttons from a record that maps user ids to a text, and keeps it current
 * while the element is live. Going live and a changed attribute both lead to onLive, which
 * subscribes anew when the item to follow has changed. Each value that arrives replaces the whole
 * map of users and asks for a redraw. The drawing reuses the button of a user who stays, and
 * playerAt leads from a click back to the id written on that button.
 */
import { asWritten, markup } from '../../base/markup'
import { mapOf } from '../../gate/read'
import { wsGate } from '../../gate/ws-gate'
import { LiveComponent } from '../../people/live-component'
import { dataset } from '../../runtime/attributes'
import { expertBadge } from '../../runtime/badges/colors'
import { construct } from '../../runtime/kit/elements'
import { dress } from '../../runtime/styles'
import { arrange, coalesced, put } from '../drawing'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'custom/players': unknown
  }
}

/** The user on whose picture in such a strip a click fell. */
export const playerAt = (target: EventTarget | null): string | undefined =>
  (target as Element).closest<HTMLElement>('ozu-players > [data-user]')?.dataset.user

/** The users of a map record, the newest first: <ozu-players data-item="event_77.lookpartner" data-size="64"> */
export class PlayersElement extends LiveComponent {
  static readonly observedAttributes = ['data-item', 'data-topic', 'data-size', 'data-textonpicture', 'data-ignore']

  private followed = ''
  private users: ReadonlyMap<string, string> = new Map()
  private readonly shown = new Map<string, HTMLElement>()
  private readonly redraw = coalesced(() => this.draw())

  attributeChangedCallback(): void {
    if (this.isBuilt && this.isConnected) this.onLive()
  }

  protected override onLive(): void {
    dress(this, 'tour')
    const item = this.dataset.topic || this.dataset.item || ''
    // A change of size or of the ignored users leaves the item as it was, so the subscription
    // stays and the strip is merely redrawn.
    if (item !== this.followed) {
      this.unsub('users')
      this.users = new Map()
      this.followed = item
      if (item.includes('.'))
        this.sub('users', () => wsGate.subscribe(item, (value, record) => this.take(value, record)))
    }
    this.redraw()
  }

  protected override onDead(): void {
    // Without this the next onLive would find the item unchanged and would not subscribe again.
    this.followed = ''
    this.users = new Map()
    this.draw()
  }

  private take(value: unknown, record: string | null): void {
    this.users = mapOf(value)
    // Deleting an observed attribute runs attributeChangedCallback at once. With both gone, onLive
    // finds an empty item, drops the subscription and the users, and the strip hides.
    if (record === 'DONE') {
      delete this.dataset.item
      delete this.dataset.topic
    }
    this.redraw()
  }

  private draw(): void {
    const ignored = this.dataset.ignore?.split(' ') ?? []
    const users = new Map([...this.users].filter(([id]) => !ignored.includes(id)))
    for (const id of this.shown.keys()) if (!users.has(id)) this.shown.delete(id)
    const { size = '48', noinfo, closest } = this.dataset
    for (const [id, value] of users) {
      const button = this.shown.get(id) ?? construct('button.control[type=button]')
      this.shown.set(id, button)
      button.dataset.user = id
      const look = dataset({ id, size, noinfo, caption: 'first' })
      put(button, markup`<ozu-person${look}></ozu-person><span class="soft small">${this.noteOf(value)}</span>`)
    }
    // A Map keeps the order of first insertion, and setting a known key does not move it. With 17
    // and 18 shown, a new 19 gives 19, 18, 17.
    arrange(this, [...this.shown.values()].reverse())
    this.hidden = !this.followed
    const around = closest && this.closest<HTMLElement>(closest)
    if (around) around.hidden = users.size === 0
  }

  /** "world" for an expert; "1650/pays" for somebody who would pay the partner's fee too. */
  private noteOf(value: string) {
    if (this.dataset.datatype === 'expert' && Object.hasOwn(expertBadge, value)) {
      return expertBadge[value as keyof typeof expertBadge]
    }
    // Empty parts fall out, so "1650/pays" gives two parts joined by a dot, and an empty text
    // gives no note.
    const parts = value.split('/').filter(Boolean)
    return parts.map(
      (part, index) => markup`${index > 0 && ' · '}${part === 'pays' ? '{paysforboth}' : asWritten(part)}`,
    )
  }
}

customElements.define('ozu-players', PlayersElement)
