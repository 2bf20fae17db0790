/*
 * Lets the user pick a robot partner in a window that has one tab for each bidding system and one
 * button for each robot. The robots are grouped and named first, then the window is built, opened
 * at the last choice and awaited. Two stored keys carry that choice from one opening to the next,
 * and they are written only when a robot was really picked.
 */
import { asWritten, markup } from '../../base/markup'
import type { Scope } from '../../base/scope'
import { stored } from '../../base/storage'
import { phraseWith } from '../../base/text'
import { User } from '../../core/users/user'
import { makeBigWindow } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { person } from '../drawing'
import type { Robot } from '../topic/records'
import { bySystem, modelName, robotFace } from './robot-names'

declare module '../../base/storage' {
  interface StoredKeys {
    tourhead_robot_system: string
    tourhead_robot_uid: string
  }
}

/** The user id that stands for the robot partner in lists and windows. */
export const ROBOT_FACE = 'be000000-0000-4000-8000-000000000000'

export function showRobotFace(robots: readonly Robot[]): void {
  User.addRobots([{ uid: ROBOT_FACE, name: robotFace(robots) }])
}

/** Lets the user choose a bidding system and a robot that bids it. */
export async function chooseRobot(robots: readonly Robot[], within: Scope): Promise<Robot | undefined> {
  if (robots.length === 0) return undefined
  showRobotFace(robots)
  await loadModule('custom/tabs')
  const groups = bySystem(robots)
  const button = (robot: Robot, group: readonly Robot[]) => {
    const name = modelName(robot, group)
    const selected = robot.uid === stored.get('tourhead_robot_uid') && ' selected'
    return markup`<button type="button" class="model${selected}" data-closeselect="robot:${robot.uid}">${person(
      ROBOT_FACE,
      {
        size: 48,
        caption: 'none',
      },
    )}${name === '{Standard}' ? name : asWritten(name)}</button>`
  }
  const tabs = groups.map(
    ({ caption, robots: group }) =>
      markup`<div data-caption="${caption}"><div class="models">${group.map(robot => button(robot, group))}</div></div>`,
  )
  const window = makeBigWindow(
    { repeatid: 'tourrobotpartner', title: `🤖 ${phraseWith('Playwithrobot', robotFace(robots))}` },
    markup`<div class="column inviter">${person(ROBOT_FACE, { size: 96, caption: 'none' })}
      <p class="soft">{Openbridgerobot}</p></div><ozu-tabs>${tabs}</ozu-tabs>`,
  )
  // No stored system, or one that has no robots now, gives -1; then there is no pane and no tab is
  // selected here. Otherwise the index fits, because each group draws exactly one `.models` block,
  // in the order of `groups`.
  const last = groups.findIndex(({ system }) => system === stored.get('tourhead_robot_system'))
  const pane = window.querySelectorAll('.models')[last]?.parentElement
  if (pane) window.querySelector('ozu-tabs')?.selectChild(pane)
  const answer = await window.promiseShow(within)
  // The answer must match the `data-closeselect` of a button. Whatever else closes the window
  // gives undefined and leaves the stored choice as it was.
  const chosen = robots.find(({ uid }) => answer === `robot:${uid}`)
  if (chosen) {
    stored.set('tourhead_robot_system', chosen.system)
    stored.set('tourhead_robot_uid', chosen.uid)
  }
  return chosen
}
