import { sleep } from '../../base/clock'
import { construct } from '../../runtime/kit/elements'
import { isSeen } from '../../runtime/queries'
import type { Game } from '../../table/game'

type Table = Pick<Game, 'areas' | 'idle'>

interface Box {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

export interface Picture {
  readonly canvas: HTMLCanvasElement
  /** Where it lies in the page. */
  readonly crop: DOMRect
}

const MARGIN = 5
/** The preview's buttons lie over the zone's lower edge. */
const CONTROLS_HEIGHT = 64
/** Until the cards lie in their new places. */
const SETTLE_MS = 1000
/** One step of a layout queues the next: so many idle moments without a move mean that it is over. */
const QUIET_ROUNDS = 5
const MOST_ROUNDS = 30

const nextFrame = () => new Promise(requestAnimationFrame)

/** The table lays itself out when the page is idle: on a slow device that, and the cards' flights, come late. */
async function cardsAtRest(table: Table): Promise<void> {
  const parts = () => [...table.areas.playZone.querySelectorAll('.solid_card[data-suit], .auction.centered')]
  let former = ''
  for (let round = 0, quiet = 0; quiet < QUIET_ROUNDS && round < MOST_ROUNDS; round++) {
    await new Promise<void>(resolve => table.idle(resolve))
    await nextFrame()
    const flights = parts()
      .flatMap(part => part.getAnimations())
      .filter(({ effect, playState }) => playState === 'running' && effect?.getTiming().iterations !== Infinity)
    await Promise.allSettled(flights.map(({ finished }) => finished))
    const places = JSON.stringify(parts().map(part => part.getBoundingClientRect()))
    quiet = places === former ? quiet + 1 : 0
    former = places
  }
}

/** Around the open cards and the auction, which does not move the lower edge. */
export function findCropRect(cards: readonly Box[], auction: Box | undefined): DOMRect | undefined {
  const all = auction ? [...cards, auction] : cards
  if (all.length === 0) return undefined
  const left = Math.min(...all.map(box => box.left)) - MARGIN
  const top = Math.min(...all.map(box => box.top)) - MARGIN
  const right = Math.max(...all.map(box => box.right)) + MARGIN
  const bottom = Math.max(...(cards.length > 0 ? cards : all).map(box => box.bottom)) + MARGIN
  return new DOMRect(left, top, right - left, bottom - top)
}

/** Hands in several lines reach under the auction: it steps up where there is room, else to the left. */
function wayOffCards(auction: Box, cards: readonly Box[], zone: Box): { x: number; y: number } {
  const under = (y: number) =>
    cards.filter(
      card =>
        card.left < auction.right &&
        card.right > auction.left &&
        card.top < auction.bottom + y &&
        card.bottom > auction.top + y,
    )
  if (under(0).length === 0) return { x: 0, y: 0 }
  const y = Math.min(...under(0).map(card => card.top)) - MARGIN - auction.bottom
  if (auction.top + y >= zone.top && under(y).length === 0) return { x: 0, y }
  const x = Math.min(...cards.map(card => card.left)) - MARGIN - auction.right
  return { x: Math.max(x, zone.left - auction.left), y: 0 }
}

/** A picture of what the play zone shows of the problem; none when it shows nothing. */
export async function makeImage(table: Table): Promise<Picture | undefined> {
  const zone = table.areas.playZone
  await sleep(SETTLE_MS)
  await cardsAtRest(table)
  const boxes = (selector: string) =>
    [...zone.querySelectorAll(selector)].filter(isSeen).map(element => element.getBoundingClientRect())
  const cards = boxes('.solid_card[data-suit]')
  const [auction] = boxes('.auction.centered')
  if (auction) {
    const { x, y } = wayOffCards(auction, cards, zone.getBoundingClientRect())
    zone.style.setProperty('--auction-shift', `${y}px 0 0 ${x}px`)
  }
  const crop = findCropRect(cards, boxes('.auction.centered')[0])
  if (!crop) return undefined
  const { image, scale, left, top } = await render(zone)
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(crop.width * scale)
  canvas.height = Math.round(crop.height * scale)
  canvas.getContext('2d')?.drawImage(image, -left - crop.left * scale, -top - crop.top * scale)
  return { canvas, crop }
}

async function render(zone: HTMLElement) {
  const { toCanvas } = await import('html-to-image')
  const scale = devicePixelRatio
  const { left, top } = zone.getBoundingClientRect()
  // The felt belongs to an element around the zone.
  const backgroundColor = feltOf(zone)
  const image = await toCanvas(zone, {
    pixelRatio: scale,
    skipFonts: true,
    quality: 1,
    cacheBust: true,
    backgroundColor,
    filter: isDrawn,
  })
  return { image, scale, left: -left * scale, top: -top * scale }
}

function feltOf(zone: HTMLElement): string {
  const probe = zone.appendChild(construct('.problem_felt'))
  const { color } = getComputedStyle(probe)
  probe.remove()
  return color
}

function isDrawn(node: Node): boolean {
  if (!(node instanceof Element)) return true
  // The tray is put away, and a copy of it could not live without its table.
  if (node.matches('script, style, noscript, iframe, frame, [src], ozu-tray')) return false
  const { display, backgroundImage } = getComputedStyle(node)
  return display !== 'none' && (node.closest('.solid_card') !== null || !/\.svg\b/.test(backgroundImage))
}

/** The picture takes the place of what it shows, then moves to the middle of the darkened zone. */
export function showCropPreview(zone: HTMLElement, { canvas, crop }: Picture): HTMLElement {
  const { left, top, width, height } = zone.getBoundingClientRect()
  const overlay = construct('.abs100.tempcanvas', zone)
  const place = (x: number, y: number) => (canvas.style.translate = `${x}px ${y}px`)
  Object.assign(canvas.style, { width: `${crop.width}px`, height: `${crop.height}px` })
  place(crop.left - left, crop.top - top)
  overlay.append(canvas)
  void nextFrame()
    .then(nextFrame)
    .then(() => {
      overlay.classList.add('dark')
      place((width - crop.width) / 2, (height - crop.height) / 2)
      canvas.style.scale = String(Math.min(1, (height - 2 * CONTROLS_HEIGHT) / crop.height))
    })
  return overlay
}

export const getBlob = (canvas: HTMLCanvasElement): Promise<Blob | null> =>
  new Promise(resolve => canvas.toBlob(resolve, 'image/png', 1))
