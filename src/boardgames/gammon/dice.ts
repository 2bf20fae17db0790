/*
 * Draws die faces as SVG and keeps the pair on the board. A record goes through showText, which
 * splits it into colour, digits and marks and passes them to setFaces and setUsed; both leave
 * their values in data attributes. The percentages can also be worked out by usedOf from the dice
 * still left.
 */
import { type Markup, markup } from '../../base/markup'
import { construct, html, makeVisible } from '../../runtime/kit/elements'

// biome-ignore format: one face a line
const DOTS: readonly (readonly (readonly [x: number, y: number])[])[] = [
  [],
  [[50, 50]],
  [[74, 26], [26, 74]],
  [[74, 26], [50, 50], [26, 74]],
  [[26, 26], [74, 26], [26, 74], [74, 74]],
  [[26, 26], [74, 26], [50, 50], [26, 74], [74, 74]],
  [[26, 26], [26, 50], [26, 74], [74, 26], [74, 50], [74, 74]],
]

/**
 * A value without a row in DOTS gives a blank face, as 0 does, and no error.
 */
export function diceSvg(value: number): Markup {
  const dots = (DOTS[value] ?? []).map(([x, y]) => markup`<circle class="dpip" cx="${x}" cy="${y}" r="9"/>`)
  return markup`<svg viewBox="0 0 100 100" role="img" aria-label="${value}"><rect class="dface" x="4" y="4" width="92" height="92" rx="16"/>${dots}</svg>`
}

/**
 * The marks behind a digit: "f" for a die that is used up, "h" for one that is half used.
 */
const USED: Readonly<Record<string, string>> = { f: '100', h: '50' }

/** How much of each die is used, in percent. A die of a double stands for two steps. */
export function usedOf(roll: string, left: string): number[] {
  // With "65" rolled and "5" left this gives [100, 0].
  if (roll.length === 2 && roll[0] !== roll[1]) return [...roll].map(die => (left.includes(die) ? 0 : 100))
  // With "66" rolled and one step left, three are played, which gives [100, 50]: the first die
  // fills up before the second begins.
  const played = 4 - left.length
  return [Math.min(2, played) * 50, Math.max(0, played - 2) * 50]
}

/** The two dice on the board. */
export class Dice {
  readonly holder = construct('.bgdices.display_none')
  readonly dices = [0, 1].map(() => construct('.bgdice', this.holder))
  /** The record that is shown. */
  bgdicesstr = ''

  /** "w63f" */
  showText(text: string): void {
    this.bgdicesstr = text
    this.show(!!text)
    if (!text) return
    // "w63f" yields 6 without a mark and 3 with "f", so the used values become "" and "100". The
    // leading colour letter is no digit and is passed over.
    const dice = [...text.matchAll(/(\d)([fh]?)/g)]
    this.setFaces(text[0]!, dice.map(([, digit]) => digit).join(''))
    this.setUsed(dice.map(([, , mark = '']) => USED[mark] ?? ''))
  }

  setFaces(colour: string, digits: string): void {
    this.holder.dataset.color = colour
    this.dices.forEach((die, index) => {
      // A die without a digit shows the blank face.
      const value = digits[index] ?? '0'
      // Compared before the new value is stored, so an unchanged die keeps its drawing.
      if (die.dataset.value !== value) die.replaceChildren(html(diceSvg(Number(value)))!)
      die.dataset.value = value
    })
  }

  setUsed(used: readonly (number | string)[]): void {
    for (const [index, die] of this.dices.entries()) die.dataset.used = String(used[index] ?? '')
  }

  show(isShown: boolean): void {
    void makeVisible(this.holder, isShown)
  }
}
