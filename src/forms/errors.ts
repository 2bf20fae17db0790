import { setContent } from '../lang/phrases'

/** Says at each field what is wrong with it, and marks the lines that lead there. True when anything is. */
export function showFieldErrors(form: HTMLElement): boolean {
  const wrongSheets = new Set<string>()
  // A group's sheet comes after the sheet that holds its line.
  for (const sheet of [...form.querySelectorAll<HTMLElement>('[data-sheet]')].reverse()) {
    for (const line of sheet.querySelectorAll<HTMLElement>('.formline')) {
      const input = line.querySelector('input')
      const isWrong = input ? isWrongInput(input) : wrongSheets.has(line.dataset.gosheet ?? '')
      const counts = isWrong && line.classList.contains('visible')
      line.classList.toggle('invalid', counts)
      if (input) input.ariaInvalid = String(counts)
      setContent(line.querySelector('.fielderror')!, counts ? errorOf(input) : '')
      if (counts) wrongSheets.add(sheet.dataset.sheet ?? '')
    }
  }
  return wrongSheets.has('0')
}

/** What the form was opened with is in force already; only what somebody enters can be wrong. */
export const isWrongInput = ({ validity, value, defaultValue }: HTMLInputElement): boolean =>
  !validity.valid && !(value && value === defaultValue)

function errorOf(input: HTMLInputElement | null): string {
  if (input?.validity.rangeUnderflow) return `{Form_atleast,${input.min}}`
  if (input?.validity.rangeOverflow) return `{Form_atmost,${input.max}}`
  return input ? '{Invalidformat}' : '{Form_checkvalues}'
}
