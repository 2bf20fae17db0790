/*
 * Measures a paying button in a real layout, with the main stylesheet loaded, to see that the
 * price stays inside a 300px line and is not broken over two rows.
 */
import { expect, test } from 'vitest'
import '../styles/main.css'
import { asWritten } from '../base/markup'
import { setContent } from '../lang/phrases'
import { withPrice } from './prices'

test('a button names its whole price also where the line is too short for both', () => {
  const line = document.body.appendChild(document.createElement('div'))
  line.style.cssText = 'display: flex; flex-direction: column; width: 300px; font-size: 27px'
  const button = line.appendChild(document.createElement('button'))
  button.style.alignSelf = 'center'
  setContent(button, withPrice(asWritten('Зарегистрироваться'), { value: 15_000, clubmoney: '' }))
  const price = button.querySelector('.price')!.getBoundingClientRect()
  expect(price.right).toBeLessThanOrEqual(line.getBoundingClientRect().right)
  // Two rows of 27px type would be taller than this.
  expect(price.height).toBeLessThan(50)
})
