/*
 * Tries the bridge elements as a page uses them: each is put into the document with its `data-`
 * attributes or `data`, clicked, and judged by the events, attributes and text that follow. The
 * imports are needed for their effect, as they define the elements. `place` gathers the value at
 * each `input` event, and the shared stage is emptied after each test.
 */
import { afterEach, expect, test } from 'vitest'
import './contract-picker'
import './deal-view'
import './hand-editor'

const stage = document.body.appendChild(document.createElement('div'))
afterEach(() => stage.replaceChildren())

function place<K extends keyof HTMLElementTagNameMap>(tag: K, data: Record<string, string> = {}) {
  const element = document.createElement(tag)
  const values: (string | undefined)[] = []
  // Set before the element enters the page, so that it finds its attributes when it is connected.
  Object.assign(element.dataset, data)
  element.addEventListener('input', () => values.push(element.dataset.value))
  stage.append(element)
  // Searched anew at each click, since a redraw replaces the nodes. A selector that finds nothing
  // clicks nothing and raises no error.
  const click = (selector: string) => element.querySelector<HTMLElement>(selector)?.click()
  return { element, values, click }
}

test('a contract counts once it is complete, and taking one part back clears all', () => {
  const { element, values, click } = place('ozu-biddingbox', { selectside: 'yes' })
  // Four clicks give two events: none before level, suit and side are all there, then "4sS", then
  // an empty value as the suit is taken back.
  for (const value of ['4', 's', 'S', 's']) click(`[value="${value}"]`)
  expect(values).toEqual(['4sS', ''])
  expect(element.querySelector('.selected')).toBeNull()
})

test('the hand editor takes no fourteenth card', () => {
  const { element, values, click } = place('ozu-handeditor', { value: 'AKQ.JT9.8765.432' })
  // The spade 2 is refused at thirteen cards, the ace goes and leaves twelve, and then the 2 fits
  // in.
  for (const card of ['s2', 'sA', 's2']) click(`[data-card=${card}]`)
  expect(values).toEqual(['kq.jt9.8765.432', 'kq2.jt9.8765.432'])
  expect(element.dataset.count).toBe('13')
})

test('a compass settles on its first variant, and steps through them', () => {
  // The value "ns" is not among the variants, so the clicks start from "ew": first "all", then
  // "ew" again.
  const { element, values } = place('ozu-compass', { value: 'ns', variants: 'ew all', editable: '1', pov: 'e' })
  element.click()
  element.click()
  expect(values).toEqual(['all', 'ew'])
  expect(element.querySelector('.simple .dial')?.getAttribute('transform')).toMatch(/^rotate\(90 /)
})

test('the viewer sits at the bottom of a diagram, and a widow in its middle', () => {
  const { element } = place('ozu-dealdiagram', { value: 'a... k... q... j...', players: '3', pov: '2' })
  const seatAt = (where: string) => element.querySelector<HTMLElement>(`.dd_${where} > *`)?.dataset.seat
  expect(['bottom', 'left', 'right', 'middle'].map(seatAt)).toEqual(['2', '0', '1', '3'])
})

test('the deal view asks once for the details of a row, and again after a failure', () => {
  const { element, click } = place('ozu-dealview')
  const asked: number[] = []
  element.addEventListener('protoselect', ({ detail }) => asked.push(detail.id))
  element.data = {
    no: 1,
    pov: 'e',
    deal: 'a... k... q... j...',
    par: { score: 620 },
    protocols: [{ id: 9, contract: '<b>', teams: ['<b>', '{Deal}'] }],
  }
  expect(element.querySelector('.dv_par')?.textContent).toContain(' -620')
  // The clicks select, clear and select the row. The first request is still open, so no second one
  // goes out.
  for (let times = 0; times < 3; times++) click('.dv_row')
  expect(asked).toEqual([9])
  // No details means failure. The row is selected at this point, so of the next two clicks the
  // first clears it and the second asks again.
  element.setProto(9)
  for (let times = 0; times < 2; times++) click('.dv_row')
  expect(asked).toEqual([9, 9])
  element.setProto(9, { auction: '1S(five) P P P' })
  click('.av_noted')
  expect(element.querySelector('.av_note')?.textContent).toBe('five')
  // Tags and phrase marks in the data must come out as plain text.
  expect(element.querySelector('.dv_row')?.textContent).toBe('<b> vs {Deal}<b>')
})
