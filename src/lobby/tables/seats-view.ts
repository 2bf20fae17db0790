import { insertContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct, prefersStillness } from '../../runtime/kit/elements'
import { robotIconUrl } from '../../runtime/pictures/addresses'
import type { SeatView } from './seating'
import '../../people/person'

const FACE = 28

/** The four seats that a tile draws. What stays the same is left alone, so that a change is seen as one. */
export class SeatsView {
  private readonly seats: readonly HTMLElement[]
  private drawn: readonly string[] = []
  /** The table with its seats in this turn was drawn before: what differs now has just happened. */
  private turn = ''

  constructor(
    readonly element: HTMLElement,
    private readonly game: string | undefined,
  ) {
    // A click on a person opens the table, not the person's card.
    element.dataset.noinfo = '1'
    this.seats = [0, 1, 2, 3].map(() => construct('.seat', element))
  }

  set anonymous(on: boolean) {
    for (const seat of this.seats) seat.classList.toggle('anonymous', on)
  }

  /** `turn` tells which place is drawn first: people do not move when the table turns. */
  draw(shown: readonly SeatView[], turn: string): void {
    const isNews = turn === this.turn
    const keys = shown.map(keyOf)
    this.seats.forEach((seat, at) => {
      const view = shown[at]
      if (!view || keys[at] === this.drawn[at]) return
      seat.dataset.kind = view.kind
      seat.classList.toggle('me', view.kind === 'person' && view.isMe)
      const player = playerOf(view)
      if (player) seat.dataset.player = player
      else delete seat.dataset.player
      seat.replaceChildren()
      this.fill(seat, view)
      if (isNews) tellChange(seat, view)
    })
    this.drawn = keys
    this.turn = turn
  }

  private fill(seat: HTMLElement, view: SeatView): void {
    switch (view.kind) {
      case 'count':
        seat.textContent = view.text
        view.taken.forEach((isTaken, at, { length }) => {
          construct(isTaken ? 'span.dot.taken' : 'span.dot', seat).style.setProperty('--turn', `${at / length}turn`)
        })
        break
      case 'person': {
        const person = document.createElement('ozu-person')
        Object.assign(person.dataset, { id: view.user.id, size: FACE, layout: 'row', caption: 'first' })
        seat.append(person)
        break
      }
      case 'robot':
        construct('span.face', seat).style.backgroundImage = `url("${robotIconUrl()}")`
        construct('span.name {Robot}', seat)
        break
      case 'silhouette': {
        const face = construct('span.face', seat)
        insertContent(face, 'beforeend', icon('person'))
        face.style.setProperty('--person', view.color)
        construct('span.name {Player}', seat)
        break
      }
      case 'guest':
        insertContent(construct('span.face', seat), 'beforeend', icon('person'))
        construct('span.name', seat).textContent = view.name
        break
      case 'free': {
        const face = construct('span.face', seat)
        face.textContent = view.side || '○'
        if (view.side) face.dataset.side = view.side
        if (view.canSit) this.addButton(seat, view.place)
        else construct('span.name {Freeseat}', seat)
      }
    }
  }

  private addButton(seat: HTMLElement, place: number): void {
    const button = construct(`button[data-place=${place}] {Sit}`, seat)
    if (this.game) button.dataset.tablesitgame = this.game
  }
}

/** A newcomer drops onto the seat; a seat that has become free calls for the next one. */
function tellChange({ firstElementChild: shown }: Element, { kind }: SeatView): void {
  if (!shown || prefersStillness()) return
  if (kind === 'free')
    shown.animate(
      [
        { scale: 1.3, opacity: 0.2 },
        { scale: 1, opacity: 1 },
      ],
      { duration: 500, easing },
    )
  else
    shown.animate(
      [
        { translate: '0 -6px', opacity: 0 },
        { translate: '0 0', opacity: 1 },
      ],
      { duration: 220, easing },
    )
}

const easing = 'cubic-bezier(.2, .7, .2, 1)'

function playerOf(view: SeatView): string | undefined {
  if (view.kind === 'person') return view.user.id
  if (view.kind === 'robot') return 'robot'
  return view.kind === 'silhouette' ? view.player : view.kind === 'guest' ? 'anon' : undefined
}

const keyOf = (view: SeatView): string =>
  Object.values(view)
    .map(value => (typeof value === 'object' && 'id' in value ? value.id : value))
    .join(' ')
