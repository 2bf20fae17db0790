/** What the account window shows. */
import { deployment } from '../../../base/deployment'
import { env } from '../../../base/env'
import { asWritten, type Markup, type MarkupPart, markup } from '../../../base/markup'
import { appInfo } from '../../../base/phone-app'
import { capitalize, phraseWith } from '../../../base/text'
import { core } from '../../../core/state'
import { numberOf } from '../../../gate/read'
import { isGuest, session } from '../../../gate/session'
import { formatNumber } from '../../../lang/region'
import { dataset } from '../../../runtime/attributes'
import { showBalance } from '../../../runtime/badges/amounts'
import { fillPlayerHTML } from '../../../runtime/badges/player'
import { type IconName, icon } from '../../../runtime/icons'
import { amountField } from '../amount-field'
import { actionButton, clubMoney, isClubState, menuLine, symbolOf } from '../club'
import type { ClubMemberRecord, Viewing } from './record'

/** Lists of so many rows may go on. */
const FULL_LIST = { transactions: 5, captransactions: 10 }
/**
 * A plain member has no entry, so no role is written under the name.
 */
const ROLES = new Map([
  ['cap', '{Manager}'],
  ['helper', '{Helper}'],
])

/**
 * `mute` is in seconds and the clock in milliseconds. A record without a ban has 0, which is
 * always in the past.
 */
const isMuted = (record: ClubMemberRecord) => record.mute * 1000 > Date.now()

/**
 * Gives false when every part is empty, so that no bare box is left in the window. Parts that are
 * false or undefined may therefore be passed freely.
 */
const group = (look: string, ...parts: MarkupPart[]) =>
  parts.some(Boolean) && markup`<div class="${look}">${parts}</div>`

/**
 * Puts the window together from the viewer's rights in the record. The box for restrictions and
 * the management panel start hidden: the first is shown by `renderMyLoots` once it has rows, and
 * the second is made only for those with something to manage.
 */
export function accountMarkup(viewing: Viewing, record: ClubMemberRecord, hasMyPages: boolean): Markup {
  const { club, person, admin } = viewing
  const isMySite = !club && person.isMe
  // Ends as the captain's user only for a plain member of the club. For a helper, the captain or
  // the site it is false or undefined, and the line for writing to the manager falls away.
  const manager = club && !club.isHelper && !club.isCaptain && club.captain
  return markup`${head(viewing, record)}${isMySite && markup`<div class="loots" hidden></div>`}${buttons(viewing, record)}${
    (record.hasActions || admin || record.may('manage')) &&
    markup`<fieldset class="managepanel" aria-label="{Manage}" hidden>${panel(viewing, record)}</fieldset>`
  }${group(
    'transactions',
    list('captransactions', record.managerTransactions, '{Managertransactions}'),
    list('transactions', record.transactions),
  )}${monthTable(record)}${group(
    'menu',
    isMySite && siteMenu(record, hasMyPages),
    manager && menuLine('chatwithmanager', 'chat', phraseWith('Writetomanager', manager.getShowName)),
    club && record.canViewOthers && !admin && menuLine('players', 'users', '{Players}'),
  )}${actionButton('bugreport', appInfo()?.string || '{Bugreport}', 'control footlink')}`
}

function head({ club, person }: Viewing, record: ClubMemberRecord): Markup {
  const undername = markup`${ROLES.get(record.state ?? '')}${
    isMuted(record) &&
    markup` <span class="muted">${icon('soundOff')}<ozu-timer data-to="${record.mute}"></ozu-timer></span>`
  }`
  const badge = fillPlayerHTML(person, {
    size: 64,
    noinfo: true,
    nofio: true,
    undername,
    imgoptions: person.isMe ? { editable: 'always', title: '{Upload}' } : {},
  })
  const chat =
    !person.isMe &&
    markup`<button type="button" class="control" data-action="chat" aria-label="{Chat}">${icon('chat')}</button>`
  // The attributes of the balance differ: in a club the name joins the person and the club, while
  // the site's own balance also names its origin and the field `crell_balance`.
  const binding = club
    ? { name: `${person.itemid}_${club.id}.balance` }
    : { name: `${person.itemid}.balance`, origin: person.itemid, field: 'crell_balance', noinfo: '1' }
  // A record without an account shows a balance of 0.
  const balance = showBalance(record.account?.balance ?? 0, club?.currency)
  return markup`<div class="accounthead">${badge}${chat}</div>
    <div class="balancecard">
      <div data-action="deposit"><span class="soft small">{Balance}</span>
        <div class="sum"><span class="value"${dataset(binding)}>${balance}</span> ${club ? symbolOf(club) : '💰'}</div></div>
      ${person.isMe && refillButton(club)}
    </div>`
}

function refillButton(club: Viewing['club']): Markup | false {
  if (!env.ZENTOLA && !env.OZVENA) return actionButton('shop', '{Shop}', 'primary')
  // Without a `siteDeposit` setting the bound is 0, so no positive user id lies below it and the
  // site offers no deposit.
  const { below = 0, except } = deployment.siteDeposit ?? {}
  // In a club everyone but the captain may deposit. On the site it takes `env.ZENTOLA` and an id
  // below the bound that is not the excepted one; a missing id becomes NaN, which is below
  // nothing.
  const mayDeposit = club ? !club.isCaptain : env.ZENTOLA && Number(session.uid) < below && session.uid !== except
  return mayDeposit && actionButton('deposit', '{Deposit}', 'primary')
}

function buttons({ club, person, admin }: Viewing, record: ClubMemberRecord): Markup {
  // Sending needs a club, so on the site this gives no button. The user's own account gets
  // `transferout`, another person's `transferto`.
  const send = (action: string, sign: string) => club && actionButton(action, markup`${sign} {Send} ${symbolOf(club)}`)
  const own = markup`${send('transferout', '🏹')}${env.EXTERNALDOMAIN && !isGuest() && actionButton('signout', '{Signout}')}`
  // Two rows: general actions first, then those on the balance. `pulloff` takes precedence, and
  // `transfer` is offered only when the record does not allow it.
  return markup`${group(
    'actions',
    club?.currsymbol && (person.isMe ? own : send('transferto', '🥅')),
    (record.may('manage') || admin) && actionButton('manage', '{Manage}'),
    !person.isMe && actionButton('chat', '{Message}'),
  )}${group(
    'actions',
    record.may('request') && actionButton('request', '{Transferrequest}'),
    record.may('pulloff')
      ? actionButton('pulloff', '{Pulloff}')
      : record.may('transfer') && actionButton('transfer', phraseWith('Transferfrom', person.getShowName)),
  )}`
}

function panel(viewing: Viewing, record: ClubMemberRecord): Markup {
  const { club, person, admin } = viewing
  // `may` can be taken out of the record because `readMember` makes it an arrow function that does
  // not use `this`.
  const { account, may } = record
  const line = (action: string, sign: IconName, label: string) => menuLine(`manage_${action}`, sign, label)
  const comment =
    account &&
    (admin || may('comment')) &&
    markup`<textarea name="comment" rows="2" placeholder="{Comment}" aria-label="{Comment}">${asWritten(account.comment)}</textarea>`
  // The limit is set by an admin for another person's club account, and not for a manager's.
  const limit =
    club &&
    account &&
    admin &&
    !person.isMe &&
    record.state !== 'cap' &&
    markup`<span class="soft small">{Maximumminus}:</span>${amountField('maxlimit', account.maxlimit, symbolOf(club), '{Maximumminus}')}`
  // Either right to mute or unmute gives a single line, and the current ban decides which of the
  // two it is.
  return markup`${comment}${group(
    'menu',
    (may('mute') || may('unmute')) &&
      (isMuted(record) ? line('unmute', 'sound', '{Enablechat}') : line('mute', 'soundOff', '{Disablechatinclub}')),
    may('upgrade_helper') && line('upgrade_helper', 'up', '{Makehelper}'),
    may('downgrade_player') && line('downgrade_player', 'down', '{Makeplayer}'),
    may('upgrade_cap') && line('upgrade_cap', 'up', '{Makemanager}'),
    may('fire') && line('fire', 'close', '{Remove}'),
  )}${obstacle(viewing, record.blockingBalance ?? 0)}${limit}`
}

/** Why the member cannot be removed; a debt can be paid off right here. */
function obstacle({ club }: Viewing, balance: number): Markup | false {
  // A balance of 0 also stands for no obstacle, since the caller turns a missing one into 0.
  if (!club || balance === 0) return false
  if (balance > 0) return markup`<p class="soft small">🔴 {Impossibletoremovewithnonzerobalance}</p>`
  // The balance is negative here, so the sign is turned: a debt of -300 offers to pay off 300.
  const payOff = actionButton('payoff', markup`{transfer} ${clubMoney(-balance, club)}`)
  return markup`<p class="soft small">{Needzerobalancetoremove}</p>${payOff}`
}

function list(name: keyof typeof FULL_LIST, rows: readonly unknown[] | undefined, heading?: string): Markup | false {
  if (!rows?.length) return false
  // A full list suggests that more rows exist: 5 transactions bring the button, 4 do not. For the
  // manager's transfers the bound is 10.
  const more = rows.length >= FULL_LIST[name] && actionButton(name, '{More}...', 'control blue')
  // Only the heading and an empty holder are made here; `data-list` tells which rows belong in it.
  return markup`${heading && markup`<h3>${heading}</h3>`}<div data-list="${name}"></div>${more}`
}

function monthTable({ results, rake }: ClubMemberRecord): Markup | false {
  if (!results) return false
  // Takes the keys of both records, so a game with rake but no result still gets its row, and one
  // in both gets a single row.
  const rows = Object.keys({ ...results, ...rake }).map(key => {
    const result = numberOf(results[key]) ?? 0
    // 250 becomes "+250", a negative number brings its own minus, and 0 leaves the cell blank.
    const shown = result === 0 ? '' : `${result > 0 ? '+' : ''}${formatNumber(result)}`
    return markup`<tr><th scope="row">{${capitalize(key)}}</th><td class="${result > 0 ? 'increment' : 'decrement'}">${shown}</td><td>${rake[key] ? formatNumber(numberOf(rake[key]) ?? 0) : ''}</td></tr>`
  })
  return markup`<table class="figures"><caption>{Month}</caption><tr><td></td><th>{Result}</th><th>{Rake}</th></tr>${rows}</table>`
}

function siteMenu(record: ClubMemberRecord, hasMyPages: boolean): Markup {
  // Clubs are kept in the same map as teams, so they are taken out before counting.
  const teams = [...core.myTeamsMap.values()].filter(state => !isClubState(state)).length
  const page = (path: string, sign: IconName, label: string) =>
    markup`<a href="${path}" data-action="mypage">${icon(sign)}<span>${label}</span></a>`
  const isExpertOffered = !env.ZENTOLA && env.DEBUG && session.uid
  // Entries whose condition fails stay in the array as empty values and draw nothing, so the order
  // here is the order of the menu. With no teams the number in brackets is left out.
  return markup`${[
    env.ZENTOLA && menuLine('createclub', 'add', '{Createclub}'),
    hasMyPages && [
      page('/my/teams', 'users', teams ? `{Myteams} (${teams})` : '{Myteams}'),
      page('/my/games', 'trophy', '{Mygames}'),
    ],
    record.may('showgames') && menuLine('archive', 'history', '{Games}'),
    env.L_LEGACY && menuLine('browsercard', 'person', '{Myprofile}'),
    menuLine('options', 'settings', '{Settings}'),
    deployment.telegramBot && !isGuest() && menuLine('telegram', 'bell', '{Telegramnotices}'),
    isExpertOffered && menuLine('expert', 'sparkles', markup`{Expert} <sup>beta</sup>`),
    isGuest() ? menuLine('signin', 'signIn', '{Signin}') : menuLine('signout', 'signOut', '{Signout}'),
  ]}`
}
