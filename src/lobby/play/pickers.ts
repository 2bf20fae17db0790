import { env } from '../../base/env'
import { gamesCatalog } from '../../core/catalog'
import { ownOf } from '../../core/me/own'
import type { User } from '../../core/users/user'
import { type ChoiceCard, select } from '../../forms/tools'
import { textOf } from '../../gate/read'
import { tourEditor } from '../../runtime/actions/features'
import { loadModule } from '../../runtime/modules/loader'
import { getHiresIcon } from '../../runtime/pictures/addresses'
import { hallName } from './definition'
import { Hall, halls } from './halls'
import { openTable } from './open-table'
import type { PlayOptions, Reger } from './reger'
import { signInToPlay } from './table-entry'

export interface PickerOptions extends PlayOptions {
  /** "select" only tells the chosen game. */
  action?: 'newgame' | 'newtour' | 'select'
  /** Opens the club's settings. */
  settings_cb?: () => unknown
}

const SETTINGS: ChoiceCard = { action: 'settings', name: '{Settings}', picture: 'settings', __order: 1000 }

/** Lets the user choose a hall among `games` ("pref chess"; all without it) and a game in it, and hands the choice on. */
export async function selectGame(games: unknown, options: PickerOptions = {}): Promise<string | undefined> {
  const { team, action = 'newgame' } = options
  const named = namedHalls(games, team)
  const picker = new Picker(options, named.length === 1 ? named[0] : undefined)
  const hall = named.length > 1 ? await picker.chooseHall(named) : named[0]
  const choice = hall && (await picker.chooseGame(hall))
  if (!choice) return undefined
  const game = choice instanceof Hall ? choice.id : gameOf(choice)
  if (action === 'select') return game
  if (action === 'newtour') {
    // The editor knows its games in lower case.
    const wish = { game: game.toLowerCase(), team_id: team?.numericid, noauth: team?.isDemoclub }
    await (await loadModule(tourEditor()))?.create(wish)
  } else if (!(choice instanceof Hall)) await choice.click(options)
  return undefined
}

/** A queue may be called "cards.PREF#fast". */
const gameOf = ({ id, params }: Reger): string => id.replace(/^.*\.(.+)#.*$/, '$1') || params.gamedef.at(-1)!

function namedHalls(games: unknown, team: User | undefined): Hall[] {
  if (games instanceof Hall) return [games]
  const text = textOf(games)
  if (!text) return [...halls.values()]
  const ids = env.LOCALTEST && !team && text === 'poker' ? ['chipoker'] : text.split(' ').map(hallName)
  return [...new Set(ids)].flatMap(id => halls.get(id) ?? [])
}

/** The two questions, each with the offers to repeat the last table and to open the club's settings. */
class Picker {
  private readonly last: Readonly<Record<string, unknown>>

  constructor(
    private readonly options: PickerOptions,
    onlyHall: Hall | undefined,
  ) {
    const { action = 'newgame', team } = options
    this.last = ownOf(`last_${action}_${team?.numericid ?? onlyHall?.id ?? ''}`)
  }

  async chooseHall(named: readonly Hall[]): Promise<Hall | undefined> {
    const { team, action = 'newgame' } = this.options
    // Without games of its own a hall stands for its game, as bridge does; a family such as "board" is none.
    const standsForGame = ({ id }: Hall) => action !== 'newgame' && gamesCatalog.get(id) !== null
    const offered = named.filter(hall => this.gamesOf(hall).length > 0 || standsForGame(hall))
    const cards = offered.map(({ id, title, icon }) => ({ action: id, name: title, picture: pictureOf(icon) }))
    const ids = { id: `regerselecthall_${team?.id ?? ''}`, storeid: `friendgame-${team?.itemid ?? ''}` }
    return halls.get((await this.ask(cards, ids)) ?? '')
  }

  async chooseGame(hall: Hall): Promise<Reger | Hall | undefined> {
    const games = this.gamesOf(hall)
    if (games.length === 0 && !this.options.settings_cb) return hall
    const cards = games.map(({ uniq, title, picture, params }) => ({
      action: uniq,
      name: title,
      picture: picture && pictureOf(picture),
      undername: params.subtitle,
      __order: params.pickerOrder,
    }))
    const answer = await this.ask(cards)
    return games.find(({ uniq }) => uniq === answer)
  }

  private gamesOf(hall: Hall): Reger[] {
    const { action, team } = this.options
    const all = action === 'newtour' ? hall.createTourSelect : team ? hall.createTeamGameSelect : hall.createGameSelect
    return all.filter(({ active, params }) => active && (params.onlyclubs?.includes(team?.numericid ?? '') ?? true))
  }

  /** The action of one of the cards; what else the window offers is done here. */
  private async ask(cards: readonly ChoiceCard[], ids = {}): Promise<string | undefined> {
    const { action, team, settings_cb } = this.options
    const { serveraction, title, subtitle, picture } = this.last
    const command = textOf(serveraction)
    // Without a stake or a clock it would read like the game's own card below.
    const undername = textOf(subtitle) || '{Playagain}'
    const again = { action: 'lastgame', name: textOf(title), undername, popular: true }
    const choices = [
      ...(command ? [{ ...again, picture: pictureOf(textOf(picture) ?? '') }] : []),
      ...cards,
      ...(settings_cb ? [SETTINGS] : []),
    ]
    if (choices.length === 0) return undefined
    const heading = action === 'newtour' ? '{Newtournament}' : '{Newgame}'
    const answer = await select(choices, { ...ids, title: heading, picture: team?.getPicture })
    if (answer === 'settings') settings_cb?.()
    else if (answer !== 'lastgame') return answer
    else if (command && (await signInToPlay(team))) await openTable(command)
    return undefined
  }
}

/** By its address: the forms would take "chess" and "domino" for their own line icons. */
const pictureOf = (name: string): string => getHiresIcon(name, 64)
