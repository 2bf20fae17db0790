/*
 * Offers the user the courtesy that the service expects from their seat, sends it when pressed,
 * and shows the courtesies that come from the table. A needsay record is kept for all seats, so
 * that a change of place can pick the right entry again. The offer sets the button's text and
 * visibility, and each change of it leads to a new look at the corner shared with the claim.
 */
import { capitalize } from '../../base/text'
import { numberOf, readText, recordOf } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { makeCool, prepareEffects } from '../../runtime/celebrations'
import { isVisible, makeVisible } from '../../runtime/kit/elements'
import type { Game } from '../game'
import { readBySeat } from '../records'
import type { Routes } from '../routes'

function readSaying(raw: unknown) {
  const fields = recordOf(raw)
  // A saying without a seat gets -1, which route_saycode turns away for everything but GLP.
  return { fields, code: readText(fields.code), seat: numberOf(fields.plno) ?? -1 }
}

const RECORDS = { needsay: readBySeat, saycode: readSaying }
const SIGNS: Readonly<Record<string, string>> = { TYP: '🙏 ', TFG: '🙏 ', HELLO: '👋 ' }

const phraseOf = (code: string): string => `{${capitalize(code.replace(/\W/g, ''))}}`

/** Courtesies at one press: hello, good luck (GLP), thank you, partner (TYP), thanks for the game (TFG). */
export class Say implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  /** What the user is expected to say. */
  mySay = ''
  private bySeat: readonly string[] = []

  constructor(private readonly game: Game) {}

  start(): void {
    const { around, areas } = this.game
    around.say = code => this.say(code)
    areas.buttons.say.onclick = () => this.say(this.mySay)
  }

  route_needsay(bySeat: readonly string[]): void {
    const { seats, info } = this.game
    this.bySeat = bySeat
    // Without a place of their own the user finds no entry here, and the empty code hides the
    // button.
    this.offer((!info.isPoolTable && bySeat[seats.myPlace]) || '')
  }

  onplacechanged(): void {
    this.route_needsay(this.bySeat)
  }

  route_saycode({ code, seat, fields }: ReturnType<typeof readSaying>): void {
    const { game } = this
    // This comes before the check of the seat because good luck is played as an effect for the
    // deal and needs no speaker.
    if (code === 'GLP') return void makeCool({ game, dealno: game.info.dealInfo.number, type: 'say', ...fields })
    if (!code || seat < 0) return
    game.chat.playerChat(seat, `${SIGNS[code] ?? ''}${phraseOf(code)}`)
    if (code !== 'TYP' && code !== 'TFG') return
    const others = game.seats.all.map(({ place }) => place).filter(place => place !== seat)
    // At four seats the partner sits opposite, so thanks from seat 3 fly to (3 + 2) % 4 = 1. TFG,
    // or TYP at a table of another size, goes to everyone but the speaker.
    const receivers = code === 'TYP' && game.seats.maxPlayers === 4 ? [(seat + 2) % 4] : others
    void prepareEffects().then(effects => effects?.flyThanks(game, seat, receivers))
  }

  /** The say button and the claim share one corner. */
  needCheckObjects(): void {
    this.game.idle(this.shareCorner)
    this.game.pregame.request()
  }

  watch_cardsmoved(): void {
    this.game.idle(this.shareCorner)
  }

  private readonly shareCorner = (): void => {
    const { areas, ext, info, screen } = this.game
    const { say } = areas.buttons
    const isClaiming = ext.claim?.isVisible === true
    // At bridge the say button wins and a visible claim gives way to it; in other games the claim
    // wins.
    say.classList.toggle('nodisplay', isClaiming && !info.isbridge)
    if (info.isbridge) ext.claim?.holder?.classList.toggle('nodisplay', isClaiming && isVisible(say))
    screen.placeClaim()
  }

  private offer(code: string): void {
    const { say } = this.game.areas.buttons
    this.mySay = say.dataset.code = code
    // An empty code leaves the old text in place, as the button is being hidden anyway.
    if (code) setContent(say, phraseOf(code))
    void makeVisible(say, code)
    this.needCheckObjects()
  }

  private say(code: string): void {
    if (!code) return
    const { game } = this
    // Forgotten before anything else, or the next change of place would offer the same courtesy
    // again.
    this.bySeat = []
    this.offer('')
    void game.commands.send('say', code)
    if (code === 'GLP') void makeCool({ code, game, plno: game.seats.myPlace, dealno: game.info.dealInfo.number })
  }
}
