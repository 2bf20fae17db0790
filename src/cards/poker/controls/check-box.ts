/*
 * Builds a labelled checkbox and returns its parts for callers to place and update; setting
 * `checked` from code fires no input event, so only the user's own change reaches `oninput`.
 */
import { construct } from '../../../runtime/kit/elements'

export interface CheckBox {
  readonly label: HTMLElement
  readonly input: HTMLInputElement
  readonly caption: HTMLElement
}

export function checkBox(name: string, text: string, oninput: (isOn: boolean) => void): CheckBox {
  const label = construct(`label.poker-check[data-name=${name}]`)
  const input = construct('input[type=checkbox]', label)
  input.name = name
  input.oninput = () => oninput(input.checked)
  return { label, input, caption: construct(`span ${text}`, label) }
}
