/*
 * Draws the icons of halls, queues and variants from a table that gives each name a game sign and,
 * for some, an outline from lucide. Without an outline the sign itself is the picture; with one,
 * the sign lends only its colour, as the ground for white lines. The server of pictures asks here
 * only after drawIcon has found nothing, and an unknown name gives undefined again.
 */
import * as lucide from 'lucide'
import { GAME_SIGNS, type GameSign, gameSign } from '../../src/runtime/game-signs'

/** Pictures of halls, queues and variants: the sign of their game, or a drawing of their own on its colour. */
const PICTURES = new Map<string, [GameSign, lucide.IconNode?]>(
  Object.entries<[GameSign, lucide.IconNode?]>({
    1000: ['cards', lucide.Barrel],
    barrel: ['cards', lucide.Barrel],
    belot: ['belote'],
    bg_long: ['bg'],
    blitz: ['chess', lucide.Flame],
    bullet: ['chess', lucide.Zap],
    chart: ['board', lucide.ChartNoAxesColumn],
    chat: ['board', lucide.MessagesSquare],
    chipoker: ['poker', lucide.Layers],
    classical: ['chess', lucide.Hourglass],
    draughts: ['checkers'],
    g1000: ['cards', lucide.Barrel],
    gift: ['cards', lucide.Gift],
    goat: ['cards'],
    hearts: ['durak', lucide.HeartCrack],
    jesterhat: ['durak'],
    king: ['belote', lucide.Crown],
    pineapple: ['poker', lucide.Layers],
    pref_horse: ['pref', lucide.FastForward],
    pref_pistol: ['pref', lucide.Crosshair],
    prefpool2: ['pref', lucide.Swords],
    professor: ['bridge', lucide.GraduationCap],
    rapid: ['chess', lucide.Timer],
    rubberduck: ['bridge'],
    sandbox: ['board', lucide.Shapes],
    simpleladder: ['domino', lucide.ArrowUpDown],
    swords: ['bridge', lucide.Swords],
    team: ['board', lucide.Users],
    trophy: ['cup'],
    twohearts: ['durak', lucide.HeartCrack],
    updown: ['domino', lucide.ArrowUpDown],
    wcheckers: ['checkers'],
    withrobot: ['cards', lucide.Bot],
    wknight: ['chess'],
  }),
)

export function drawPlayIcon(name: string): string | undefined {
  const [sign, drawing] = PICTURES.get(name) ?? []
  // Covers two cases: an unknown name has no sign and gives undefined, while "belot" has a sign
  // alone and gives that of "belote".
  if (!sign || !drawing) return sign && gameSign(sign).html
  // An outline is a list of pairs of tag and attributes: ['path', { d: 'M1 2' }] becomes <path
  // d="M1 2"/>.
  const shapes = drawing.map(([tag, shape]) => {
    const attributes = Object.entries(shape).map(([key, value]) => ` ${key}="${value}"`)
    return `<${tag}${attributes.join('')}/>`
  })
  // Lucide draws in a square of 24 by 24 from (0, 0). A view that starts at -9 and is 9 + 24 + 9 =
  // 42 wide centres it without a transform. The shapes bring no colour or line width of their own
  // and inherit them from the group.
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-9 -9 42 42"><rect x="-9" y="-9" width="42" height="42" rx="10.500" fill="${GAME_SIGNS[sign].color}"/><g fill="none" stroke="#fff" stroke-width="1.800" stroke-linecap="round" stroke-linejoin="round">${shapes.join('')}</g></svg>`
}
