/*
 * Shows the administration window of a club or team and carries out what its buttons ask for.
 * `teamAdmin` draws the window at once from the club's record, then reads the service's answer,
 * from which `showInfo` fills in the rights and the rent. The same reading is repeated when the
 * user returns to the window or the club is refilled. Deleting and resetting ask for confirmation
 * first, and the balance is read again before a club is given up.
 */
import { Bus } from '../../../base/bus'
import { env } from '../../../base/env'
import { type Markup, markup } from '../../../base/markup'
import { place } from '../../../base/place'
import type { Scope } from '../../../base/scope'
import { phraseWith } from '../../../base/text'
import { checkMS, DAY_MS } from '../../../base/time'
import { API, type ApiReply } from '../../../core/commands/api'
import { askOnce, showRefusal } from '../../../core/commands/asking'
import type { User } from '../../../core/users/user'
import { flagOf, numberOf, recordOf, textOf } from '../../../gate/read'
import { setContent } from '../../../lang/phrases'
import { formatDate } from '../../../lang/region'
import { inCrells, showBalance } from '../../../runtime/badges/amounts'
import { fillPlayerHTML } from '../../../runtime/badges/player'
import { icon } from '../../../runtime/icons'
import { hide } from '../../../runtime/kit/elements'
import { askConfirm, type BigWindow, toast } from '../../../runtime/kit/windows'
import { goLater } from '../../../runtime/shell/front'
import { pressOnce } from '../../../runtime/waiting'
import {
  actionButton,
  buttonOf,
  clubOf,
  clubWindow,
  isClub,
  menuLine,
  nameOf,
  onActions,
  partOf,
  styled,
} from '../club'
import { deposit } from '../deposit'
import { takeClubInfo } from '../line'
import { baseTeamOptions } from './editors'
import { teamRakeAdmin } from './income'
import { teamInvite, teamMembers } from './members'
import { teamSettings } from './settings'

/** Below so many crells the deposit is the first thing to do. */
const LOW_BALANCE = 10

/** The administration window of a club, or of a team. */
export async function teamAdmin(given: unknown): Promise<void> {
  const club = clubOf(given)
  if (!club) return
  await styled()
  const title = isClub(club) ? '{Aboutclub}' : '{Team}'
  // The id holds the club's number, so opening the same club again fills the existing window anew.
  const window = clubWindow(`baseteamoptions_${club.numericid}`, title, undefined, content(club))
  // Hidden until an answer says what is allowed; `showInfo` uncovers them.
  for (const action of ['resetaccounts', 'remove']) buttonOf(window, action).hidden = true
  // The next window opens while this one is still closing, as neither waits for the other.
  const closing = (open: (club: User) => unknown) => () => Promise.all([hide(window), open(club)])
  onActions(window, {
    edit: () => baseTeamOptions(club),
    invite: () => teamInvite(club),
    refill: () => deposit(club),
    rake: closing(teamRakeAdmin),
    settings: closing(teamSettings),
    players: closing(teamMembers),
    resetaccounts: button => pressOnce(`reset ${club.id}`, () => resetAccounts(club, button)),
    remove: () => pressOnce(`remove ${club.id}`, () => (club.isDemoclub ? removeDemo(window) : remove(club, window))),
  })
  // Readings are numbered, and an answer counts only if no later one has been started. If reading
  // 2 begins before 1 is answered, answer 1 is dropped even when it comes last.
  let requests = 0
  const refresh = async () => {
    const number = ++requests
    const reply = await API('/teamadmin_getinfo', { team_id: club.numericid }, 'internal')
    // What is shown already stays when a later reading fails.
    if (number === requests && window.open && (reply?.ok || number === 1)) showInfo(club, window, reply)
  }
  window.onreturn = refresh
  // A window that is already open has its listener from before. Subscribing again would overwrite
  // the function that ends the first subscription, and that listener would stay for good.
  if (!window.open) window.onHide = Bus.on('clubrefilled', refresh)
  // The window has to be open before the reading, because `refresh` throws away what arrives for a
  // closed one.
  await window.show()
  await refresh()
}

function showInfo(club: User, window: BigWindow, reply: ApiReply | null | undefined): void {
  const allowed = recordOf(reply?.allowed_actions)
  const reset = buttonOf(window, 'resetaccounts')
  // A disabled button means the accounts were reset in this window, see `resetAccounts`. It stays
  // hidden even if a later answer still grants the right.
  reset.hidden = reset.disabled || !flagOf(allowed.resetaccounts)
  // A demo club can be removed without any right from the service, since that happens on this page
  // alone.
  buttonOf(window, 'remove').hidden = !flagOf(allowed.remove) && !club.isDemoclub
  if (reply?.ok) takeClubInfo(club, reply)
  else showRefusal(reply)
  // A refused first reading clears the block as well, so the empty card drawn by `content` does
  // not stay.
  setContent(partOf(window, '.rent'), reply?.ok ? rentBlock(club, reply) : '')
}

function content(club: User): Markup {
  const imgoptions = club.isCaptain ? ({ editable: 'always' } as const) : {}
  // Decides whether room for the rent is kept before the answer is in. `rentBlock` decides anew
  // and may still leave the place empty.
  const hasRent = isClub(club) && !club.isDemoclub
  return markup`<div class="accounthead">${fillPlayerHTML(club, { size: 64, noinfo: true, imgoptions })}${actionButton('edit', '{Edit}')}</div>
    ${actionButton('invite', markup`${icon('personAdd')}{Invite}`, 'primary')}
    ${hasRent && club.isFreetrial && trialLine(club)}
    <div class="rent hideempty">${hasRent && markup`<div class="balancecard skeleton"></div>`}</div>
    <div class="menu">${[
      menuLine('players', 'users', '{Players}'),
      env.ZENTOLA && isClub(club) && menuLine('rake', 'gift', '{Income}'),
      isClub(club) && menuLine('settings', 'settings', '{Settings}'),
      menuLine('resetaccounts', 'refresh', '{Resetaccounts}'),
      menuLine('remove', 'delete', '{Deleteclub}'),
    ]}</div>`
}

function trialLine(club: User): Markup {
  // The end of the trial is counted in seconds, hence the factor of 1000. With 259,200 seconds to
  // go, three days are shown. If neither field holds a number, the difference is negative and the
  // days are left out.
  const left = (numberOf(club.freetrial) ?? numberOf(recordOf(club.trial).free) ?? 0) * 1000 - Date.now()
  return markup`<p>🟢 {Trialperiod}${left > 0 && `, {daysleft}: ${Math.round(left / DAY_MS)}`}</p>`
}

/** Without a date of its own, a credit runs until noon of the first day of next month. */
export function creditEnd(till: string | undefined, now: Date): Date {
  // '1' counts as no date. Month 12 rolls over, so any day in December gives 1 January of the next
  // year, and noon is meant in local time.
  if (!till || till === '1') return new Date(now.getFullYear(), now.getMonth() + 1, 1, 12)
  // A text of digits alone is taken as a time stamp; anything else is read as a written date.
  return new Date(/^\d+$/.test(till) ? checkMS(till) : till)
}

function rentBlock(club: User, reply: ApiReply): Markup | '' {
  // During a free trial the block is shown only to clubs whose games include 'pref'. A club
  // without a list of games counts as having none.
  const paysInTrial = textOf(club.options?.games)?.includes('pref')
  if (!isClub(club) || club.isDemoclub || (club.isFreetrial && !paysInTrial)) return ''
  const { value, till } = recordOf(recordOf(reply.crell).limit)
  // A missing balance or credit counts as 0, which shows the deposit button as the main one, being
  // below `LOW_BALANCE`.
  const [balance, credit] = [club.crell_balance ?? 0, numberOf(value) ?? 0]
  const end = formatDate(creditEnd(textOf(till), new Date()))
  const details = encodeURIComponent(`{${env.projectID}_biginfo_clubrentdetails}`)
  return markup`${club.isFreetrial && markup`<b>{Zt_prefpays_only}.</b>`}
    <div class="balancecard">
      <div><span class="soft small">{Clubrent}. {Balance}</span>
        <div class="sum"><span data-name="${club.id}.crell_balance">${showBalance(balance)}</span> 💰</div>
        <span class="small">${credit > 0 ? phraseWith('Clubcredit', inCrells(credit), end) : balance < 0 && '🔴 {Needtotopupaccount}'}</span></div>
      ${actionButton('refill', '{Deposit}', balance < LOW_BALANCE ? 'default' : '')}
    </div>
    <p class="soft small">{Zt_clubcrellbalancefor}. <button type="button" class="control blue" data-popupinfo="${details}">{Details}</button></p>`
}

const headcount = (club: User) => markup`${nameOf(club)}. {Players}: ${textOf(club.members)}.`

async function resetAccounts(club: User, button: HTMLButtonElement): Promise<void> {
  if (!(await askConfirm(markup`${headcount(club)} {Resetaccounts}?`))) return
  if ((await askOnce('/teamadmin_resetaccounts', { team_id: club.numericid })).is !== 'done') return
  toast('{Accountsreset}')
  // Hiding is for the user, disabling is the mark that `showInfo` reads at the next refresh.
  button.hidden = button.disabled = true
}

/**
 * If the reading fails, the last balance known on this page is returned, or 0 if there has been
 * none.
 */
async function balanceOf(club: User): Promise<number> {
  const reply = await API('/teamadmin_getinfo', { team_id: club.numericid }, 'internal')
  if (reply?.ok) takeClubInfo(club, reply)
  return club.crell_balance ?? 0
}

async function remove(club: User, window: BigWindow): Promise<void> {
  if (!(await askConfirm(markup`${headcount(club)} {Delete}?`))) return
  // Others may pay in while this is asked: nobody gives up more than they have read.
  for (let told = 0; (await balanceOf(club)) > told; ) {
    // With 500 in the club, the first round tells 500. If the next reading finds 900, that is more
    // than was told and the question is put again; if it finds 500 or less, the loop ends. An
    // empty or overdrawn club skips the question.
    told = club.crell_balance ?? 0
    const loss = phraseWith('Balancelostifdeletion', inCrells(told))
    if (!(await askConfirm(markup`${nameOf(club)}<br>${loss}. {Continue}?`))) return
  }
  // Taken before the request, so that leaving refers to the place where the user was when the
  // deletion was sent.
  const from = place()
  if ((await askOnce('/teamadmin_remove', { team_id: club.numericid })).is !== 'done') return
  toast(phraseWith('Clubdeleted', club.getShowName))
  leave(window, from)
}

/** The demo club is everybody's: it goes from this page only. */
async function removeDemo(window: BigWindow): Promise<void> {
  if (!(await askConfirm('{Confirmremovedemoclub}?'))) return
  toast('{Iobey}...')
  // Nothing is sent to the service: the mark lives in this page's `env`, and the links to the demo
  // club are hidden below.
  env.DEMOCLUBDELETED = true
  leave(window, place())
  for (const door of document.querySelectorAll<HTMLElement>('[data-execute="golocation.demo"]')) door.hidden = true
}

function leave(window: BigWindow, from: Scope): void {
  // Not waited for, so moving on does not depend on the closing of the window.
  void hide(window)
  goLater(from, '')
}
