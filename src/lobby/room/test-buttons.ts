import { execute } from '../../runtime/actions/execute'
import { construct } from '../../runtime/kit/elements'
import { toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import type { RoomView } from './view'

const newTour = (params: object) => (team_id: string | undefined) =>
  execute(null, null, { execute: 'touredit.create', team_id, ...params })

/** Shows what a window has answered. */
const tell = (answer: unknown) => answer !== undefined && toast(JSON.stringify(answer).slice(1, -1), 'long')

/** By label; each gets the number of the club in view. */
const TRIALS: Readonly<Record<string, (club: string | undefined) => Promise<unknown>>> = {
  'Poker tournament': newTour({ game: 'poker' }),
  'Preferans tournament': newTour({ game: 'pref' }),
  'Vugraph match': newTour({ execute: 'toureditnew.createvugraphmatch' }),
  'Domino tournament': newTour({ game: 'domino' }),
  'Open tournament': newTour({ game: 'bridge', opened: true }),
  'Users view': async (team_id = '12') => tell(await (await loadModule('mods/tools'))?.selectUser({ team_id })),
  Form: async () => {
    const tools = await loadModule('mods/tools')
    tell(
      await tools?.edit(
        { 'title#{Name}': '', 'level#Level': ['1', '2', '3'], 'open#Open': true },
        { title: 'Form', okbutton: '{Save}' },
      ),
    )
  },
}

/** On a developer's page: short ways to windows that otherwise need a club or a role. */
export function makeTestButtons(view: RoomView): HTMLElement {
  const row = construct('.doorbuttons.testbuttons')
  for (const [label, act] of Object.entries(TRIALS)) {
    construct('button[type=button]', row, () => void act(view.viewRoom?.club)).textContent = label
  }
  return row
}
