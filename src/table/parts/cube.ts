import { coreParams } from '../../base/params'
import { stored } from '../../base/storage'
import { numberOf, readText, recordOf } from '../../gate/read'
import { isRefusal } from '../../gate/reply'
import { setLabel } from '../../lang/phrases'
import { kobrLang } from '../../lang/start'
import { makeVisible } from '../../runtime/kit/elements'
import { askConfirm, bigInfo, toast } from '../../runtime/kit/windows'
import type { Game } from '../game'
import type { Routes } from '../routes'

declare module '../../base/params' {
  interface CoreParams {
    /** The id of the picture beside the explanation of Crawford's rule. */
    crawfordPicture?: string
  }
}
declare module '../../base/storage' {
  interface StoredKeys {
    /** How often the user has offered a double. */
    gammondoubles: string
  }
}

const RECORDS = { cube: readText }

/** The rule is explained at every other click, at whichever table. */
let crawfordClicks = 0

/** The doubling cube of backgammon. */
export class Cube implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  /** "2:1:? crawford": the value, its owner, "?" while a double is offered, and the state. */
  str = ''
  value = 0
  /** Undefined while either side may double. */
  who: number | undefined
  state = ''

  constructor(private readonly game: Game) {}

  start(): void {
    const { button } = this.game.areas.cube
    setLabel(button, '{Double}', 'title')
    button.onclick = () => void this.click()
  }

  route_cube(text: string): void {
    const { areas, seats } = this.game
    const { button } = areas.cube
    const [head = '', state = ''] = text.split(' ')
    const [value = '', who = '', asked] = head.split(':')
    const owner = numberOf(who) ?? -1
    Object.assign(this, { str: text, value: Number(value) || 0, who: owner < 0 ? undefined : owner, state })
    Object.assign(button.dataset, { who, asked: Number(asked === '?') })
    button.classList.toggle('enabled', seats.isRealPlayer && owner === seats.myPlace)
    button.textContent = state === 'crawford' ? '🧙' : value
    // A replay steps back to before the first double, where there is no cube.
    void makeVisible(button, value || this.game.info.gameInfo.cube)
  }

  route_game(): void {
    this.route_cube(this.str)
  }

  onplacechanged(): void {
    this.route_cube(this.str)
  }

  private async click(): Promise<void> {
    const { seats, phase, commands } = this.game
    if (this.state === 'crawford') return explainCrawford()
    if (!seats.isPlayer || !phase.inprogress) return
    const obstacle = this.obstacle()
    if (obstacle) return toast(obstacle)
    const within = this.game.moments.offer()
    if (!(await askConfirm(`{Doubleto} ${this.value * 2 || 2}?`, within))) return
    if (isRefusal(await commands.send('cube', undefined, { within }))) return
    stored.set('gammondoubles', String((Number(stored.get('gammondoubles')) || 0) + 1))
  }

  private obstacle(): string | undefined {
    const { seats, turn, extensions } = this.game
    const isMine = (record: unknown) =>
      Boolean(record) && (numberOf(recordOf(record).plno) ?? seats.myPlace) === seats.myPlace
    if (this.who !== undefined && this.who !== seats.myPlace) return '{Therighttodoublebelongstotheopponent}'
    if (!isMine(turn.lastMove) && !isMine(extensions.lastBidbox)) return '{Doublingallowedatownmoveonly}'
    const reason = readText(recordOf(turn.lastMove).nocube)
    if (!reason) return undefined
    return kobrLang.hasPhrase(`nocube_${reason}`) ? `{Nocube_${reason}}` : '{Nocube}'
  }
}

function explainCrawford(): void {
  const { crawfordPicture: picture } = coreParams()
  if (++crawfordClicks % 2) bigInfo({ text: '{Crawfordrule_fullinfo}', ...(picture && { picture }) })
  else toast('{Crawfordgame}')
}
