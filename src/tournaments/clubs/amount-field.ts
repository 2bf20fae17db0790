import { type Markup, markup } from '../../base/markup'
import { type Limits, readAmount } from '../../lang/amount'
import { type Content, setContent } from '../../lang/phrases'

/** A large field for money with its unit, and the line that says what is wrong with it. */
export const amountField = (name: string, value: number | string, unit: Content, label = '{Amount}'): Markup =>
  markup`<div class="amountfield">
    <label><input name="${name}" inputmode="decimal" autocomplete="off" aria-label="${label}" value="${value}"><span class="unit">${unit}</span></label>
    <p class="problem" role="alert"></p>
  </div>`

export const fieldOf = (parent: Element, name: string): HTMLInputElement => parent.querySelector(`[name="${name}"]`)!

export function showProblem(field: HTMLInputElement, problem: Content): void {
  field.ariaInvalid = problem ? 'true' : null
  const line = field.closest('.amountfield')?.querySelector('.problem')
  if (line) setContent(line, problem ?? '')
}

/** The field's amount; where it holds none, it says why and keeps what was typed. */
export function checkAmount(field: HTMLInputElement, limits?: Limits): number | undefined {
  const { value, problem } = readAmount(field.value, limits)
  showProblem(field, problem)
  return value
}
