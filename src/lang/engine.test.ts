/*
 * Runs the phrase engine with stubbed services and a small Russian dictionary, comparing whole
 * result strings, so any change in quoting or spacing shows. One engine serves nearly all cases;
 * the setup before each test gives it a fresh dictionary and empties the list of requested keys.
 * Token forms come first, then escaping in each way of writing, then transliteration. The last
 * group calls `fill` directly and looks at the resulting map.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { env } from '../base/env'
import { asWritten, markup } from '../base/markup'
import { type Dictionary, fill } from './dictionary'
import { PhraseEngine, type WritingName } from './engine'
import { toLatin } from './transliterate'

/**
 * Keys passed to `needLoad`. `push` returns the new length, so the stub answers true and a
 * requested key counts as "loading".
 */
const asked: string[] = []
/**
 * The club's id holds a quote and its name holds tags, so both must come out escaped; the balance
 * of 0 checks that a zero is shown rather than replaced by the name.
 */
const engine = new PhraseEngine({
  needLoad: key => asked.push(key) > 0,
  transliterate: text => text,
  recordOf: origin =>
    origin === 'club'
      ? { itemid: `team_7' onclick='x`, getShowName: '<b>Dogs & Cats</b>', motto: 'A & B', balance: 0 }
      : undefined,
})

// The map must be new each time: `findPhrase` stores the spellings it derives in it, and some
// tests swap the dictionary.
beforeEach(() => {
  asked.length = 0
  env.DOMAIN = 'example.org'
  engine.dictionary = fill(new Map(), {
    yes: 'да',
    player: 'игрок',
    'knock-out': 'на вылет',
    b: 'буква',
    x_y_z: 'икс',
    abc: 'азбука',
    empty: '',
    _Mixed: 'Имя',
    georgian: 'თამაში',
    game_num: '{ *11,*12,*13,*14, *: игр; *1: игра; *2,*3,*4: игры }',
    fraction_num: '{ *11: долей; *1: доля; *2: доли; *: долей }',
    invites: '$1 зовёт $0 в клуб [club.name]',
    who: '[nobody.name] здесь',
    about: '[club.motto]: [club.balance], [club.nothing]; $0',
    terms: 'Правила & <br>условия',
    link: '<a href="$0">$0</a>',
    quoted: 'Клуб "Весна"',
  })
})

// Plural rules are tried in order: 12 meets `*12` before `*2`, while 101 fails the first list and
// meets `*1`. 25 meets none and takes the list with the bare `*`, as does a missing number.
// `{a-b}` falls back to what follows the last hyphen, `b`.
describe('tokens', () => {
  test.each([
    ['{yes}, {Yes}, {YES}!', 'да, Да, ДА!'],
    ['{?yes}{?nothing}', 'да'],
    ['{nothing} { yes } {} {empty}', '{nothing} { yes } {} {empty}'],
    ['{knock-out} {a-b} {x+y#z} {abc_}', 'на вылет буква икс азбука'],
    ['{GEORGIAN}', 'თამაში'],
    ['{DOMAIN}', 'example.org'],
    ['{$25}', "<span class='crells'>25</span>"],
    ['{game_num:1} {game_num,3} {game_num:12} {game_num:25} {game_num:101} {game_num}', 'игра игры игр игр игра игр'],
    ['{fraction_num:11} {fraction_num:21} {fraction_num:2} {fraction_num:5}', 'долей доля доли долей'],
    ['{who}', 'nobody.name здесь'],
    ['{!c.xk} {!plr.2}', '{!c.xk} {!plr.2}'],
    ['{!c.sakqhj}', `<span class='cardtok' data-suit='s'>♠AKQ</span> ${redJack}`],
    ['{yes\n}{yes}', '{yes\n}да'],
  ])('%s', (text, expected) => {
    expect(engine.translate(text)).toBe(expected)
  })

  // The argument is percent-encoded because a bare `}` would close the token early.
  test('a replaced text is not scanned again', () => {
    engine.dictionary = fill(new Map(), { tricky: 'a {yes}', say: '$0', yes: 'да' })
    expect(engine.translate('{tricky} {say,%7Byes%7D}')).toBe('a {yes} {yes}')
  })

  test('a seat of the table stands for its player, else for its number', () => {
    const game = { getUser: (seat: number) => (seat === 1 ? { getShowName: 'Анна <3' } : undefined) }
    expect(engine.translate('{!plr.1}, {!plr.2}', 'text', { game })).toBe('Анна &lt;3, игрок 2')
  })

  // An optional key is requested too, though it shows as nothing. Each call resets `missed`, so
  // the last one ends at false.
  test('a missing key is asked for unless the caller forbids it', () => {
    engine.translate('{nothing} {?nope}')
    expect([engine.missed, asked]).toEqual(['loading', ['nothing', 'nope']])
    engine.translate('{more}', 'mixed', { norequest: true })
    expect([engine.missed, asked.length]).toEqual(['missing', 2])
    engine.translate('{yes}')
    expect(engine.missed).toBe(false)
  })

  test('without a dictionary the tokens wait', () => {
    engine.dictionary = undefined
    expect([engine.translate('{yes}'), engine.missed]).toEqual(['{yes}', 'loading'])
  })
})

/**
 * The table above uses this constant before its declaration, which works because Vitest runs
 * `describe` callbacks after the module body.
 */
const redJack = "<span class='cardtok' data-suit='h' style='color: var( --color-suit-red, #d33 )'>♥J</span>"

describe('what users wrote never becomes markup', () => {
  const attack = '%3Cimg src=x onerror=alert(1)%3E'
  const shown = '&lt;img src=x onerror=alert(1)&gt;'
  const club = `<span class='control blue' data-origin='team_7&#39; onclick=&#39;x' data-field='name' data-name='team_7&#39; onclick=&#39;x.showname'>&lt;b&gt;Dogs &amp; Cats&lt;/b&gt;</span>`

  // `$1` precedes `$0` in the phrase, so the second argument comes out first. A field such as
  // `[club.motto]` is shown when the dictionary asks for it, but in an argument it falls back to
  // the name, and encoded brackets stay text. Inside a tag, an argument is percent-encoded again.
  test.each<[string, WritingName, string]>([
    [`{invites,Анна,${attack}}`, 'mixed', `${shown} зовёт Анна в клуб ${club}`],
    [`{invites,Анна,${attack}}`, 'markup', `${shown} зовёт Анна в клуб ${club}`],
    [`{invites,Анна,${attack}}`, 'plain', '<img src=x onerror=alert(1)> зовёт Анна в клуб <b>Dogs & Cats</b>'],
    [
      '<i>{yes}</i> {$<u>} {nope,<u>}',
      'text',
      "&lt;i&gt;да&lt;/i&gt; <span class='crells'>&lt;u&gt;</span> {nope,&lt;u&gt;}",
    ],
    ['<i title="{quoted}">{terms}</i>', 'markup', '<i title="Клуб &quot;Весна&quot;">Правила & <br>условия</i>'],
    ['{quoted} {terms} {$5}', 'plain', 'Клуб "Весна" Правила & \nусловия 💰5'],
    ['<i title="{yes,">}</i>}Cup{yes,<b>}</b>', 'markup', '<i title="{yes,">}</i>}Cup{yes,<b>}</b>'],
    [
      '<a href="/{yes}" title="{terms} &lt;">{yes}</a>',
      'markup',
      '<a href="/{yes}" title="Правила &amp; \nусловия &lt;">да</a>',
    ],
    ['http://x.org/{yes} {yes} https://{DOMAIN}', 'text', 'http://x.org/{yes} да https://example.org'],
    ['{invites,A &amp; B,Cup [2024]}', 'markup', `Cup [2024] зовёт A &amp; B в клуб ${club}`],
    ['{invites,%5Bclub.name%5D,b}', 'text', `b зовёт [club.name] в клуб ${club}`],
    ['{about,[club.motto]}', 'plain', 'A & B: 0, <b>Dogs & Cats</b>; <b>Dogs & Cats</b>'],
    ['{invites,[club.itemid],b}', 'text', `b зовёт ${club} в клуб ${club}`],
    ['{link,javascript%3Ago()}', 'text', '<a href="javascript%3Ago%28%29">javascript:go()</a>'],
    ['{invites,%E0%A4%A,b}', 'plain', 'b зовёт %E0%A4%A в клуб <b>Dogs & Cats</b>'],
  ])('%s as %s', (text, writing, expected) => {
    expect(engine.translate(text, writing)).toBe(expected)
  })
})

// The scan looks for a literal `{`, so braces written as entities must still be entities in the
// result, or a second pass would translate the name.
test('a name in braces is no phrase, however often the markup around it is translated', () => {
  const badge = markup`<img title="${asWritten('{yes}')}, {yes}">${asWritten('{yes}')}`.html
  const once = engine.translate(badge, 'markup')
  expect(once).toBe('<img title="&#123;yes&#125;, да">&#123;yes&#125;')
  expect(engine.translate(once, 'markup')).toBe(once)
})

// Dropping the hard sign from the `href` would turn it into a working `javascript:` address. The
// title and the text are still converted.
test('transliteration leaves addresses alone', () => {
  const latin = new PhraseEngine({ ...engine.services, transliterate: toLatin })
  expect(latin.translate('<a href="javъascript:go()" title="да">да</a>', 'markup')).toBe(
    '<a href="javъascript:go()" title="da">da</a>',
  )
})

describe('dictionaries', () => {
  const entries = (map: Dictionary) => Object.fromEntries(map)

  // `_x` and `1a` get no twin because they don't begin with a Latin letter.
  test('a key brings its twin in the other case, unless the source has that one itself', () => {
    expect(entries(fill(new Map(), { Abc: 'АБВ', def: 'где', Def: 'Там', _x: 'икс', '1a': 'раз' }))).toEqual({
      Abc: 'АБВ',
      abc: 'абв',
      def: 'где',
      Def: 'Там',
      _x: 'икс',
      '1a': 'раз',
    })
  })

  // The second `fill` defines `coins` alone, so its wording replaces the earlier `crells`.
  test('either name of the play currency serves for both', () => {
    const map = fill(new Map(), { crells: 'креллы', buycoins: 'купить' })
    expect(entries(map)).toMatchObject({ coins: 'креллы', Coins: 'Креллы', buycrells: 'купить', Buycrells: 'Купить' })
    fill(map, { coins: 'coins' })
    expect(map.get('crells')).toBe('coins')
  })

  // The number 5 is skipped as no string, leaving `no` and its twin untouched.
  test('what a later source lacks stays', () => {
    const map = fill(fill(new Map(), { yes: 'да', no: 'нет' }), { yes: 'yes', no: 5 })
    expect(entries(map)).toEqual({ yes: 'yes', Yes: 'Yes', no: 'нет', No: 'Нет' })
  })
})
