/*
 * Asks for one game or for a set of games and hands the answer on in words that other code can
 * store. A single pick comes back through a promise; a set is written into the target element,
 * which then reports a change. The single pick works from the family table here, while the
 * checklist and the phrase lookup use `GAMES` from the display module. Both windows are built
 * first and then awaited through `ask`, which answers with the `closeselect` value of the pressed
 * button.
 */
import { log } from '../base/log'
import { markup } from '../base/markup'
import { capitalize, phraseOf } from '../base/text'
import { phraseToken } from '../core/catalog'
import { wordsOf } from '../gate/read'
import { setContent } from '../lang/phrases'
import { goSheet } from '../runtime/actions/sheets'
import { dataset } from '../runtime/attributes'
import { icon } from '../runtime/icons'
import { type BigWindow, makeBigWindow } from '../runtime/kit/windows'
import { ask, isAbandoned, makeTabsWindow } from './dialogs'
import { datatypeSetContent, GAMES } from './display'

/** A game, or a family with its variants by their actions. */
type Entry = readonly [value: string, text: string, variants?: Readonly<Record<string, string>>, title?: string]

/**
 * Only the first value of an entry is matched against a wish. What comes back from a family is the
 * key of a variant, so a family that is also a game repeats its name there, as `pref` does.
 */
const ENTRIES: readonly Entry[] = [
  ['chess-blitz', '♟️ {Chess}'],
  [
    'draughts',
    '⚪ {Draughts}',
    {
      'draughts-russian': '{Draughts}',
      'draughts-100': '💯 {Ch100}',
      'draughts-giveaway': '{Giveaway}',
      'draughts-brasil': '🇧🇷 {Brasil}',
      'draughts-checkers': '{Checkersgame}',
      'draughts-pool': '{Poolcheckers}',
      renfree: '{Fiveinarow}',
    },
  ],
  ['pref', '🐎 {Prefgame}', { pref: '{Prefgame}', skak: '🏇 {Skak}' }],
  [
    'bg',
    '🎲 {Gammongame}',
    { 'bg-short': '{_Sbg}', 'bg-long': '{_Lbg}', 'bg-long_nard': '{_Nlbg}', 'bg-short_nack': '{_Ng_}' },
  ],
  ['bridge', '⚓ {Bridge}'],
  [
    'sandbox',
    '👑 {King_game}/{Game1000}/{Updown}',
    { g1000: '🛢 {Game1000}', king: '👑 {King_game}', 'king-zakaz': '👑 {_Kingz}', updown: '↕️ {Updown}' },
    '👑️ {Game1000}/{King_game}/{Updown}',
  ],
  [
    'durak',
    '🃏 {Durakgame}',
    {
      durak: '{Podkid}',
      'durak-perevod': '{Perevodnoy}',
      'durak-pairs': '{Podkid} 👥',
      'durak-perevod_pairs': '{Perevodnoy} 👥',
    },
  ],
  ['belot', '🃏 {Belot}', { belot: '{Belot}', belot4: '{Belot} 2x2' }],
  [
    'domino',
    '🀄 {Domino}',
    {
      'domino-classic': '{Domino}',
      'domino-classic_pair': '{Domino} 👥',
      'domino-5': '5️⃣ {Muggins}',
      'domino-5_pair': '5️⃣ {Muggins} 👥',
    },
  ],
  ['poker', '{Poker}'],
]

export interface GameWish {
  /** The games on offer: "pref bg". */
  games?: string | undefined
  hall?: string | undefined
  title?: string | undefined
}

/** Asks for a game: "bg-long". Where there is nothing to choose, no window shows. */
export async function selectgame(given?: string | GameWish): Promise<string | undefined> {
  log('Selecting game')
  const wish = typeof given === 'string' ? { games: given } : (given ?? {})
  // An empty `games` falls back to the hall. The alias is replaced only when it is the whole wish.
  const games = (wish.games || wish.hall || '').replace(/^checkers$/, 'draughts')
  // One word with a hyphen is a finished choice and skips the table: "bg-long" comes straight
  // back, while "bg" goes on to its variants.
  if (/^\S*-\S*$/.test(games)) return games
  const offered = ENTRIES.filter(([value]) => !games || wordsOf(games).includes(value))
  const [first, second] = offered
  if (!first) return undefined
  // A lone game without variants needs no window, but it counts only as the whole wish: "poker"
  // gives "poker", and "poker" beside an unknown word gives undefined.
  if (!second && !first[2]) return first[0] === games ? games : undefined
  const window = gameWindow(offered, wish.title || '{Selectgame}')
  goSheet(window.querySelector('.slidesheets')!, '0')
  const action = await ask(window)
  if (isAbandoned(action)) return undefined
  log(`Selgame click ${action}`)
  return action
}

function gameWindow(offered: readonly Entry[], title: string): BigWindow {
  // Serves both levels: an entry with variants leads to their sheet, one without closes the window
  // with its value. The pairs from `Object.entries` have no third item, so variants become closing
  // buttons.
  const list = (entries: readonly Entry[]) =>
    markup`<div class="menulist">${entries.map(
      ([value, text, variants]) =>
        markup`<button type="button" class="control"${dataset(variants ? { gosheet: value } : { closeselect: value })}>${text}${variants && icon('right')}</button>`,
    )}</div>`
  const families = offered.flatMap(([id, text, variants, own]) =>
    variants ? { id, title: own ?? text, html: list(Object.entries(variants)) } : [],
  )
  return makeTabsWindow({ id: 'selectgame', title, back: offered.length > 1, tabs: [list(offered), ...families] })
}

export function getGamePhrase(game: string): string {
  return phraseToken(game) ?? phraseOf(GAMES.find(([id]) => id === game)?.[2] ?? game)
}

/** Shows the checklist of games; the choice is written into the target. */
export function selectgameset({
  target,
  value = target.dataset.value,
}: {
  target: HTMLElement
  value?: string | undefined
}): void {
  const { legalGames } = globalThis as { legalGames?: string | readonly string[] }
  const [chosen, disabled, offered] = [value, target.dataset.disabled, target.dataset.allgames].map(wordsOf)
  // Without a global `legalGames` the test compares undefined with false, and all games pass.
  const lines = GAMES.filter(([id]) => legalGames?.includes(id) !== false).map(([id, emoji, phrase = id]) => {
    // No value stands for all games, so every box starts ticked. A value may also name a game by
    // its emoji.
    const isChecked = !value || chosen?.includes(id) || value.includes(emoji)
    return markup`<label${offered?.length && !offered.includes(id) ? markup` hidden` : ''}><input type="checkbox" value="${id}"${
      isChecked && markup` checked`
    }${disabled?.includes(id) && markup` disabled`}>${emoji} {${capitalize(phrase)}}</label>`
  })
  const content = markup`<div class="checklist">${lines}</div><div class="buttons"><button type="button" class="default" data-closeselect="ok">{OK}</button></div>`
  const window = makeBigWindow({ repeatid: 'selectgameset', title: '{Gameset}' }, content)
  void ask(window).then(action => {
    if (action !== 'ok') return
    // Hidden lines are left out here and handled as others below. A disabled box still counts with
    // the tick it has.
    const boxes = [...window.querySelectorAll<HTMLInputElement>('label:not([hidden]) > input')]
    const checked = boxes.filter(box => box.checked)
    // A game that the list does not offer is not up for change.
    const others = chosen?.filter(id => /^[a-z]/i.test(id) && !boxes.some(box => box.value === id.toLowerCase()))
    // With "bridge go" as the value and only bridge on offer, unticking bridge leaves "go".
    const games = [...checked.map(box => box.value), ...(others ?? [])].join(' ')
    target.dataset.value = games
    if (target instanceof HTMLInputElement) target.value = games
    else setContent(target, datatypeSetContent('gameset', games) || '{All}')
    // Setting a value from script fires no event, so listeners would miss the choice without this.
    target.dispatchEvent(new Event('change', { bubbles: true }))
  })
}
