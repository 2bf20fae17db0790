/** The fields of a club's settings. */
import { asWritten, markup } from '../../../base/markup'
import { fixedEncodeURIComponent } from '../../../base/text'
import type { EditField, EditOption, EditSchema } from '../../../forms/schema'
import { recordOf, textOf } from '../../../gate/read'

/**
 * Pairs the stored value with its label: percents(0, 3) gives [[0, '0%'], [3, '3%']]. What is
 * stored is the plain number.
 */
const percents = (...values: number[]): EditOption[] => values.map(value => [value, `${value}%`])
const PERCENT = percents(0, 3, 4, 5, 7, 10)
/** "rent": the players make up for what the club pays for the game. */
const RENT = [['rent', '{rent}'], ...PERCENT]
/**
 * Reads 'rent', 0, 3, 4, 5, 7, 10, 11, 12, so both defaults used with it below, 'rent' and 10, are
 * among the options.
 */
const PREFERANS = [...RENT, ...percents(11, 12)]
const POKER = percents(0, 1, 2, 3, 4, 5)

export const PLAIN_SETTINGS: EditSchema = {
  games: { __datatype: 'gameset', __caption: '{Clubgames}' },
  clubrate: { type: 'checkbox', __caption: '{Intraclubrating}' },
  subscription: false,
}

/** Fields keep their own dotted names, whichever group they stand in. */
function group(__caption: string, entries: Record<string, EditField>, game?: string): EditField {
  // The field is spread after the key, so a `__name` of its own would win over the key. With none,
  // 'stakes.skak' stays 'stakes.skak' however deeply its group is nested.
  const named = Object.entries(entries).map(([key, field]) => [key, { __name: key, ...field }])
  // While no games are chosen, the group is shown. With games 'pref poker' the groups for 'pref'
  // and 'poker' show, and the one for 'bg' does not.
  const __visibleif = ({ games }: Record<string, unknown>) => !games || String(games).includes(game ?? '')
  return { type: 'tab', __caption, fields: Object.fromEntries(named), ...(game && { __visibleif }) }
}

/**
 * Without a start value the default stays undefined, as for poker and for matches of backgammon.
 */
const rake = (options: EditOption[], start?: string | number, __caption = '{Rake}'): EditField => ({
  options,
  default: start,
  __caption,
  __info: '{Biginfo_clubrake}',
})

function games(__postfix: string): EditField {
  // `more` is spread last, so a caller can replace what is set here: poker puts 'BB' in place of
  // the caption.
  const stakes = (min: number, max: number, more?: EditField): EditField => ({
    type: 'range',
    min,
    max,
    __postfix,
    __caption: '{Stakes}',
    __info: '{Biginfo_zt_stakes}',
    ...more,
  })
  // Spreading copies a key even when its value is undefined, so this takes the general explanation
  // of stakes away from these two fields.
  const belotStakes = (__caption: string) => stakes(1, 100_000, { __caption, __info: undefined })
  const preferans = {
    pref: group('{Pref}, {plain}', {
      'stakes.prefgame': stakes(0.5, 100),
      'rake.prefgame': rake(PREFERANS, 'rent'),
    }),
    skak: group('{Skak_}', { 'stakes.skak': stakes(0.5, 100), 'rake.skak': rake(PREFERANS, 10) }),
    pref_kz: group('{Pref_kz}', { 'stakes.pref_kz': stakes(0.5, 100), 'rake.pref_kz': rake(PREFERANS, 10) }),
  }
  const backgammon = {
    'stakes.bg': stakes(1, 100_000),
    'rake.bg.game': rake(RENT, 3, '{Game}, {rake}'),
    'rake.bg.match': rake(RENT, undefined, '{Match}, {rake}'),
  }
  const belot = {
    'rake.belot': rake(RENT, 5),
    'stakes.debercgame': belotStakes('{Deberc}, {stakes}'),
    'stakes.belot': belotStakes('{Belot}, {stakes}'),
  }
  // The third argument ties a group to the chosen games. The three groups inside `prefgroup` have
  // none, so they carry no condition of their own and depend on the group around them.
  return group('{Stakesandrake}', {
    prefgroup: group('{Pref}', preferans, 'pref'),
    poker: group(
      '{Poker}',
      { 'rake.poker': rake(POKER), 'stakes.poker': stakes(0.5, 100, { __caption: 'BB' }) },
      'poker',
    ),
    bg: group('{Gammongame}', backgammon, 'bg'),
    chio: group('{Chipoker}', { 'stakes.chipoker': stakes(0.1, 100), 'rake.chipoker': rake(PERCENT) }, 'chipoker'),
    belot: group('{Belot}', belot, 'belot'),
  })
}

/** The club's own web domain; once it is confirmed, it is not changed here any more. */
function domain(data: unknown, host: string | undefined): EditField {
  const { emo, text, confirmed } = recordOf(recordOf(data).state)
  // Encoded because it stands as an argument after the comma of a phrase; no known address gives
  // an empty argument.
  const ip = fixedEncodeURIComponent(textOf(recordOf(data).ip) ?? '')
  // Three parts separated by dots, the last of two to five letters or digits: play.example.org
  // fits, example.org does not.
  const field = { type: 'input', __caption: '{Webaddress}', __pattern: '[\\w\\-]+\\.[\\w\\-]+\\.[A-Za-z\\d]{2,5}' }
  const lines = group('🌐 {Domain}', {
    'domain.host': confirmed ? { type: 'hidden' } : field,
    state: { type: 'info', text: [emo, text].map(textOf).join(' ') },
    about: { type: 'info', text: confirmed ? '{Biginfo_clubsetdomain_confirmed}' : `{Biginfo_clubsetdomain_ip,${ip}}` },
  })
  // A known host replaces the caption made above, so the sheet is headed by the state's sign and
  // the host itself.
  return host ? { ...lines, __caption: markup`${textOf(emo)} ${asWritten(host)}` } : lines
}

export interface MoneyClub {
  currency: string
  isDemo: boolean
  domainData: unknown
  host: string | undefined
}

/** The settings of a club that plays for its own money. */
export function moneySettings({ currency, isDemo, domainData, host }: MoneyClub): EditSchema {
  // The keys of a demo club's `autorefill` and `domain` stay in the schema with the value
  // undefined. Other clubs get the domain sheet as soon as there is data for it, even before a
  // host is known.
  return {
    games: { __datatype: 'gameset', __caption: '{Clubgames}', disabled: 'poker' },
    gamesetting: games(currency),
    accounts: group('{Accounts}', {
      'accounts.transparency': {
        type: 'checkbox',
        __caption: '{Transparency}',
        __info: '{Zt_biginfo_transparentaccounts}',
      },
      'accounts.maxlimit': {
        type: 'numeric',
        size: 6,
        default: '0',
        __pattern: '\\d+(\\.\\d{1,2})?',
        __caption: '{Maximumminus}',
        __info: '{Zt_biginfo_maximumminus}',
      },
    }),
    misc: group('{Misc}', { 'misc.background': { type: 'checkbox', default: true, __caption: '{Background}' } }),
    autorefill: isDemo
      ? undefined
      : group('{Autorefill}', { 'autorefill.ownaccount': { type: 'checkbox', __caption: '{Frommyaccount}' } }),
    domain: isDemo || !domainData ? undefined : domain(domainData, host),
  }
}
