import { systemClock } from '../../base/clock'
import type { End, Scope } from '../../base/scope'

/** A finger that has moved less rests. */
const SLACK = 8
/** A finger that moves sooner scrolls the page; one that rests takes the player up. */
const LONG_PRESS_MS = 350

const playerAt = (target: EventTarget | null) =>
  target instanceof Element ? target.closest<HTMLElement>('.player[draggable=true]') : null
const placeAt = (target: EventTarget | null) =>
  target instanceof Element ? target.closest<HTMLElement>('.place') : null

/** Lets the players of a team's bar be dragged to its places, by mouse or by finger. The result puts one back who is dragged. */
export function allowDragging(bar: HTMLElement, scope: Scope, dropped: (uin: string, place: number) => void): End {
  let dragged: HTMLElement | null = null
  let over: HTMLElement | null = null
  let finger: { player: HTMLElement; x: number; y: number; stopWaiting: End } | undefined

  const highlight = (place: HTMLElement | null) => {
    over?.classList.remove('target')
    over = place
    over?.classList.add('target')
  }
  const end = () => {
    dragged?.classList.remove('dragged', 'carried')
    dragged?.style.removeProperty('translate')
    dragged = null
    finger?.stopWaiting()
    finger = undefined
    highlight(null)
  }
  const drop = (target: EventTarget | null) => {
    // Not the highlighted place: a redraw under the pointer can take the highlight away.
    const [uin, place] = [dragged?.dataset.uin, placeAt(target)?.dataset.place]
    end()
    if (uin && place) dropped(uin, Number(place))
  }

  scope.listen<DragEvent>(bar, 'dragstart', ({ target, dataTransfer }) => {
    end()
    dragged = playerAt(target)
    dragged?.classList.add('dragged')
    dataTransfer?.setData('text/plain', dragged?.dataset.uin ?? '')
  })
  for (const type of ['dragenter', 'dragover']) {
    scope.listen(bar, type, event => {
      highlight(dragged && placeAt(event.target))
      if (over) event.preventDefault()
    })
  }
  scope.listen<DragEvent>(
    bar,
    'dragleave',
    ({ relatedTarget }) => bar.contains(relatedTarget as Node) || highlight(null),
  )
  scope.listen(bar, 'dragend', end)
  scope.listen(bar, 'drop', event => {
    if (dragged) event.preventDefault()
    drop(event.target)
  })

  // Under a finger the browser's own drag begins only after a long press, if at all.
  scope.listen<PointerEvent>(bar, 'pointerdown', ({ target, pointerType, x, y }) => {
    end()
    const player = playerAt(target)
    if (!player || pointerType !== 'touch') return
    const takeUp = () => {
      dragged = player
      player.classList.add('carried')
    }
    finger = { player, x, y, stopWaiting: scope.after(systemClock, LONG_PRESS_MS, takeUp) }
  })
  // Else the browser would scroll under the player that is carried.
  scope.listen(bar, 'touchmove', event => dragged && event.preventDefault(), { passive: false })
  scope.listen<PointerEvent>(bar, 'pointermove', ({ x, y }) => {
    if (!finger) return
    if (!dragged) return void (Math.hypot(x - finger.x, y - finger.y) < SLACK || end())
    dragged.style.translate = `${x - finger.x}px ${y - finger.y}px`
    highlight(placeAt(document.elementFromPoint(x, y)))
  })
  scope.listen<PointerEvent>(bar, 'pointerup', ({ x, y }) => finger && drop(document.elementFromPoint(x, y)))
  scope.listen(bar, 'pointercancel', () => finger && end())
  return end
}
