import { slot } from '../../base/slots'
import type { User } from '../../core/users/user'
import type { Game } from '../../table/game'
import { loadHere } from '../modules/loader'
import type { Page, TableOnPage } from '../shell/page'

/** Opens the card of the person or club that an origin names: "user_17", "team_12". */
export async function showInfo(element: HTMLElement, origin = element.dataset.origin): Promise<void> {
  const [kind, id] = origin?.split(/[._]/) ?? []
  const around = (name: string) => element.closest<HTMLElement>(`[data-${name}]`)?.getAttribute(`data-${name}`)
  const club = around('insideclub')
  if (!id) return
  if (kind === 'user' && club) {
    const record = (key: string) => slot('namedRecord')?.(key) as User | undefined
    await (await loadHere('mods/team'))?.teamMember(record(`team_${club}`), record(`user_${id}`), {
      openinfoiferror: true,
    })
  } else if (kind === 'user' || kind === 'team') {
    await (await loadHere('mods/userinfo'))?.show(`${kind}_${id}`, around('gameid'), around('userclickparams'))
  }
}

/** The table of the page in front. */
export const gameOnTop = (): TableOnPage | undefined => document.querySelector<Page>('[data-swipetop]')?.classGame

/** Opens the appearance window of a table: the given one, that of the event's place, or the one in front. */
export async function showSettings(from?: TableOnPage | Event): Promise<void> {
  const game = from instanceof Event ? (from.target as Element | null)?.closest<Page>('.playarea')?.classGame : from
  await (await loadHere('mods/customize'))?.default((game ?? gameOnTop()) as Game | undefined)
}
