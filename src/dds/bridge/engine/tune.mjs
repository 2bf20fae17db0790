// Looks for weights of order.ts that make the search shorter, and prints each improvement:
// node src/dds/bridge/engine/tune.mjs [seconds] [cards in a hand] [deals]
import { compile } from './build.mjs'

const [seconds = 600, cards = 12, count = 120] = process.argv.slice(2).map(Number)
const { instance } = await WebAssembly.instantiate(Buffer.from(await compile('--enable', 'simd'), 'base64'))
const { deal, takes, tried, weights, memory } = instance.exports

const WEIGHTS = 124
/** Memory may grow and with it change place. */
const inEngine = () => new Int16Array(memory.buffer, weights.value, WEIGHTS)

const deals = Array.from({ length: count }, randomDeal)
/** From the first run on every search begins at the right answer. */
const answers = deals.map(() => [Math.ceil(cards / 2), Math.ceil(cards / 2)])

function randomDeal() {
  const deck = Array.from({ length: 52 }, (_, card) => ({
    card: Math.floor(card / 13) * 16 + (card % 13),
    place: Math.random(),
  }))
  deck.sort((one, other) => one.place - other.place)
  return [0, 1, 2, 3].map(seat =>
    deck.slice(seat * cards, (seat + 1) * cards).reduce((hand, { card }) => hand | (1n << BigInt(card)), 0n),
  )
}

/** What the deals cost; a single hard one must not outweigh all others. */
function cost(limit = Number.POSITIVE_INFINITY) {
  let sum = 0
  for (const [index, hands] of deals.entries()) {
    const before = tried.value
    deal(...hands, index % 5 !== 0)
    for (const leader of [0, 1]) {
      let least = 0
      let most = cards
      let need = Math.max(1, answers[index][leader])
      while (least < most) {
        if (takes(leader, 0, 0, need)) least = need++
        else most = --need
      }
      answers[index][leader] = least
    }
    sum += ((tried.value - before) >>> 0) ** 0.8
    if (sum > limit) return sum
  }
  return sum
}

let best = [...inEngine()]
cost()
let lowest = cost()
console.log(`${Math.round(lowest)} at first`)
const end = Date.now() + seconds * 1000
while (Date.now() < end) {
  const next = [...best]
  for (let changes = Math.random() < 0.5 ? 1 : 2; changes > 0; changes--) {
    const index = Math.floor(Math.random() * WEIGHTS)
    const step = Math.random() < 0.3 ? 60 : Math.max(3, Math.abs(next[index]) / 2)
    next[index] = Math.round(next[index] + (Math.random() * 2 - 1) * step)
  }
  inEngine().set(next)
  const found = cost(lowest)
  if (found >= lowest) continue
  lowest = found
  best = next
  console.log(`${Math.round(lowest)}: ${best.join(', ')}`)
}
