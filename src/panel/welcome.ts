import { sleep } from '../base/clock'
import { tabStored } from '../base/storage'
import { phraseWith } from '../base/text'
import { User } from '../core/users/user'
import { person } from '../gate/session'
import { phrases } from '../lang/active'
import { localizePlain } from '../lang/phrases'
import { kobrLang } from '../lang/start'
import type { ChatLine } from './frame'

declare module '../base/storage' {
  interface TabKeys {
    /** "1": this tab has greeted its user. */
    welcomed: string
  }
}

const PAUSE = 2500

/** Greets the user in the panel's chat, once a browser tab, when somebody can see it. */
export async function greet(isSeen: () => boolean, tell: (line: ChatLine) => void): Promise<void> {
  if (tabStored.get('welcomed')) return
  await sleep(PAUSE)
  await kobrLang.waitLanguage()
  // A greeting in another language would stand there for good.
  if (!isSeen() || phrases.isStopgap) return
  const name = await nameOfUser()
  tabStored.set('welcomed', '1')
  tell({ text: localizePlain(phraseWith('Welcomename', name || localizePlain('{guest}'))), system: true })
}

async function nameOfUser(): Promise<string | undefined> {
  const id = person()
  if (!id) return undefined
  await User.whenloaded(id)
  return User.get(id)?.getShowName
}
