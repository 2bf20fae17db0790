/*
 * Opens a window with two required name inputs, filled in from the name on record, and leaves
 * sending them to the attributes of its store button.
 */
import { log } from '../base/log'
import { asWritten, markup } from '../base/markup'
import { User } from '../core/users/user'
import { makeBigWindow } from '../runtime/kit/windows'

/** Asks for the user's true first and last name, which some tournaments need. */
export async function provideFullname(): Promise<void> {
  // Splits at whitespace: "Anna Maria Berg" gives "Anna" for the first input and "Maria Berg",
  // joined again, for the second. Without a name on record both inputs start empty.
  const [first = '', ...rest] = User.myself?.fio?.split(/\s+/) ?? []
  const field = (name: string, label: string, autocomplete: AutoFill, value: string) =>
    markup`<label>${label}<input name="${name}" required minlength="2" pattern=".{2,}" autocomplete="${autocomplete}" placeholder="${label}" value="${asWritten(value)}"></label>`
  const window = makeBigWindow(
    { repeatid: 'fixfio', noads: true, compact: true, title: '{Specify_authenic_data}' },
    markup`<p class="questiontext long">{Fixfio_prompt}</p>${field('firstname', '{Firstname}', 'given-name', first)}${field('lastname', '{Lastname}', 'family-name', rest.join(' '))}
      <div class="buttons"><button type="button" data-closeselect="cancel" data-closebyescape>{Cancel}</button>
        <button type="button" class="default" default data-api="/askfixfio" data-collectparams data-closeonsuccess>{Store}</button></div>`,
  )
  log('Provide fullName show')
  await window.show()
}
