/*
 * Pins how chat text turns into markup and typed smileys into emoji. The first table compares the
 * HTML of marked up texts, the second makes sure that texts with nothing to mark up come back
 * unchanged, and the third covers `withEmoji` alone.
 */
import { expect, test } from 'vitest'
import { Markup } from '../base/markup'
import { chatContent } from './chat-text'
import { withEmoji } from './emoji'

/**
 * The address goes in as given, so a case with `&` in it must pass `&amp;`.
 */
const a = (address: string, label = address) =>
  `<a href="${address}" target="_blank" rel="noopener noreferrer">${label}</a>`

test.each([
  [
    'see https://x.org/a?b=1&c=2, then (http://y.org).',
    `see ${a('https://x.org/a?b=1&amp;c=2')}, then (${a('http://y.org')}).`,
  ],
  ['"https://x.org/q" <https://y.org>', `&quot;${a('https://x.org/q')}&quot; &lt;${a('https://y.org')}&gt;`],
  ['[*the* `rules`](https://x.org/a_b_c)', a('https://x.org/a_b_c', '*the* <code>rules</code>')],
  [
    '**жирно** *курсив* __bold__ _it_ 2*3*4 snake_case_name `**x**`',
    '<b>жирно</b> <i>курсив</i> <b>bold</b> <i>it</i> 2*3*4 snake_case_name <code>**x**</code>',
  ],
  ['<b>tag</b>\nnext', '&lt;b&gt;tag&lt;/b&gt;<br>next'],
  ['New: <a class="x" href=\'https://x.org/n\'> news </a><br/>bye', `New: ${a('https://x.org/n', 'news')}<br>bye`],
  ['https://x.org/"onmouseover="alert(1)', `${a('https://x.org/')}&quot;onmouseover=&quot;alert(1)`],
  ["https://x.org/it's? 'https://y.org'", `${a('https://x.org/it&#39;s')}? &#39;${a('https://y.org')}&#39;`],
  ['[https://x.org/gift](https://y.org/a)', a('https://y.org/a')],
  ['[`www.x.org`](https://x.org.evil.org/)', a('https://x.org.evil.org/')],
  ['[Go to x\u200b.org](https://y.org/)', a('https://y.org/', 'Go to x\u200b.org')],
  ['[x\u200b.org](https://y.org/)', a('https://y.org/')],
  ['[x.org/news…](https://www.x.org/news/5)', a('https://www.x.org/news/5', 'x.org/news…')],
  ['[Rules.pdf](https://x.org/1)', a('https://x.org/1', 'Rules.pdf')],
  ['♠', '<span class="emoji">♠</span>'],
])('the chat shows %j', (text, html) => {
  const content = chatContent(text)
  expect(content instanceof Markup ? content.html : content).toBe(html)
})

// `toBe` with a string also rules out a `Markup`: "<b>" must come back itself, not as "&lt;b&gt;".
test.each(['♠♠', '<b>', 'a & b {yes}', '@anna hello', '[x](javascript:alert(1))'])('%s stays a plain text', text => {
  expect(chatContent(text)).toBe(text)
})

// The cases that stay as typed matter as much: "https:/" is an address in the making, though "well
// :/" ends in a smiley.
test.each([
  ['hi :-)', 'hi 🙂'],
  [':-[]', '😮'],
  ['a vs ', 'a 🆚 '],
  ['a_vs_', 'a_vs_'],
  ['https:/', 'https:/'],
  ['well :/', 'well 😕'],
  [':) now', ':) now'],
])('typed %j becomes %j', (typed, expected) => {
  expect(withEmoji(typed)).toBe(expected)
})
