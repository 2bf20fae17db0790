/*
 * Checks that `markup` escapes texts, puts nested markup and numbers in, and leaves nothing for
 * null and false.
 */
import { expect, test } from 'vitest'
import { esc, markup } from './markup'

test('a template escapes texts, and keeps markup and lists of it', () => {
  const name = `<img src=x onerror="alert('1')">`
  const rows = ['a&b', 'c'].map(text => markup`<li>${text}</li>`)
  // `rows` holds `Markup`, so its `&amp;` is not escaped a second time.
  expect(markup`<ul title="${name}">${rows}${false}${7}${null}</ul>`.html).toBe(
    '<ul title="&lt;img src=x onerror=&quot;alert(&#39;1&#39;)&quot;&gt;"><li>a&amp;b</li><li>c</li>7</ul>',
  )
  expect(esc('{yes}')).not.toContain('{')
})
