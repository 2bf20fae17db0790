/*
 * Checks the elements built from short descriptions against the same elements parsed from plain
 * HTML, then clicks detached elements to prove that handlers and parents are attached.
 */
import { describe, expect, test } from 'vitest'
import { markup } from '../../base/markup'
import { construct, html } from './construct'

describe('construct', () => {
  // A tag at the start counts only directly before "#", "." or "[", or as the whole description:
  // "label Name" drops its first word and gives a div, while " Name" takes its tag from the
  // further part.
  test.each([
    ['.a.b#x[title=T] Hello', [], '<div title="T" id="x" class="a b">Hello</div>'],
    [' Name', ['label'], '<label>Name</label>'],
    ['label Name', [], '<div>Name</div>'],
    ['button', [], '<button></button>'],
    ['button.big Go', [], '<button class="big">Go</button>'],
    ['input[value=a=b=c]', [], '<input value="a=b=c">'],
    ['input[step=0.01][title=One half].x', [], '<input class="x" step="0.01" title="One half">'],
    ['a.b', ['span'], '<a class="b"></a>'],
    ['.x[title=a.b]', [], '<div title="a.b" class="x"></div>'],
    ['.x <img src=1>', [], '<div class="x">&lt;img src=1&gt;</div>'],
  ])('%s', (description, parts, expected) => {
    const made = construct(description, ...parts)
    const template = document.createElement('div')
    template.innerHTML = expected
    // Attribute order does not matter to isEqualNode, so a row may write title before id.
    expect(made.isEqualNode(template.firstElementChild)).toBe(true)
  })

  test('takes a click handler and a parent among its further parts', () => {
    const parent = document.createElement('p')
    let clicks = 0
    const button = construct('button Press', () => clicks++, parent)
    button.click()
    expect([button.parentElement, clicks]).toEqual([parent, 1])
  })
})

test('html gives the first element, its handler, and puts every node into the parent', () => {
  const parent = document.createElement('div')
  let clicks = 0
  // The inserted "<i>" must arrive as text, not as an element.
  const first = html(markup`one <b>${'<i>'}</b> two <u>three</u>`, parent, () => clicks++)
  first?.click()
  expect([first?.textContent, clicks, parent.textContent]).toEqual(['<i>', 1, 'one <i> two three'])
  expect(html(markup``)).toBeUndefined()
})
