/*
 * Takes a user from wishing for a club to standing in it. A guest must sign up first; then the
 * service is asked whether a club may be created, and its reply leads to a refusal, to a choice
 * among existing clubs or to the window for the name. After a successful creation, the jump to the
 * new club is shared with the core through core.waitJumpMyClub.
 */
import { systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { place } from '../../base/place'
import type { Scope } from '../../base/scope'
import { API, type ApiReply } from '../../core/commands/api'
import { askOnce, showRefusal } from '../../core/commands/asking'
import { askForName } from '../../core/me/sign-in'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { listOf, recordOf, textOf } from '../../gate/read'
import { isGuest } from '../../gate/session'
import { showBalance } from '../../runtime/badges/amounts'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { goLocation } from '../../runtime/history'
import { hide } from '../../runtime/kit/elements'
import { makeBigWindow, toast } from '../../runtime/kit/windows'
import { goLater } from '../../runtime/shell/front'
import { fieldOf } from './amount-field'
import { actionButton, onActions, styled } from './club'

const NEW_CLUB = { picture: 'tophatblue', title: '{Newclub}', simple: true }
/** The core goes to the new club as soon as the service lists it; after this time we go anyway. */
const JUMP_TIME = 2000

export async function createClub(): Promise<void> {
  await styled()
  if (isGuest() && !(await offerSignUp())) return
  const reply = await API('/club_checkcreate', {}, 'internal')
  // The more specific case must come first: an error that lists existing clubs leads to recharging
  // one of them, and only an error without them is shown as a plain refusal.
  if (reply?.error && reply.existing_clubs) await offerRecharge(reply)
  else if (reply?.error) showRefusal(reply)
  else await askName()
}

/** Whether the guest has become somebody. */
async function offerSignUp(): Promise<boolean> {
  // The window's answer is the data-closeselect value of the pressed button, so these strings must
  // match the comparisons below.
  const choice = await makeBigWindow(
    { ...NEW_CLUB, repeatid: 'info_clubcreate' },
    markup`<p class="questiontext long">{Createclub_needauth}</p><div class="buttons alternatives">
      <button type="button" class="default" data-closeselect="signup">{Signup}</button><span class="soft">{or}</span>
      <button type="button" data-closeselect="demo">{Watchademoclub}</button></div>`,
  ).promiseShow()
  if (choice === 'signup') await askForName()
  else if (choice === 'demo' && env.DEMOCLUBDELETED) toast('{Notfound}')
  else if (choice === 'demo') goLocation('/demo')
  // Choosing to sign up is not enough, since the user can still be a guest after askForName; the
  // session is therefore asked again.
  return choice === 'signup' && !isGuest()
}

async function offerRecharge({ existing_clubs }: ApiReply): Promise<void> {
  toast('{Topupforclubcreation}')
  const badges = listOf(existing_clubs).map(given => {
    const { id, balance } = recordOf(given)
    const club = User.setTeam(textOf(id))
    const undername = markup`${showBalance(textOf(balance))}💰`
    return fillPlayerHTML(club, { control: true, noinfo: true, undername, dataset: { closeselect: club?.id } })
  })
  const content = markup`<p class="questiontext long">{Youhaveunchargedclubs}</p>${badges}`
  const choice = await makeBigWindow({ ...NEW_CLUB, repeatid: 'rechargeclubs' }, content).promiseShow()
  // Each badge closes the window with its club's id, which serves as the location too. An answer
  // without the team_ prefix leaves the user where they are.
  if (choice.startsWith('team_')) goLocation(choice)
}

async function askName(): Promise<void> {
  const window = makeBigWindow(
    { ...NEW_CLUB, repeatid: 'createclub' },
    markup`<input name="clubname" required pattern=".*\\S.*" autocomplete="off" placeholder="{Clubname}" aria-label="{Clubname}">
      ${actionButton('create', '{Create}', 'default')}`,
  )
  const field = fieldOf(window, 'clubname')
  const create = async (button: HTMLButtonElement) => {
    // The field is required and its pattern wants at least one non-blank character, so the trimmed
    // name sent below is not empty.
    if (!field.reportValidity()) return
    // Taken before the request, so that the later jump is tied to the place where the button was
    // pressed, not to wherever the user is when the answer comes.
    const from = place()
    // Stays disabled until the answer is in, so a second press cannot send another request
    // meanwhile.
    button.disabled = true
    const outcome = await askOnce(
      '/club_create',
      { name: field.value.trim() },
      {
        succeeds: reply => reply.tid,
        payment: 'club',
      },
    )
    button.disabled = false
    // The window stays open with the typed name, so the user can change it or try again.
    if (outcome.is === 'refused' || outcome.is === 'withheld') return
    // After a lost answer the club may exist: a new try begins with the check.
    void hide(window)
    if (outcome.is !== 'done') return
    enter(String(outcome.reply.tid), textOf(outcome.reply.alias), from)
  }
  onActions(window, { create })
  await window.show()
}

/**
 * Leads to the new club, at once if the core already lists it. Otherwise waitJumpMyClub marks the
 * club as awaited, and the timer goes there only if the mark still stands after JUMP_TIME.
 */
function enter(tid: string, alias: string | undefined, from: Scope): void {
  User.setTeam(tid)
  const go = () => goLater(from, alias || `C${tid}`)
  if (core.myTeamsMap.has(tid)) return void go()
  // Clears the mark only if it is still this club's, so it can run both from the scope and from
  // the timer, and does not wipe the mark of a club created later.
  const forget = () => {
    if (core.waitJumpMyClub === tid) core.waitJumpMyClub = undefined
  }
  core.waitJumpMyClub = tid
  from.add(forget)
  systemClock.after(JUMP_TIME, () => {
    // Go before forget: the check needs the mark that forget removes. If the mark is gone or names
    // another club, the timer does not navigate.
    if (core.waitJumpMyClub === tid) go()
    forget()
  })
}
