/*
 * Shows what a club has earned and paid, and lets its earnings be withdrawn. teamRakeAdmin loads
 * the figures, then chooses headline and buttons from balance and total; periods and rows turn the
 * optional breakdown into tables. A withdrawal updates the sum in the open window without loading
 * the rest again.
 */
import { type Markup, markup } from '../../../base/markup'
import { capitalize } from '../../../base/text'
import { askOnce, askToShow } from '../../../core/commands/asking'
import type { User } from '../../../core/users/user'
import { numberOf, recordOf } from '../../../gate/read'
import { setContent } from '../../../lang/phrases'
import { showBalance } from '../../../runtime/badges/amounts'
import { icon } from '../../../runtime/icons'
import { hide } from '../../../runtime/kit/elements'
import { actionButton, buttonOf, clubMoney, clubOf, clubWindow, onActions, partOf, styled } from '../club'
import { teamTransactions } from '../transactions'
import { teamSettings } from './settings'

/** The rake that the club has earned, and the rent that it has paid. */
export async function teamRakeAdmin(given: unknown): Promise<void> {
  const club = clubOf(given)
  if (!club) return
  const team_id = club.numericid
  const [reply] = await Promise.all([askToShow('/teamadmin_rakestat', { team_id }), styled()])
  if (!reply) return
  // The figures may come wrapped in `result` or as the reply itself.
  const stat = recordOf(reply.result ?? reply)
  const [balance = 0, total = 0] = [numberOf(stat.balance), numberOf(stat.total)]
  const headline =
    total || balance
      ? markup`<div class="balancecard"><div class="sum">${clubMoney(balance, club)}</div></div>`
      : markup`<div class="pane donepane"><span class="bigsign" aria-hidden="true">😢</span>{Commisionhasnotbeencharged}</div>`
  // With a total of 300 and a balance of 0 the history stays reachable and the withdraw button is
  // drawn but disabled. With both at 0 the way to the rake settings takes their place.
  const canWithdraw = total !== 0 || balance > 0
  const buttons = canWithdraw
    ? [actionButton('history', '{History}'), actionButton('withdraw', '{Withdraw}', 'default')]
    : actionButton('settings', '{Rake}: {settings}')
  const content = markup`${headline}<div class="actions">${buttons}</div>${Boolean(stat.periods) && periods(stat.periods, club)}`
  const window = clubWindow(`rakestat_${club.id}`, '🎁 {Income}', club, content)
  if (canWithdraw) buttonOf(window, 'withdraw').disabled = balance <= 0
  onActions(window, {
    settings: () => Promise.all([hide(window), teamSettings(club, 'gamesetting')]),
    history: () => teamTransactions(club, { user: 'rake', title: '🎁 {Income}. {History}' }),
    async withdraw(button) {
      // Stays disabled after a success and is released just when the request fails, so one balance
      // is not withdrawn twice.
      button.disabled = true
      const outcome = await askOnce('/team_withdrawrake', { team_id })
      if (outcome.is === 'done')
        setContent(partOf(window, '.sum'), clubMoney(numberOf(outcome.reply.balance) ?? 0, club))
      else button.disabled = false
    },
  })
  await window.show()
}

function periods(given: unknown, club: User): Markup {
  const { month, prev_month, alltime } = recordOf(given)
  const table = (period: unknown, caption?: string) =>
    markup`<table class="figures">${caption && markup`<caption>${caption}</caption>`}<tr><td></td><th>{Income}</th><th>{Expense}</th></tr>${rows(period, club)}</table>`
  // Both tables are built without captions for the comparison, so equal html means equal figures.
  // A club whose whole history lies in the current month then gets one table instead of three.
  const tables =
    table(month).html === table(alltime).html
      ? table(month)
      : [table(month, '{Currentmonth}'), table(prev_month, '{Previousmonth}'), table(alltime, '{Allthetime}')]
  const info = encodeURIComponent('{Zt_biginfo_yourclubincomeandexpenses}')
  return markup`${tables}<p class="soft small flexline">{Yourclubincomeandexpenses}<button type="button" class="control" aria-label="{Information}" data-popupinfo="${info}">${icon('info')}</button></p>`
}

function rows(period: unknown, club: User): Markup[] {
  // Figures are read for all categories first, because a row below has to look at the one before
  // it.
  const all = Object.entries(recordOf(period)).map(([category, figures]) => {
    const { rake, fee, fee_prognosis } = recordOf(figures)
    return { category, rake: numberOf(rake) ?? 0, fee: numberOf(fee) ?? 0, expected: numberOf(fee_prognosis) ?? 0 }
  })
  return all.flatMap(({ category, rake, fee, expected }, index) => {
    const before = all[index - 1]
    // Drops a total that repeats the row above: after a category with rake 120 and fee 30, a total
    // of 120 and 30 adds nothing.
    if (category === 'total' && before?.rake === rake && before.fee === fee) return []
    // A fee already charged wins over the forecast. Fee 0 with a forecast of 40 shows 40, styled
    // as expected, and with both at 0 the cell stays empty.
    const expense =
      (fee || expected) !== 0 &&
      markup`<span class="${fee ? 'paid' : 'expected'}">${showBalance(fee || expected)}💰</span>`
    return markup`<tr><th scope="row">{${capitalize(category)}}</th><td>${rake !== 0 && clubMoney(rake, club)}</td><td>${expense}</td></tr>`
  })
}
