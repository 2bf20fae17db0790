/*
 * Turns the service's loose replies about the shield into typed values, and those into texts,
 * badges and picture names. The `read` functions give absent fields a default, so the functions
 * that draw need not look at raw data. `messageOf` speaks of the shield's state and `analysisOf`
 * of the last deal; both give undefined when there is nothing to say, and the caller chooses what
 * stands there instead. Nothing is stored here.
 */
import { asWritten, type Markup, markup } from '../../base/markup'
import { emoSuits, phraseWith } from '../../base/text'
import { flagOf, listOf, numberOf, recordOf, textOf } from '../../gate/read'
import { inCrells } from '../../runtime/badges/amounts'

const REASONS = new Map([
  ['robots', '{shieldoff_robots}'],
  ['topgroup', '{shieldoff_top}'],
  ['off', '{shieldoff_site}'],
])

function readMistake(raw: unknown) {
  const fields = recordOf(raw)
  // An absent number counts as 0. With `cardtricks` 5 and `tricks` 7 the difference is -2: a loss
  // is negative.
  const difference = (one: unknown, other: unknown) => (numberOf(one) ?? 0) - (numberOf(other) ?? 0)
  return {
    card: textOf(fields.card) ?? '',
    tricks: numberOf(fields.difftricks) ?? difference(fields.cardtricks, fields.tricks),
    whists: difference(fields.badresult, fields.goodresult),
    isBlocked: flagOf(fields.blocked),
    shieldCanFix: flagOf(fields.shieldcanfix),
  }
}

/** For a service that names none. */
const USUAL_COST = 500

/** The reply to "professor", with the state that the user is told. */
export function readStatus(raw: unknown) {
  const fields = recordOf(raw)
  const { paywall, count, lost } = recordOf(fields.analysis)
  // A missing cost or balance becomes NaN, and a comparison with NaN is false, so nobody is called
  // poor for lack of data. Cost 500 against 100 available is poor.
  const isPoor = flagOf(fields.on) && fields.state === 'none' && Number(fields.cost) > Number(fields.available)
  const isAsleep = flagOf(fields.sleep) && flagOf(fields.misere)
  // Sleep outranks want of crells, and both replace the state sent. Further down, an empty
  // `mistakes` list gives way to `lastdeal_mistakes`.
  return {
    state: isAsleep ? 'sleep' : isPoor ? 'nocrells' : (textOf(fields.state) ?? ''),
    reason: textOf(fields.reason) ?? '',
    cost: numberOf(fields.cost) ?? USUAL_COST,
    paywall: flagOf(paywall) ? { count: numberOf(count) ?? 0, lost: numberOf(lost) ?? 0 } : undefined,
    mistakes: listOf(listOf(fields.mistakes).length > 0 ? fields.mistakes : fields.lastdeal_mistakes).map(readMistake),
  }
}
export type Status = ReturnType<typeof readStatus>

/** The record `profshield`. */
export function readShield(raw: unknown) {
  const { state, on, tricks, reason } = recordOf(raw)
  // -1 keeps an absent number of tricks apart from a real 0, which the icon may show.
  return { state: textOf(state) ?? '', isOn: flagOf(on), tricks: numberOf(tricks) ?? -1, reason: textOf(reason) ?? '' }
}
export type Shield = ReturnType<typeof readShield>

/** What the record `professor` says of the deal last played. */
export function readLastDeal(raw: unknown) {
  // An empty record stays undefined, and on that `Professor` hides the icon.
  if (!raw) return undefined
  const fields = recordOf(recordOf(raw).lastdeal)
  return {
    dealno: numberOf(fields.dealno) ?? 0,
    hasNews: Boolean(fields.diff),
    won: textOf(fields.won) ?? '',
    lost: textOf(fields.lost) ?? '',
    // `Object` turns a missing list into an empty object, so the look-up gives 0 mistakes instead
    // of throwing.
    mistakesOf: (seat: number) => numberOf(Object(fields.mistakes)[seat]) ?? 0,
    solvedtricks: numberOf(fields.solvedtricks) ?? -1,
  }
}
export type LastDeal = ReturnType<typeof readLastDeal>

/** The file of the icon's picture; none stands for the Master's own. */
export function shieldPicture({ state, isOn, tricks }: Shield): string | undefined {
  // These two states are settled before the tricks are looked at: a waiting shield is not green,
  // however many tricks it carries.
  if (state === 'wait') return isOn ? 'shield_red' : undefined
  if (state === 'noshield') return undefined
  return tricks > 0 ? 'shield_green' : state === 'active' ? 'shield_mark_green' : 'shield_mark'
}

export function badgeOf(deal: NonNullable<LastDeal>, seat: number): { badge: string; badgestyle: string } {
  const mistakes = deal.mistakesOf(seat)
  // `won` and `lost` are strings of seat digits: "02" holds seats 0 and 2. A mistake makes the
  // badge bad even for a seat that won, since `isBad` is tested first; news without mistakes gives
  // a blank badge, not an empty one.
  const isBad = mistakes > 0 || deal.lost.includes(String(seat))
  return {
    badge: mistakes > 0 ? String(mistakes) : deal.hasNews ? ' ' : '',
    badgestyle: isBad ? 'bad' : deal.won.includes(String(seat)) ? 'good' : '',
  }
}

export const shieldButton = (value: string, caption: string, look = ''): Markup =>
  markup`<button type="button" class="${look}" data-shield="${value}">${caption}</button>`

/** What the shield costs is told with the status alone: until then it is not offered. */
export function messageOf({
  state,
  reason,
  cost,
}: Pick<Status, 'state' | 'reason'> & { cost?: number }): Markup | undefined {
  const turnOff = shieldButton('turnoff', '{Turnoff}', 'shield_link')
  const luck = markup`<p><i>🍀 {Shield_luck}</i></p>`
  switch (state) {
    case 'none':
      // The cost is undefined when a `Shield` is passed in, and a number for any `Status`.
      return cost === undefined
        ? undefined
        : markup`<p>${phraseWith('Shield_offer', inCrells(cost))} <b>{Shield_nomissnofee}</b></p><p>{Cancelanytime}.</p>`
    case 'bought':
      return markup`<p>{Payment_underway}</p>`
    case 'nocrells':
      return markup`<p>${phraseWith('Shield_nocrells', inCrells(cost ?? USUAL_COST))} ${turnOff}</p>`
    case 'inactive':
      return markup`<p>{Shield_waits} ${turnOff}</p>`
    case 'active':
      return markup`<p>{Shield_works} ${turnOff}</p>${luck}`
    case 'sleep':
      return markup`<p>{Shield_sleeps} ${turnOff}</p>${luck}`
    case 'used':
      return markup`<p>{Shield_used}</p>`
    case 'noshield':
      return markup`<p>${REASONS.get(reason) ?? '{shieldoff_here}'}</p>`
    // An empty state or one not listed, such as `wait`, has no message.
    default:
      return undefined
  }
}

const loss = (value: number): Markup => markup`<b class="shield_loss">${value}</b>`

/**
 * `lost` comes as a positive number and is shown negative: 30 reads as -30. With no mistakes
 * counted, the invitation to subscribe is left out as well.
 */
function paywallText({ count, lost }: NonNullable<Status['paywall']>): Markup | false {
  return (
    count > 0 &&
    markup`<p>{Shield_mistakes}: ${loss(count)}${lost > 0 && markup`, {whists}: ${loss(-lost)}`}</p>
      <p class="soft">{Shield_paywall}</p>${shieldButton('subscribe', '{Shield_subscribe}')}`
  )
}

function mistakesTable(mistakes: Status['mistakes'], alwaysPraise: boolean): Markup | false {
  const rows = mistakes.map(({ card, tricks, whists, isBlocked }) => {
    // The suit is the first character and the rank the rest: "ht" gives "10" and the sign for `h`.
    const rank = asWritten(card.slice(1).toUpperCase().replace('T', '10'))
    return markup`<tr><td>${rank}${emoSuits[card.charAt(0)]}</td><td>{tricks}: ${loss(tricks)}${whists < 0 && markup`, {whists}: ${loss(whists)}`}</td><td>${isBlocked && '🔰'}</td></tr>`
  })
  // The praise is due only if the shield could have mended each mistake listed, unless the caller
  // asks for it regardless. `every` is true of an empty list, but without rows nothing is
  // returned.
  const praises = alwaysPraise || mistakes.every(({ shieldCanFix }) => shieldCanFix)
  return (
    rows.length > 0 &&
    markup`<table><tr><th colspan="3">{Shield_mistakes}:</th></tr>${rows}</table>${praises && markup`<b>{Shieldsavesfrommistakes}</b>`}`
  )
}

/** `dealno` is the deal on the table. */
export function analysisOf(
  status: Status | undefined,
  last: LastDeal,
  dealno: number,
  alwaysPraise = false,
): Markup | undefined {
  // The optimum is shown for the deal on the table or the one before. With deal 4 as the last, it
  // appears at deal 5 and is gone at deal 6; a negative `solvedtricks` means that none is known.
  const isRecent = last && last.solvedtricks >= 0 && last.dealno >= dealno - 1
  const optimum = isRecent && markup`<p><span>{Optimalresult}</span>: <b>${last.solvedtricks}</b></p>`
  // With a paywall the totals take the place of the list.
  const mistakes = status?.paywall ? paywallText(status.paywall) : mistakesTable(status?.mistakes ?? [], alwaysPraise)
  if (!optimum && !mistakes) return undefined
  const legend = last?.dealno === dealno ? '{Analysis}' : '{Previousdeal}. {Analysis}'
  return markup`<fieldset><legend>${legend}</legend>${optimum}${mistakes}</fieldset>`
}
