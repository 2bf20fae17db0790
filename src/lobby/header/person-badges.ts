import { log } from '../../base/log'
import { isPremium, paysKnown } from '../../core/me/payments'
import { core } from '../../core/state'
import { listOf } from '../../gate/read'
import { isGuest } from '../../gate/session'
import { setContent, setLabel } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/elements'
import { fillMagicIMG } from '../../runtime/pictures/images'
import { type Badge, badgesOf } from './badges'

/** The effects of tables lend every element this one once they are loaded. */
type Crumbling = HTMLElement & { dust?(): Promise<void> }

const SIZE = 22

/** Small pictures on the edge of the user's own: a penalty card above, the premium below. */
export class PersonBadges {
  private readonly shown: { penalty?: Crumbling; premium?: Crumbling } = {}
  /** Updates wait for each other, for a badge may take its time to go. */
  private queue: Promise<void> = Promise.resolve()

  constructor(private readonly picture: HTMLElement) {}

  update(gone?: unknown): void {
    const ids = new Set(listOf(gone).map(String))
    this.queue = this.queue.then(() => this.draw(ids)).catch(failure => log(`header: badge ${failure}`))
  }

  private async draw(gone: ReadonlySet<string>): Promise<void> {
    const { penalty, premium } = badgesOf(core.myloots ?? [], !isGuest() && paysKnown() && isPremium())
    await Promise.all([this.place('penalty', penalty, gone), this.place('premium', premium, gone)])
  }

  private async place(name: 'penalty' | 'premium', badge: Badge | undefined, gone: ReadonlySet<string>): Promise<void> {
    const old = this.shown[name]
    if (old && badge && old.dataset.picture === badge.picture && old.dataset.id === badge.id) return
    delete this.shown[name]
    if (old && gone.has(old.dataset.id ?? '')) await old.dust?.()
    old?.remove()
    if (!badge) return
    const element = construct(`.personbadge.${name}`, this.picture)
    Object.assign(element.dataset, { picture: badge.picture, id: badge.id })
    setLabel(element, badge.title, 'title')
    setContent(element, badge.picture ? fillMagicIMG(badge.picture, { size: SIZE, nozoom: true }) : icon('gem'))
    this.shown[name] = element
    log(`header: ${name} ${badge.picture}`)
  }
}
