import { slot } from '../../base/slots'
import { setContent, setLabel } from '../../lang/phrases'
import { icon } from '../icons'
import { makeVisible } from '../kit/elements'
import { getAttr } from '../settings'

const ID = 'bugreporticon'

/** Shows or hides the small button that opens the bug report, for those who have switched it on. */
export function showBugButton(on: boolean): void {
  if (!getAttr('bugreporticonvisible')) return
  void makeVisible(document.getElementById(ID) ?? makeButton(), on)
}

function makeButton(): HTMLElement {
  const button = document.createElement('button')
  button.id = ID
  button.className = 'display_none'
  setLabel(button, '{Bugreport}', 'title')
  setContent(button, icon('bug'))
  button.addEventListener('click', () => slot('callBugReport')?.())
  return document.body.appendChild(button)
}
