import { Bus } from '../base/bus'
import { fillSlot } from '../base/slots'
import { languageEmo } from '../lang/languages'
import { kobrLang } from '../lang/start'
import { showSettings } from './actions/info'
import { construct } from './kit/construct'
import { askConfirm, toast } from './kit/windows'
import { loadHere } from './modules/loader'
import { isPageNeeded } from './page-needed'

/** Says in which language the page speaks now, when the reader chose one before any was there. */
export function startLanguagePicker(): void {
  Bus.on('languagechosen', () => toast('{langname}'))
  fillSlot('askToReload', () => (isPageNeeded() ? askConfirm('{Reloadloses}') : undefined))
}

/** A button for each language that the reader probably knows; none where there is nothing to choose. */
export function fillSelect(holder: Element): void {
  const codes = [...kobrLang.myLanguages].filter(code => kobrLang.allLanguages.has(code))
  // Inside a social network the network has chosen.
  if ('kobrinaSocial' in document.body.dataset || codes.length < 2) return
  for (const code of codes) {
    const button = construct('button.graybutton.language_selector', holder, () => void kobrLang.setLanguage(code))
    button.lang = code
    button.dataset.language = code
    button.textContent = kobrLang.langName(code)
  }
}

/** The window to choose a language. */
export async function chooseLanguage(): Promise<void> {
  const people = await loadHere('mods/usersview')
  if (!people) return
  const [window, view] = people.makeSelectWindow({
    id: 'selectlanguage',
    title: '🌐 {Language}',
    independent: true,
    noinfo: true,
  })
  const entryOf = (id: string) => ({ id, name: `${languageEmo[id] ?? '🌐'} ${kobrLang.langName(id)}` })
  if (view.count === 0) view.setUsers([...kobrLang.allLanguages].map(entryOf))
  await kobrLang.setLanguage(await window.promiseShow())
}

/** The same for pages around the client; without a click that asked for it, the settings. */
export const doSelect = (event?: Event): void => void (event?.target ? chooseLanguage() : showSettings())
