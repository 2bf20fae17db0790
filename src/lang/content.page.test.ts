/*
 * Checks in a real document how content is set, translated and cleaned. Most tests put content
 * with `{phrase}` tokens into an element, then add phrases through `speak` and look at what
 * changed in place. Others pass markup from outside through the cleaners first. The dictionary and
 * the stopgap flag belong to the one shared `phrases` engine, so what a test leaves there is seen
 * by the next unless it is reset.
 */
import { beforeEach, expect, test } from 'vitest'
import { asWritten, type Markup, markup } from '../base/markup'
import { phrases } from './active'
import { setChat } from './chat-text'
import { cleanMarkup, serviceContent } from './clean'
import { inlineContent } from './clean-inline'
import {
  insertContent,
  retranslate,
  setContent,
  setLabel,
  setOutsideContent,
  setPageMarkup,
  translatePage,
} from './content'
import { fill } from './dictionary'

/**
 * Adds to the phrases already there, or starts a dictionary when there is none. `retranslate` has
 * to follow, as it brings the new phrases to texts that are already on the page.
 */
const speak = (texts: Record<string, string>) => {
  phrases.dictionary = fill(phrases.dictionary ?? new Map(), texts)
  retranslate()
}
const make = (tag = 'div') => document.body.appendChild(document.createElement(tag))

// Only the page's body and the dictionary start afresh; a test that changes `isStopgap` or the
// document's title has to reckon with that itself.
beforeEach(() => {
  document.body.replaceChildren()
  phrases.dictionary = fill(new Map(), { yes: 'да', rich: '<b>жирно</b>', greets: '$0 тут' })
})

test('a text stays text, whatever it looks like; phrases may bring markup', () => {
  const line = make()
  // The argument of `greets` is percent-encoded `<b>A</b>`: once decoded it must still show as
  // text, while the `<b>` of `rich` comes from the dictionary and counts as markup.
  setContent(line, '<img src=x onerror="window.hacked=1"> {yes} {greets,%3Cb%3EA%3C%2Fb%3E} {rich}')
  expect(line.innerHTML).toBe('&lt;img src=x onerror="window.hacked=1"&gt; да &lt;b&gt;A&lt;/b&gt; тут <b>жирно</b>')
  setContent(line, markup`<i title="{yes}">${'<u>'}</i>{rich}`)
  expect(line.innerHTML).toBe('<i title="да">&lt;u&gt;</i><b>жирно</b>')
  const input = make('input') as HTMLInputElement
  // An input shows its `value`, so "A%26B" must arrive there as "A&B", not as "A&amp;B".
  setContent(input, '{greets,A%26B}')
  expect(input.value).toBe('A&B тут')
})

test('texts set before their phrases are there are translated when they come', () => {
  phrases.dictionary = undefined
  const box = make()
  setContent(box, markup`{hello}, <b>{name}</b><input placeholder="{find}..."><i title="{tip}">{{kept}}</i>`)
  const leaf = make()
  setContent(leaf, '{rich} & {late}')
  // A text node beside other elements can carry no class, so "{hello}, " is covered by a CSS
  // highlight, whose ranges give their text through `String`.
  const covered = () => [...(CSS.highlights.get('untranslated') ?? [])].map(String)
  expect([box.querySelector('b')?.className, leaf.className]).toEqual(['untranslated', 'untranslated'])
  expect(covered()).toEqual(['{hello}, '])

  speak({ hello: 'Привет', name: 'имя', find: 'Искать', tip: 'Совет', rich: '<u>вот</u>' })
  expect(box.innerHTML).toBe('Привет, <b class="">имя</b><input placeholder="Искать..."><i title="Совет">{{kept}}</i>')
  // {late} is still unknown, yet the mark is gone: it stands for a missing dictionary, not for a
  // missing phrase.
  expect(leaf.innerHTML).toBe('<u>вот</u> &amp; {late}')
  expect([leaf.className, covered()]).toEqual(['', []])

  const field = box.querySelector('input')!
  setContent(box, markup`<input placeholder="{nobody}">`)
  const renamed = box.querySelector('input')!
  // Other code has written here since. The next phrases must leave this alone, as well as the
  // field that was already replaced.
  renamed.placeholder = 'Анна'
  speak({ late: 'позже' })
  expect([field.placeholder, renamed.placeholder]).toEqual(['Искать...', 'Анна'])
  expect(leaf.innerHTML).toBe('<u>вот</u> &amp; позже')
})

test("texts in the built-in language give way to the reader's own phrases, however late these come", () => {
  phrases.isStopgap = true
  const line = make()
  setContent(line, markup`<img title="{yes}"><b>{yes}</b> {yes} & <i>{greets,A}</i>`)
  const renamed = make()
  setContent(renamed, '{yes}')
  expect(line.innerHTML).toBe('<img title="да"><b>да</b> да &amp; <i>A тут</i>')
  // Overwritten past the engine, so the reader's phrases must not bring the old token back.
  renamed.textContent = 'Анна'
  // The button is never put into the document: its labels have to be found without a search
  // through the page.
  const button = document.createElement('button')
  setLabel(button, '{yes}', 'title')
  setLabel(button, '{Yes}...', 'aria-label')
  const named = make()
  setContent(named, markup`${asWritten('{yes}')}: {yes}`)
  // Must come before `speak`, whose `retranslate` is what replaces the stopgap texts.
  phrases.isStopgap = false
  speak({ yes: 'yes', greets: '$0 is here' })
  expect(line.innerHTML).toBe('<img title="yes"><b>yes</b> yes &amp; <i>A is here</i>')
  expect([button.title, button.ariaLabel]).toEqual(['yes', 'Yes...'])
  // `asWritten` keeps its braces as text, and the line that holds it is not translated a second
  // time.
  expect([renamed.textContent, named.textContent]).toEqual(['Анна', '{yes}: да'])
})

test('the first phrases also reach texts that were set past the engine', () => {
  const label = make()
  label.textContent = '{name}'
  label.ariaLabel = '{tip}'
  document.title = '{name}!'
  // Set directly instead of through `speak`, since `translatePage` is to find these tokens by
  // itself.
  phrases.dictionary = fill(new Map(), { name: 'имя', tip: 'совет' })
  translatePage()
  expect([label.textContent, label.ariaLabel, document.title]).toEqual(['имя', 'совет', 'имя!'])
})

test('a person called by a phrase keeps the name when the phrases come', () => {
  // The name is literally "{yes}"; the plain element beside it shows that the same text is
  // translated elsewhere.
  make('ozu-person').textContent = '{yes}'
  make().textContent = '{yes}'
  translatePage()
  expect(document.body.textContent).toBe('{yes}да')
})

test('inserted content waits too', () => {
  const list = make()
  setContent(list, markup`<p>{yes}</p>`)
  // {soon} is unknown although a dictionary is there, so the inserted part has to be remembered
  // until its phrase comes.
  insertContent(list, 'beforeend', markup`<p>{soon}</p>`)
  speak({ soon: 'скоро' })
  expect(list.textContent).toBe('даскоро')
})

test('markup from outside keeps what the service needs, and nothing that acts', () => {
  const html =
    '<a href="javascript:alert(1)" onclick="alert(2)" data-command="type=come" class="blue" style="color: red" target="_blank">A</a>' +
    '<img src="x.png" onerror="alert(3)"><script>alert(4)</script><iframe src="//x"></iframe><style>*{}</style><form action="//x"></form>'
  // The link loses its address and handler but stays as an element, because the service's
  // `data-command`, class and style live on it.
  expect(cleanMarkup(html).html).toBe(
    '<a data-command="type=come" class="blue" style="color: red" target="_blank">A</a><img src="x.png">',
  )
  expect(serviceContent('2 < 3 & 4 > 1')).toBe('2 < 3 & 4 > 1')
})

test('the own markup of the page around the client stays as it is written, and is translated', () => {
  const box = make()
  // The braces of the style and the handler look much like tokens, and none of them may be taken
  // for one.
  const style = '<style>b { color: rgb(1, 2, 3) } i { left: 0 }</style>'
  const handler = 'onclick="if (this.title) { this.title = 5 }"'
  setPageMarkup(box, `${style}<b ${handler} title="{yes}">{yes} {soon}</b>`)
  speak({ soon: 'скоро' })
  expect(box.innerHTML).toBe(`${style}<b ${handler} title="да">да скоро</b>`)
  // The click proves that the handler still runs after translation: the title "да" is not empty,
  // so it becomes "5".
  box.querySelector('b')!.click()
  expect(box.querySelector('b')!.title).toBe('5')
})

test('the fields of the service keep their names, and our own elements stay', () => {
  // A `name` is kept on fields only. On an image, "cookie" would hide `document.cookie`, so there
  // it has to go.
  const fields = '<input name="title"><ozu-select name="name" items="a b"></ozu-select>'
  expect(cleanMarkup(`${fields}<img name="cookie"><x-y></x-y><ozu-a onclick="go()"></ozu-a>`).html).toBe(
    `${fields}<img><ozu-a></ozu-a>`,
  )
})

test('no token tears a tag or changes an address', () => {
  const box = make()
  const attributes = () => [...box.querySelectorAll('*')].flatMap(element => element.getAttributeNames())
  // The first address opens a brace that closes only after the link's end. Were tokens replaced in
  // the HTML text, the tag would be torn and `onfocus` from the second address could become an
  // attribute. The third holds a token that would be filled from a personal record.
  const addresses = [
    'https://a.b/{yes,x',
    'https://c.d/autofocus/onfocus=hit=1//',
    'http://e.f/{greets,[myself.emailid]}',
  ]
  setChat(box, `${addresses[0]} } ${addresses[1]} ${addresses[2]}`)
  expect([...box.querySelectorAll('a')].map(link => link.getAttribute('href'))).toEqual(addresses)
  expect(new Set(attributes())).toEqual(new Set(['href', 'target', 'rel']))
  // Here the token would run from one title into the next tag, setting `onerror` free; two titles
  // and nothing else must remain.
  setContent(box, serviceContent('<img title="{yes,">}<i title=" src=x onerror=hit=1//"></i>'))
  expect(attributes()).toEqual(['title', 'title'])
})

test('callers outside our modules may give markup as text, or a tooltip', () => {
  const box = make()
  setOutsideContent(box, '{yes}<br>no<img src="x.png" onerror="alert(1)">')
  expect(box.innerHTML).toBe('да<br>no<img src="x.png">')
  const line = make()
  // Without a mode the text itself decides: this `<hr>` stays text, though the `<br>` and image
  // above passed as markup.
  const lines = (['text', 'html', undefined] as const).map(mode => {
    setOutsideContent(line, 'a<hr>b', undefined, mode)
    return line.innerHTML
  })
  expect(lines).toEqual(['a&lt;hr&gt;b', 'a<hr>b', 'a&lt;hr&gt;b'])
  // The leading "@" sends the text to the tooltip and leaves the content alone, so the one `<br>`
  // from before is still there.
  setOutsideContent(box, '@{yes}!')
  expect([box.title, box.querySelectorAll('br').length]).toEqual(['да!', 1])
})

test('a link reads as no other address, whichever cleaner its markup has passed', () => {
  const html = '<a href="https://y.org/a"><b>https://</b>x.org</a> <a href="https://x.org/">Home</a>'
  const labels = (content: unknown) => {
    const box = make()
    setContent(box, content as Markup)
    return [...box.querySelectorAll('a')].map(link => link.textContent)
  }
  // Each cleaner has a purifier of its own, and the label guard must be hooked into both.
  for (const clean of [cleanMarkup, inlineContent]) expect(labels(clean(html))).toEqual(['https://y.org/a', 'Home'])
})
