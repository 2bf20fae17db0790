/*
 * Shows the windows in which a user picks a payment model, reads about the current one, or agrees
 * to a price. The first two put the possible answers on their buttons as data-closeselect, wait
 * for the window's promise and compare its answer with what was offered, so closing the window
 * counts as no choice. The words come from one table of choices and from the helpers in
 * pay-models.
 */
import { markup } from '../../base/markup'
import { core } from '../../core/state'
import { crells } from '../../runtime/badges/amounts'
import { askConfirm, makeBigWindow } from '../../runtime/kit/windows'
import { shopping } from '../../runtime/shopping'
import { cssInject } from '../../runtime/styles'
import { explanationOf, type PayModel, paymodelStr, upgradesOf } from './pay-models'

/**
 * Each row holds id, sign, name and meaning in that order; modelWords cuts off the first two, and
 * the order of the rows is the order of the buttons.
 */
const CHOICES = [
  ['demo', '🗡', '{Paymodel_demo}', '{Paymodel_demo_full}'],
  ['max20', '⚔', '{Paymodel_max20}', '{Paymodel_max20_full}'],
  ['max100', '🛡', '{Paymodel_max100}', '{Paymodel_max100_full}'],
  ['max500', '🎄', '{Paymodel_max500}', '{Paymodel_max500_full}'],
  ['each1000', '🤺', '{Paymodel_each1000}', '{Paymodel_each1000_full}'],
  ['each3000', '🤺', '{Paymodel_each3000}', '{Paymodel_each3000_full}'],
  ['freegtd1m', '🏆', '{Paymodel_freegtd1m}', '{Paymodel_freegtd1m_full}'],
  ['subscription', '💎', '{Subscription}', '{Paymodel_subscription_full}'],
] as const

/** What a model is called and what it means; empty for one that the chooser does not know. */
export const modelWords = (id: string): string[] => CHOICES.find(([each]) => each === id)?.slice(2) ?? []

/** Lets the user choose among the models of these ids; "cancel" when the window is closed. */
export async function selectPaymodel(
  list: readonly string[] = ['each1000', 'subscription'],
  current?: string,
): Promise<string> {
  // A single model needs no question, unless there is a current one: then the window opens even
  // for one entry.
  if (!current && list.length === 1) return list[0]!
  await cssInject('touredit')
  // Filtering the table rather than the list means that an id without a row gets no button. The
  // demo is shown but disabled once a current model exists.
  const buttons = CHOICES.filter(([id]) => list.includes(id)).map(
    ([id, sign, name, meaning]) =>
      markup`<button type="button" class="control" data-closeselect="${id}"${id === 'demo' && !!current && ' disabled'}>
        <span class="sign">${sign}</span><span class="column"><b>${name}</b><span class="soft small">${meaning}</span></span></button>`,
  )
  const answer = await makeBigWindow(
    { repeatid: 'selectpaymodel', title: '{Participationfee}' },
    markup`<div class="column paymodels">${buttons}</div>`,
  ).promiseShow()
  return list.includes(answer) ? answer : 'cancel'
}

/** Explains the model in force; gives the one to which the user switches. */
export async function paymodelInfo(
  model: PayModel,
  allowed: readonly PayModel[],
  title = '{Paymentforthetournament}',
): Promise<PayModel | undefined> {
  const upgrades = upgradesOf(model, allowed)
  // Leaving a demo has one caption for whatever model follows. Otherwise the short mark comes
  // first, then the name from the table, and last the bare id, so that a button is never left
  // without words.
  const captionOf = (each: PayModel) =>
    model.id === 'demo'
      ? '{Demomodecompletion}'
      : paymodelStr(each).html
        ? paymodelStr(each)
        : (modelWords(each.id)[0] ?? each.id)
  const answer = await makeBigWindow(
    { repeatid: 'tournament_paymodel', title },
    markup`<p class="explanation">${explanationOf(model)}</p><div class="buttons">
      <button type="button" class="default" data-closeselect="ok">{Gotit}</button>${upgrades.map(
        each => markup`<button type="button" data-closeselect="model:${each.id}">${captionOf(each)}</button>`,
      )}</div>`,
  ).promiseShow()
  // "ok" lacks the "model:" prefix, so it matches no upgrade and gives undefined.
  return upgrades.find(({ id }) => answer === `model:${id}`)
}

/** Whether the user agrees to the price and has the crells; who lacks them is led to the shop. */
export async function confirmPrice(price: number): Promise<boolean> {
  const balance = core.mycrells.value
  // A balance equal to the price is enough: 50,000 held against 50,000 is not short.
  const isShort = balance < price
  const question = markup`{Ask_needcrellstocreatetournament}<br><br>{Youhave} ${crells(balance)}. {Necessary} ${crells(price)}${
    isShort && markup`<br><br>{Doyouwanttobuyitnow}`
  }`
  if (!(await askConfirm(question))) return false
  if (!isShort) return true
  // The shop is not awaited and the answer is false at once, so a purchase does not resume the
  // creation by itself.
  void shopping({ ids: 'crells', reason: 'tourcreate', title: '{Newtournament}', needcrells: price })
  return false
}
