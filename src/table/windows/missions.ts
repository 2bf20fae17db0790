/*
 * Keeps the missions of a table and shows the user's own in a panel tab and in a window. `update`
 * reads a record into missions of every seat, and the filter on the user's place runs at each use,
 * so a change of place needs nothing but a redraw. `draw` is the common end of both paths: it
 * builds the badge and the panel on first need, refills them, and may open the window by itself.
 * The window and the panel draw their missions with the same card function.
 */
import { env } from '../../base/env'
import { type Markup, markup } from '../../base/markup'
import { encodeText } from '../../base/text'
import { flagOf, listOf, numberOf, readText, recordOf } from '../../gate/read'
import { setContent, setLabel } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct, makeVisible } from '../../runtime/kit/elements'
import { makeBigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../game'
import type { RouteOwner } from '../routes'

/**
 * A missing `done` or `total` becomes 0, but a missing seat stays undefined, so that such a
 * mission belongs to nobody.
 */
function readMission(raw: unknown) {
  const fields = recordOf(raw)
  return {
    seat: numberOf(fields.plno),
    done: numberOf(fields.done) ?? 0,
    total: numberOf(fields.total) ?? 0,
    picture: readText(fields.icon),
    name: readText(fields.name),
    reward: readText(fields.reward).trim(),
    text: readText(fields.text),
    targets: listOf(fields.targets).map(recordOf),
  }
}
type Mission = ReturnType<typeof readMission>

/**
 * Without a total the progress is 0 instead of a division by zero; 3 of 4 gives 0.75.
 */
const progressOf = ({ done, total }: Mission): number => (total ? done / total : 0)

function rewardText(reward: string): Markup | string {
  if (!reward) return '{Mission}'
  // Digits alone, such as "500", are an amount in crells; text such as "2 days" gets the gem sign.
  return /^\d+$/.test(reward) ? markup`<span class="crells">${reward}</span>` : `💎 ${reward}`
}

const missionIcon = (picture: string): Markup =>
  picture && !picture.includes('.')
    ? markup`<img alt="" src="${env.IMGPATH}/icons/256/${encodeText(picture)}.png">`
    : icon('rocket')

function missionCard({ reward, name, targets, done, total, text }: Mission): Markup {
  // The inner `done` is the flag of a single goal and hides the count of the whole mission.
  const goals = targets.map(
    ({ goal, done }) => markup`<span class="mission_goal ${flagOf(done) && 'done'}">${readText(goal)}</span>`,
  )
  return markup`<fieldset class="mission_card">
    <legend>${rewardText(reward)} ${name && name !== reward && markup`<b class="mission_name">${name}</b>`}</legend>
    <div class="mission_row"><div class="mission_goals hideempty">${goals}</div>
      <progress class="mission_progress" max="${total}" value="${done}"></progress><span class="mission_count">${done}/${total}</span></div>
    ${text && markup`<p class="mission_text">${text}</p>`}</fieldset>`
}

/** The tasks that the service has set the user at a card table, and how far they have come. */
export class Missions implements RouteOwner {
  private readonly game: Game
  private all: readonly Mission[] = []
  private view: { badge: HTMLElement; panel: HTMLElement } | undefined

  constructor({ game }: { readonly game: Game }) {
    this.game = game
    game.attachObject(this)
  }

  update(record: unknown): void {
    this.all = listOf(recordOf(record).list).map(readMission)
    this.draw()
  }

  onplacechanged(): void {
    this.draw()
  }

  ongameend(): void {
    this.game.vgame.news.tellOnce('missions', undefined)
  }

  private get mine(): Mission[] {
    return this.all.filter(({ seat }) => seat === this.game.seats.myPlace && seat >= 0)
  }

  /**
   * An arrow field, because `place.isInFront` receives it as a bare function and it still needs
   * its `this`.
   */
  private readonly draw = (): void => {
    const { mine } = this
    // Nothing is built for a user without missions. Once the view exists, an empty list must go
    // on, to hide the badge and empty the panel.
    if (mine.length === 0 && !this.view) return
    const { badge, panel } = (this.view ??= this.makeView())
    void makeVisible(badge, mine.length)
    setContent(panel, markup`${mine.map(missionCard)}`)
    if (mine.length === 0) return
    // The badge tells of the mission nearest its end: 3/4 beats 1/2, and on a tie the earlier one
    // stays.
    const best = mine.reduce((first, other) => (progressOf(other) > progressOf(first) ? other : first))
    setContent(badge, missionIcon(best.picture))
    badge.dataset.badge = `${best.done}/${best.total}`
    badge.dataset.badgestyle = mine.every(({ done, total }) => done >= total) ? 'good' : ''
    const { info, place, vgame } = this.game
    // Once a game, also over a reload.
    const mayShow = info.dealInfo.number <= 1 && place.isInFront(this.draw)
    // `tellOnce` is asked last, so that a table that may not show the window yet does not use up
    // its one turn.
    if (mayShow && vgame.news.tellOnce('missions', 'shown')) void this.showWindow()
  }

  private makeView() {
    const { areas, panels } = this.game
    void cssInject('tablewindows')
    const badge = construct('button.little_icon.chip.round.missionbadge.display_none', areas.littleIcons, () => {
      // Inside `ozu-tabs` the badge serves as the icon of its tab, and a press there opens no
      // window.
      if (!badge.closest('ozu-tabs')) void this.showWindow()
    })
    setLabel(badge, '{Mission}')
    const panel = construct('.missions.column')
    panels.addPanelTab({ object: panel, icon: badge, caption: '{Mission}' })
    return { badge, panel }
  }

  private async showWindow(): Promise<void> {
    const window = makeBigWindow(
      { repeatid: 'mission', title: '{Yourmissions}', simple: true },
      markup`${this.mine.map(missionCard)}<div class="buttons"><button type="button" class="default" data-closeselect="ok">{Gotit}</button></div>`,
    )
    window.dataset.byorigin = this.game.item
    await cssInject('tablewindows')
    // The game may have ended while the styles were loading, so this is asked after the wait.
    if (!this.game.DONE) await window.show()
  }
}
