import { Bus } from '../base/bus'
import { markup } from '../base/markup'
import { fillSlot } from '../base/slots'
import { kobrLang } from '../lang/start'
import { showSettings } from './actions/info'
import { construct } from './kit/construct'
import { askConfirm, type BigWindow, makeBigWindow, toast } from './kit/windows'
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

let picker: BigWindow | undefined

/** The window to choose a language; without a click that asked for it, the settings. */
export function doSelect(event?: Event): void {
  if (!event?.target) {
    void showSettings()
    return
  }
  if (!picker) {
    const options = { repeatid: 'languages', title: '{Language}', closeonclick: 'yes' }
    picker = makeBigWindow(options, markup`<div class="langselectbox flexline"></div>`)
    fillSelect(picker.querySelector('.langselectbox')!)
  }
  void picker.show()
}
