/*
 * Maps each picture's address to a function that draws it, so building the map draws nothing. The
 * plugin uses that one map in two ways: the development server draws anew on each request, and the
 * build draws every entry into an asset of the same path.
 */
import type { Plugin } from 'vite'
import { PACK } from '../../src/cards/deal/cards'
import { rankName } from '../../src/cards/deck/decks'
import { cardBacks, dominoHalves } from './backs'
import { atlasFace, simpleFace, sprite, whiteFace } from './faces'

/** Every picture of cards and tiles by its address, drawn when it is asked for. */
export const CARD_PICTURES = new Map<string, () => string>([
  ['svg/cardback/h.svg', () => cardBacks(false)],
  ['svg/cardback/v.svg', () => cardBacks(true)],
  ['svg/domino/classic.svg', dominoHalves],
  [
    'svg/cards/atlas.svg',
    () =>
      sprite(
        '0 0 200 300',
        PACK.map(code => [code.replace('t', '1'), atlasFace(code)]),
      ),
  ],
  ...Object.entries({ white: whiteFace, simple: simpleFace }).flatMap(([deck, face]) =>
    PACK.map(code => [`svg/cards/dira/${deck}/${code.charAt(0)}_${rankName(code)}.svg`, () => face(code)] as const),
  ),
])

/** Serves the pictures in development, and writes them into the build. */
export const cardArt = (): Plugin => ({
  name: 'card-art',
  configureServer(server) {
    server.middlewares.use((request, response, next) => {
      // The keys have neither leading slash nor query: `/svg/cardback/h.svg?v=2` is looked up as
      // `svg/cardback/h.svg`.
      const draw = CARD_PICTURES.get(request.url?.replace(/^\/+|\?.*/g, '') ?? '')
      if (draw) response.writeHead(200, { 'content-type': 'image/svg+xml' }).end(draw())
      else next()
    })
  },
  generateBundle() {
    // `fileName` keeps the path as it is; with `name` the bundler would by default add a hash, and
    // the addresses would miss.
    for (const [fileName, draw] of CARD_PICTURES) this.emitFile({ type: 'asset', fileName, source: draw() })
  },
})
