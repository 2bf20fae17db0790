/*
 * Builds the settings form of a new table, opens it, and turns the answer into a game with its
 * settings. `askSettings` has `completeSchema` add to the game's own fields what the club, the
 * edition and the media server call for, which may mean waiting for the club's stakes. While the
 * form is open, each change goes to `RentCheck`, whose latest answer shows the price and decides
 * whether the switch for paying for everyone counts. The completed values are remembered for that
 * game and club, and only then passed through the form's `variant`.
 */
import { sleep } from '../../base/clock'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { place } from '../../base/place'
import { keepOwn, ownOf } from '../../core/me/own'
import { isPremium } from '../../core/me/payments'
import { core } from '../../core/state'
import type { User } from '../../core/users/user'
import { type EditField, type Editform, type EditResult, type EditSchema, edit } from '../../forms/tools'
import { commandLine, encoded, fieldLine } from '../../gate/protocol/command-line'
import { flagOf, recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { setContent } from '../../lang/phrases'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { makeVisible } from '../../runtime/kit/elements'
import { collectParams } from '../../runtime/kit/fields'
import { cssInject } from '../../runtime/styles'
import type { EntryRecord } from './catalogue'
import { previewMarkup, showPreview } from './previews'
import { rentLine } from './rent'
import { RENT } from './schemas'

declare module '../../base/storage' {
  interface OwnKeys {
    /** What the settings form of a game, perhaps in a club, was last completed with. */
    [key: `lastconvreger_${string}`]: string
  }
}

/** The game and the settings of a new table; a game that has nothing to set has no `result`. */
export interface TableSettings {
  game: string
  result?: EditResult
  /** The texts of the chosen options. */
  captions: Readonly<Record<string, string>>
}

const ACCESS: EditField = {
  __title: '{Access}',
  minr: { __name: 'minr', title: '{Minrating}', type: 'int', default: 0, min: -1000, max: 3000 },
  ming: { __name: 'ming', title: '{Mingames}', type: 'int', default: 0, min: 0, max: 10_000 },
  __setbrief: (summary, { minr, ming }) => {
    // A minimum rating of 1500 with 10 games gives 'R>1500 G>10'. Zero and negative limits are
    // left out, though the rating may go down to -1000.
    summary.textContent = `${Number(minr) > 0 ? `R>${minr}` : ''}${Number(ming) > 0 ? ` G>${ming}` : ''}`
  },
}

/**
 * The keys must match the values of the `mode` options below.
 */
const VIDEO_SIGNS: Readonly<Record<string, string>> = { off: '✖️', optional: ' ✔', mandatory: '📹' }
const VIDEO: EditField = {
  __title: '{Video}',
  mode: {
    title: '{Video}',
    default: 'optional',
    options: [
      ['off', '{No}'],
      ['optional', '{Yes}'],
      ['mandatory', '{Mandatory}'],
    ],
  },
  lookers: { title: '{Kibitzers}', default: false },
  // The group is added to the schema as `media`, hence the name 'media.mode'. The line's data
  // attributes receive the changed field's name and the current mode.
  __onchange: (values, line, name) => Object.assign(line.dataset, { name, value: values['media.mode'] }),
  __setbrief: (summary, values) => setContent(summary, VIDEO_SIGNS[String(values['media.mode'])]),
}

/**
 * A game without `mtype` shows the switch too, since undefined differs from '1'.
 */
const FAIR_CONTROL: EditField = { default: false, __fade: true, __visibleif: ({ mtype }) => mtype !== '1' }
const PAY_FOR_EVERYONE: EditField = { default: false, __order: 1001, __hide: true }

const HALVES = [0.5, 1, 1.5, 2, 2.5, 3, 5, 7, 10]
/** For clubs that have no list of their own. */
const USUAL_STAKES = new Map([
  ['pref', [1, 2, 3, 4, 5, 7, 10, 20, 50, 100]],
  ['chio', [0.1, 0.2, 0.3, 0.5, 1, 2, 5, 10]],
  ['skak', HALVES],
  ['pref-kz', HALVES],
  ['pref-bandit', [0.5, 1, 1.5, 2]],
  ['pref-hussar', [0.5, 1, 1.5, 2, 3, 5, 10]],
])

/** Asks for the settings of a new table; undefined when the user closes the form. */
export async function askSettings(
  entry: EntryRecord,
  gamedef: readonly string[],
  club: User | undefined,
): Promise<TableSettings | undefined> {
  const game = gamedef.at(-1) ?? ''
  const from = place()
  const schema = await completeSchema(entry, gamedef, club)
  // Fetching the stakes can take seconds; if the place where the user asked has ended by then, no
  // form opens.
  if (from.ended) return undefined
  const captions: Record<string, string> = {}
  // With nothing to set, the game is returned without a `result`, and the caller then remembers no
  // last table for it.
  if (Object.keys(schema).every(key => key.startsWith('_'))) return { game, captions }
  const { preview, variant } = entry.custom ?? {}
  // Goes into both the form's id and the key of the remembered values, so each club has its own.
  const inClub = club ? `_${club.id}` : ''
  const key = `lastconvreger_${entry.game}${inClub}` as const
  const last = ownOf(key)
  const rent = schema.payforeveryone ? new RentCheck(club) : undefined
  await cssInject('reger')
  const given = await edit(schema, {
    id: `${textOf(schema._localid) ?? `reger_${entry.title}`}${inClub}`,
    title: entry.title,
    picture: entry.icon,
    subtitle_html: club && fillPlayerHTML(club, { showbalance: true }),
    okbutton: '{Create}',
    remembered: Object.keys(last).length > 0 ? last : undefined,
    disable: club && ['open'],
    nodemo: !!club,
    resultNames: captions,
    minWidth: '13em',
    preview: preview && previewMarkup(),
    onchange: (values, _target, form) => {
      void rent?.ask(form)
      if (preview) showPreview(form.preview, preview, values)
    },
  })
  if (!given) return undefined
  log(`Selected params ${JSON.stringify(given)}`)
  // Kept before `variant` drops or renames fields, so that the next form can be filled with what
  // the user saw, such as `board` and `standing10`.
  keepOwn(key, given)
  // Nobody pays for the others by a switch of last time that is not in view.
  if (rent && !rent.isDue) given.payforeveryone = 0
  const chosen = variant?.(given) ?? { game, result: given }
  // A result that carries a `game` must agree with the name returned beside it, which `variant`
  // may have changed; a result without one is left without.
  if ('game' in chosen.result) chosen.result.game = chosen.game
  return { ...chosen, captions }
}

/** The form does not wait longer for the stakes that a club has of its own. */
const PATIENCE = 3000

/** The game's own fields with those that the place, the edition and the service add. */
async function completeSchema(entry: EntryRecord, gamedef: readonly string[], club: User | undefined) {
  // A copy, because the form is shared: the additions below would otherwise show up in every later
  // table of the game.
  const schema: EditSchema = { ...entry.custom?.fields }
  if (club) {
    Object.assign(schema, { rent: RENT, _team: club.numericid })
    addStakes(schema, await stakesOf(club, gamedef), club.currency ?? '')
  } else if (!entry.__noaccess) schema.access = ACCESS
  if (entry.hallid === 'bg' && (env.ZENTOLA || env.LOCALTEST || club)) schema.faircontrol = FAIR_CONTROL
  const media = recordOf(core.mediaServer)
  if (flagOf(media.on) && (!flagOf(media.test) || env.TESTER)) schema.media = VIDEO
  if (schema.rent && !club?.isDemoclub) {
    schema.payforeveryone = PAY_FOR_EVERYONE
    // Only fills a gap: a form that names its own `_game`, such as 'pref-hussar', keeps it.
    schema._game ??= gamedef.at(-1)
  }
  return schema
}

async function stakesOf(club: User, gamedef: readonly string[]): Promise<readonly (string | number)[]> {
  if (!session.uid) return [10, 20, 50, 100]
  const [game = '', family = ''] = [gamedef.at(-1), gamedef[1]]
  const question = encoded(fieldLine({ team: club.numericid, game }))
  const answer = wsGate.sendPlay(commandLine('getbetlist', { data: question }), { shows: 'nothing' })
  // If the wait ends first, there are no `bets` to read and the usual stakes are used; a late
  // answer is ignored.
  const reply = await Promise.race([answer, sleep(PATIENCE)])
  const own = (textOf(reply?.bets) ?? '').split(';').filter(Boolean)
  if (own.length > 0) return own
  // The game's own list comes before its family's. With neither, the empty list makes `addStakes`
  // leave the schema as it is.
  return USUAL_STAKES.get(game.toLowerCase()) ?? USUAL_STAKES.get(family.toLowerCase()) ?? []
}

function addStakes(schema: EditSchema, stakes: readonly (string | number)[], currency: string): void {
  if (stakes.length === 0) return
  const caption = (stake: string | number) =>
    schema.BB ? `${currency} ${Number(stake) / 2} / ${stake}` : `${stake} ${currency}`
  // With `BB` in the form, the stake is the big blind and the caption puts half of it in front: 10
  // reads '5 / 10' after the currency. Other games get a new `stake` field, captioned with 10 and
  // then the currency.
  schema[schema.BB ? 'BB' : 'stake'] = { options: stakes.map(stake => [stake, caption(stake)]), __order: -100 }
}

/** Asks the service what the table would cost after each change; only the last answer counts. */
class RentCheck {
  /**
   * Still read after the form has closed: if no payment was due, `askSettings` sets the switch to
   * 0.
   */
  isDue = false
  private asked = 0

  constructor(private readonly club: User | undefined) {}

  async ask(form: Editform): Promise<void> {
    const mine = ++this.asked
    // The window may serve another form by the time that the answer comes.
    const [line, payer] = [form.getLabel('rent')!, form.getLabel('payforeveryone')!]
    const question = encoded(collectParams(form.big, { serverstr: true }).serverstr ?? '')
    const reply = await wsGate.sendPlay(commandLine('checkrent', { data: question }), { shows: 'nothing' })
    // After three quick changes `asked` is 3, so the answers to the first two are dropped in
    // whatever order they arrive.
    if (mine !== this.asked) return
    this.isDue = !!reply.rent
    const text = rentLine(reply, this.isDue && isPremium(), this.club?.currency)
    setContent(line.querySelector('.note')!, text)
    // An empty text hides the line again, so a price from earlier settings does not linger.
    void makeVisible(line, text)
    void makeVisible(payer, this.isDue)
  }
}
