/*
 * Builds the table's name from the raw title, the phase, the teacher and the deal. A title or
 * state record sets the text first and then redraws the bar through checkTableName, which also
 * runs alone on a new deal, after sign-in and when a teacher's name has loaded. Watchers hear of
 * the title only when its text has changed.
 */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { asWritten, type MarkupPart, markup } from '../../base/markup'
import { phraseWith } from '../../base/text'
import { User } from '../../core/users/user'
import { isMe } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { withDemo } from '../../lobby/tables/titles'
import type { Game } from '../game'
import type { GameInfo } from '../records'
import type { Routes } from '../routes'

/** "Club table (3/8)" counts its deals only while they are played. */
function formatTitle(raw: string, inProgress: boolean): string {
  // "Club table (3/8)" splits into "Club table", "3" and "8". Only a pair at the very end counts,
  // and a title without one stays whole as the name.
  const [, name = raw, deal, of] = /^(.*?)\s*\(\s*(\d+)\s*\/\s*(\d+)\s*\)\s*$/s.exec(raw) ?? []
  return withDemo(deal && inProgress ? `${name} · ${phraseWith('Dealno', `${deal}/${of}`)}` : name)
}

/** What the table is called, in its title bar and in the window's title. */
export class Title implements Routes {
  /**
   * Kept as it came, because each change of phase formats it anew.
   */
  rawTitle = ''
  /** As a text for the phrase engine. */
  text = ''
  /** Whose name is still to come. */
  private awaited: string | undefined

  constructor(
    private readonly table: Pick<Game, 'areas' | 'info' | 'roles' | 'phase' | 'watcher' | 'scope' | 'isSolo'>,
  ) {}

  start(): void {
    this.table.scope.add(Bus.on('loggedin', () => this.checkTableName()))
  }

  route_game(info: GameInfo | undefined): void {
    if (info) this.route_title(info.title)
  }

  route_title(raw: string): void {
    this.rawTitle = raw
    this.route_state()
  }

  route_state(): void {
    const before = this.text
    this.text = formatTitle(this.rawTitle, this.table.phase.inprogress)
    // Must follow the new text, which name() reads. It runs even when the text is the same, since
    // the bar shows other things too.
    this.checkTableName()
    if (this.text !== before) this.table.watcher.call('title', this.text)
  }

  route_deal(): void {
    this.checkTableName()
  }

  checkTableName(): void {
    const { areas, info, roles } = this.table
    // Empty pieces go before the separators are set, so a teacher's name still to come leaves
    // "{Teaching}" without a trailing dot.
    const pieces = [...this.name(), info.dealInfo.undertitle].filter(Boolean)
    const operating = info.isvugraph && roles.canOperate && markup`<b class="operating">OPERATING</b>`
    const name = pieces.map((piece, index) => markup`${index > 0 && '. '}${piece}`)
    setContent(areas.tableName, pieces.length > 0 || operating ? markup`<span>${operating}${name}</span>` : '')
  }

  private name(): MarkupPart[] {
    const { info, isSolo } = this.table
    const { teaching, teacher, room } = info.gameInfo
    // Robots come before teaching, and the plain title is what remains.
    if (info.isPoolTable || (env.OZVENA && room === 'daywithrobots')) {
      return [window.ozuRobots?.dayTitle?.() || '{Withrobots}']
    }
    return teaching && teacher && !isSolo ? ['{Teaching}', this.teacherName(teacher)] : [this.text]
  }

  private teacherName(teacher: string): MarkupPart {
    if (isMe(teacher)) return '{You}'
    const name = User.set(teacher)?.getShowName
    if (name) return asWritten(name)
    // The bar is redrawn often; without this test each redraw would add another callback for the
    // same teacher.
    if (this.awaited !== teacher) void User.whenloaded(teacher)?.then(() => this.checkTableName())
    this.awaited = teacher
    return ''
  }
}
