import { env } from '../../base/env'
import { log } from '../../base/log'
import { core } from '../../core/state'
import { User } from '../../core/users'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { construct, html } from '../../runtime/kit/elements'

const SIZE = 256
const SMALLEST = 48
const MANY = 10
const TRIES = 4
const RETRY_MS = 700
const UNKNOWN_SIZE = `max(${SMALLEST}px, 10vmin)`

/** The clubs that the user helps to run, as pictures that lead there. */
export class Clubs {
  readonly area = construct('.clubs.display_none')
  private readonly shown = new Map<string, HTMLElement>()
  private sizing: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly doors: HTMLElement,
    private readonly open: (room: string) => void,
  ) {
    addEventListener('resize', () => this.clubSize(0))
  }

  get isEmpty(): boolean {
    return this.shown.size === 0
  }

  show(): void {
    this.clubSize()
    const mine = [...core.myTeamsMap].filter(([, role]) => role.split('$')[0]?.includes('c')).map(([id]) => id)
    for (const id of mine) if (!this.shown.has(id)) this.add(id)
    for (const [id, element] of this.shown) {
      if (mine.includes(id)) continue
      log(`Removing disappeared club ${id}`)
      element.remove()
      this.shown.delete(id)
    }
    this.area.classList.toggle('highdensity', this.shown.size > MANY && !env.ZENTOLA && !env.OZVENA)
  }

  empty(): void {
    this.area.replaceChildren()
    this.shown.clear()
  }

  private add(id: string): void {
    const club = User.setTeam(id)
    const element = html(
      fillPlayerHTML(club, {
        size: SIZE,
        classes: 'grayhover column',
        textonpicture: true,
        style: `order:${Number(id) || 0}`,
        imgoptions: { stylesize: `var(--clubsize, ${UNKNOWN_SIZE})` },
      }),
      () => this.open(`team_${id}`),
      this.area,
    )
    if (element) this.shown.set(id, element)
  }

  /** Clubs are half as wide as doors; while no door is seen yet, asks again. */
  private clubSize(tries = TRIES): void {
    clearTimeout(this.sizing)
    const widths = Array.from(this.doors.children, door => (door as HTMLElement).offsetWidth)
    const width = widths.find(each => each > 0)
    const size = width ? `${Math.max(SMALLEST, Math.round(width / 2))}px` : UNKNOWN_SIZE
    this.area.style.setProperty('--clubsize', size)
    if (!width && tries > 0) this.sizing = setTimeout(() => this.clubSize(tries - 1), RETRY_MS)
  }
}
