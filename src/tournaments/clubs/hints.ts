/** What a club's manager should do next, and what its members should know. */
import { Bus } from '../../base/bus'
import { systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { User } from '../../core/users/user'
import { numberOf } from '../../gate/read'
import { isGuest, session } from '../../gate/session'
import type { ClubView } from '../../lobby/room/club-line'
import type { HintRecord } from '../../people/hints/hint'
import { loadModule } from '../../runtime/modules/loader'
import { isStoredId } from '../../runtime/pictures/addresses'
import { defaultClub, loadAdmin, refreshHints, symbolArgument } from './club'
import { deposit } from './deposit'

/** Hints name the club, so they wait for its name: longer each time. */
const WAITS = [300, 500, 1000, 2000]
/**
 * The rent hint appears below this balance. The same number is assumed while the balance is
 * unknown, so a club whose details have not arrived raises no alarm.
 */
const LOW_RENT = 5

/**
 * The constructor of TeamLine calls this with its view. The club is read afresh at each event,
 * because the view may hold another one by then. The count of tries, the pending wait and the
 * rights last answered for are shared by the two listeners.
 */
export function provideHints(view: ClubView): void {
  let tries = 0
  let stopWaiting = () => {}
  // Joined into one string so that a plain comparison notices a change of user or role. Without a
  // club the result is undefined, which differs from every such string, so a club that appears
  // later counts as a change.
  const rights = () => view.team && [session.uid, view.team.isCaptain, view.team.isHelper, !view.team.isMember].join()
  let shownFor = rights()
  // A hint goes with the right to do what it says.
  Bus.on('checkmyteams', () => void (rights() !== shownFor && refreshHints()))
  Bus.on('fillhints', hints => {
    // Noted before the early returns: for a club still without a name, the wait below brings the
    // next attempt, not the next 'checkmyteams'.
    shownFor = rights()
    const club = view.team
    if (!club) return
    // Ends the wait left by an earlier fill, so that repeated fills do not pile up timers.
    stopWaiting()
    if (!club.name) {
      // The waits are 300, 500, 1000 and 2000 ms. From the fifth try on the index is past the end,
      // and the last entry serves again.
      stopWaiting = systemClock.after(WAITS[tries++] ?? WAITS.at(-1)!, refreshHints)
      return
    }
    // The next club without a name starts again at 300 ms.
    tries = 0
    for (const hint of clubHints(club)) hints.add(hint)
    if (!club.isCaptain && club.isMember && (env.ZENTOLA || env.OZVENA))
      void welcomeHint(club).then(hint => hint && hints.add(hint))
  })
}

function clubHints(club: User): HintRecord[] {
  // An urgent hint stands alone: while the rent runs low, the manager gets none of the others.
  const urgent = club.isCaptain && getUrgentHint(club)
  if (urgent) return [urgent]
  const own = club.isCaptain ? managerHints(club) : [club.isMember && club.currency && currencyHint(club)]
  // The builders leave false or undefined where a hint does not apply; an empty array in its place
  // makes flatMap drop it.
  return [...own, getHintFreeTrial(club)].flatMap(hint => hint || [])
}

/**
 * With a balance of 4 the manager is warned; with 5, or with none known yet, not. Trial and demo
 * clubs are left out whatever their balance.
 */
function getUrgentHint(club: User): HintRecord | undefined {
  const balance = club.crell_balance ?? LOW_RENT
  if (!env.ZENTOLA || club.isFreetrial || club.isDemoclub || balance >= LOW_RENT) return undefined
  return {
    id: `needdeposit_${club.numericid}`,
    priority: 'high',
    keeplast: true,
    biginfo: '{Managerhastodeposit_toplayers}',
    text: `🔴 {Clubrentavail,${balance}💰}`,
    button: { text: '{Deposit}', action: () => deposit(club) },
  }
}

function managerHints(club: User): (HintRecord | false)[] {
  const { numericid: n, getShowNameEnc: name, isDemoclub } = club
  // One member is not enough to count as having players: 1 or an unreadable number brings the
  // invitation, 2 brings the money hints instead where they apply.
  const hasPlayers = (numberOf(club.members) ?? 0) > 1
  const isZentolaClub = env.ZENTOLA && !isDemoclub
  const upload = (origin: string, type: string) => ({
    text: '{Upload}',
    data: { execute: 'upload.doupload', origin, type },
  })
  const daily = { priority: 'normal', frequency: 'day' } as const
  // Ids that end in the club's number differ from club to club; the others are the same in
  // whichever club they are shown.
  return [
    isDemoclub && {
      ...daily,
      id: 'biginfo_democlubinfo',
      type: 'big',
      title: '{Democlub}',
      biginfo: '{Biginfo_democlub}',
    },
    !isStoredId(club.picture ?? '') && {
      id: `setclubpicture_${n}`,
      type: 'action',
      priority: 'normal',
      frequency: '4h',
      text: `🖼️ {Setapictureforyourclub,${name}}`,
      button: upload(club.id, 'logo'),
    },
    !isGuest() &&
      !isStoredId(User.myself?.picture ?? '') && {
        ...daily,
        id: 'setmypicture_cap',
        type: 'action',
        text: '🙂 {Uploadyourfoto_cap}',
        button: upload(`user_${session.uid}`, 'avatar'),
      },
    isZentolaClub && {
      ...daily,
      id: `zt_baseinfoteam_${n}`,
      type: 'big',
      title: '{zt_teambaseinfo_cap}',
      biginfo: `{zt_biginfo_teambaseinfo_cap,${name}}`,
      details: '{Answer}',
    },
    !hasPlayers && {
      id: `team_invite_${n}`,
      frequency: '4h',
      keeplast: true,
      text: `{Clubnoplayersyet,${name}}`,
      button: { text: '➕👤 {Invite}', action: async () => (await loadAdmin())?.teamInvite(club) },
    },
    ...(isZentolaClub && hasPlayers ? moneyHints(club) : []),
    club.currsymbol === 'DEMO' && {
      id: `setcurrency_${n}`,
      type: 'action',
      priority: 'normal',
      frequency: '1d',
      text: '{Choosecurrencyname}',
      button: { text: '{Change}', data: { execute: 'teamadmin.renameCurrency', origin: club.id } },
    },
  ]
}

/**
 * The last of these needs the club's options, which stay undefined until takeClubInfo has stored
 * them. Without that test, a limit not yet fetched would be reported as not set.
 */
function moneyHints(club: User): (HintRecord | false)[] {
  const action = async () => (await loadAdmin())?.checkMaxLimit(club)
  const aboutDebts = { type: 'big', biginfo: '{Zt_biginfo_maximumminus}' } as const
  return [
    {
      id: 'club_transfers_cap',
      type: 'big',
      title: '🏹 {Inclubtransfers}',
      biginfo: `{Biginfo_club_transfers_cap,${club.getShowNameEnc},${symbolArgument(club)}}`,
    },
    {
      ...aboutDebts,
      id: 'club_maximumminus_cap_demo',
      title: '{Canplayershavenegativebalance}',
      details: '{Answer}',
      button: { text: '{Check}', action },
    },
    club.options !== undefined &&
      !numberOf(club.options['accounts.maxlimit']) && {
        ...aboutDebts,
        id: 'club_maximumminus_cap',
        title: '{Playerswith0balancecannotplay}',
        details: '{Details}',
        button: { text: '{Change}', action },
      },
  ]
}

/** The club's name, its currency and the live name of its manager. */
const aboutClub = (club: User) => `${club.getShowNameEnc},${symbolArgument(club)},[${club.captain?.id ?? ''}.name]`

const currencyHint = (club: User): HintRecord => ({
  id: 'clubcurrency',
  priority: 'high',
  title: '{Clubmoney}',
  text: `{Shortinfo_clubmoney,${club.getShowNameEnc},${symbolArgument(club)}}`,
  biginfo: `{Biginfo_clubmoney,${aboutClub(club)}}`,
})

/**
 * The text refers to the manager's live name, so that user is loaded first. A club without a
 * captain gets no welcome.
 */
async function welcomeHint(club: User): Promise<HintRecord | undefined> {
  if (!club.captain) return undefined
  await User.whenloaded(club.captain.id)
  return {
    id: `clubinvite_${club.numericid}`,
    type: 'big',
    priority: 'high',
    title: '{Aboutclub}',
    text: `{Welcometotheclub,${club.getShowNameEnc}}`,
    biginfo: `{${env.projectID}_biginfo_aboutclub,${aboutClub(club)}}`,
  }
}

/**
 * Takes undefined too, so demoClick can pass on whatever defaultClub gives. Only helpers of a club
 * on trial get a hint.
 */
function getHintFreeTrial(club: User | undefined): HintRecord | undefined {
  if (!club?.isFreetrial || !club.isHelper) return undefined
  return {
    id: `zt_freetrialinfo_${club.numericid}`,
    type: 'big',
    priority: 'high',
    title: '{Trialperiod}',
    biginfo: '{Zt_biginfo_cap_trialperiod}',
  }
}

/** Explains the trial of the club in view. */
export async function demoClick(): Promise<void> {
  const hint = getHintFreeTrial(defaultClub())
  // The hints module is loaded only when there is something to show.
  if (hint) (await loadModule('mods/hints'))?.Hint.showBig(hint)
}

export async function trialClick(): Promise<void> {
  const club = defaultClub()
  // For anyone but a helper the click does nothing, and the admin module is not loaded.
  if (club?.isHelper) await (await loadAdmin())?.teamRakeAdmin(club)
}
