import { sleep } from '../../base/clock'
import { construct } from '../../runtime/kit/elements'
import { importTry } from '../../runtime/modules/loader'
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

const importPainter = () => import('html-to-image')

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

const SCALES = [1, 0.85, 0.7, 0.6, 0.5, 0.4]
const STEP = 8
/** The smallest scale at which the table's auction can be read. */
const READABLE = 0.5

const areApart = (a: Box, b: Box): boolean =>
  a.left > b.right || a.right < b.left || a.top > b.bottom || a.bottom < b.top

/** Where the auction covers no card: as large as there is room for, then as near to the middle as it can be. */
export function freeSpot(
  { width, height }: Pick<DOMRect, 'width' | 'height'>,
  cards: readonly Box[],
  zone: Box,
): { left: number; top: number; scale: number } | undefined {
  for (const scale of SCALES) {
    const [w, h] = [width * scale + MARGIN, height * scale + MARGIN]
    const [midX, midY] = [(zone.left + zone.right - w) / 2, (zone.top + zone.bottom - h) / 2]
    let best: { left: number; top: number; scale: number; away: number } | undefined
    for (let top = zone.top + MARGIN; top + h <= zone.bottom; top += STEP) {
      for (let left = zone.left + MARGIN; left + w <= zone.right; left += STEP) {
        const away = Math.hypot(left - midX, top - midY)
        if (best && best.away <= away) continue
        const isFree = cards.every(
          card =>
            card.left > left + w || card.right < left - MARGIN || card.top > top + h || card.bottom < top - MARGIN,
        )
        if (isFree) best = { left, top, scale, away }
      }
    }
    if (best) return best
  }
  return undefined
}

/** Where the table's own layout leaves it no room to be read. The next layout moves it back. */
function moveOffCards(auction: HTMLElement, cards: readonly Box[], zone: Box): void {
  const { offsetWidth: width, offsetHeight: height, offsetParent, style, classList } = auction
  const now = auction.getBoundingClientRect()
  if (now.width / width >= READABLE && cards.every(card => areApart(card, now))) return
  const spot = freeSpot({ width, height }, cards, zone)
  const panel = offsetParent?.getBoundingClientRect()
  if (!spot || !panel) return
  // Without its flight: the picture is taken at once.
  classList.remove('placed')
  const centre = (1 - spot.scale) / 2
  style.translate = `${spot.left - panel.left - width * centre}px ${spot.top - panel.top - height * centre}px`
  style.scale = String(spot.scale)
}

/** A picture of what the play zone shows of the problem; none when it shows nothing. */
export async function makeImage(table: Table): Promise<Picture | undefined> {
  const zone = table.areas.playZone
  await sleep(SETTLE_MS)
  await cardsAtRest(table)
  const boxes = (selector: string) =>
    [...zone.querySelectorAll(selector)].filter(isSeen).map(element => element.getBoundingClientRect())
  const cards = boxes('.solid_card[data-suit]')
  const auction = zone.querySelector<HTMLElement>('.auction.centered')
  if (auction && isSeen(auction)) moveOffCards(auction, cards, zone.getBoundingClientRect())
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
  const { toCanvas } = await importTry(importPainter, 'picture of a deal')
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
