/*
 * Builds the card of one listed item and keeps beside it what the view needs for ordering,
 * filtering and choosing. makeEntry settles whether the item is a user, lets valueBlock prepare
 * the figure, draws the card in one of two forms and marks it with data attributes that the view's
 * click handling reads back. Later changes go through showBalanceOn, which also stores the number
 * to sort by, and searchText supplies the text that the filter is compared with.
 */
import { type Markup, markup } from '../../base/markup'
import { withApostrophes } from '../../base/text'
import { User } from '../../core/users/user'
import { numberOf, recordOf, textOf } from '../../gate/read'
import { needTransliterate, setContent } from '../../lang/phrases'
import { formatNumber } from '../../lang/region'
import { showBalance } from '../../runtime/badges/amounts'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { construct, html } from '../../runtime/kit/elements'
import { markCard, personElement } from './list'
import type { ItemRecord, ListOptions, UsersviewOptions } from './options'

/** What the view knows of a card beside its element. */
export interface Entry {
  id: string
  card: HTMLElement
  /**
   * The item that first made the card. Listing the same id again updates the user, balance or line
   * below, but does not replace this object.
   */
  item: ItemRecord
  user: User | undefined
  /** Its place in the last list that held it. */
  order: number | undefined
  /** Its place among the hits of the text index. */
  rank?: number | undefined
  /** The last list or filter wants it seen. */
  wanted: boolean
  /** What is searched, once the name is known. */
  text?: string
}

/**
 * Zero counts as a balance. Undefined means that none was given, and a known card then keeps the
 * figure it shows.
 */
export const balanceOf = (item: ItemRecord): number | undefined =>
  numberOf(item.balance) ?? numberOf(recordOf(item.account).balance)

/**
 * The entry is returned unplaced: the caller puts the card into the holder and its maps, and gives
 * it an order.
 */
export function makeEntry(id: string, item: ItemRecord, view: UsersviewOptions, list: ListOptions): Entry {
  const isPlain = view.independent && !view.person
  const user = (!isPlain && User.set({ ...item, id })) || undefined
  if (user && item.fio) user.setOfficial(item.fio)
  // With multiselect a click only toggles the card, so it must not close the window as a single
  // choice does.
  const closes = view.closeselect && !view.multiselect
  const noinfo = Boolean(list.noinfo || view.noinfo || view.multiselect || closes || typeof view.onclick === 'function')
  const value = valueBlock(item, list)
  const card =
    view.person && user
      ? personCard(user, item, view, value)
      : html(
          fillPlayerHTML(user ?? item, {
            noinfo,
            nozoom: true,
            size: view.personsize ?? 40,
            fullname: view.fullname,
            namefield: view.namefield,
            defimg: view.defimg,
            undername: item.undername,
            selectbox: view.multiselect,
            text: value,
          }),
        )!
  if (isPlain && item.group) markGroup(card, item.group)
  // The vid must equal the key of the entry, because a click finds its entry through this
  // attribute.
  markCard(card, id, user?.itemid ?? item.itemid ?? id)
  const marks = { noinfo: noinfo && 1, closeselect: closes && id, openlocalbrowser: pageOf(item), kind: item.kind }
  // Falsy marks are skipped, since String(false) would leave the non-empty text "false", which
  // reads as set. Marks from list.dataset override those of the same name.
  for (const [name, mark] of Object.entries({ ...marks, ...list.dataset })) if (mark) card.dataset[name] = String(mark)
  Object.assign(card, { role: view.multiselect ? 'checkbox' : 'button', tabIndex: 0 })
  if (list.showvalue === 'balance') showBalanceOn(card, balanceOf(item) ?? 0)
  return { id, card, item, user, order: undefined, wanted: true }
}

function markGroup(card: HTMLElement, group: string): void {
  const line = card.querySelector('.username')
  // A name that does not begin with the group is left whole. Otherwise group "AB" turns "AB Anna"
  // into a marked "AB" followed by " Anna".
  if (!line?.textContent.startsWith(group)) return
  const mark = construct('span.namegroup')
  mark.textContent = group
  line.replaceChildren(mark, line.textContent.slice(group.length))
}

/** A path of the client's own host, or a web address. */
const pageOf = ({ url }: ItemRecord) => typeof url === 'string' && /^(?:\/(?![/\\])|https?:\/\/)/i.test(url) && url

function personCard(user: User, item: ItemRecord, view: UsersviewOptions, value: Markup | ''): HTMLElement {
  const person = personElement(user.id, view)
  // A data attribute holds only plain text, so the line is rendered first and its textContent
  // taken.
  if (item.undername) person.dataset.sub = html(markup`<i>${item.undername}</i>`)?.textContent
  if (!view.multiselect && !value) return person
  const card = html(markup`<div class="imagehead">${value}</div>`)!
  card.prepend(...(view.multiselect ? [construct('span.checkbox ◯')] : []), person)
  return card
}

/**
 * A mainvalue names the item's field to show. With showvalue alone the span stays empty until
 * showBalanceOn fills it.
 */
function valueBlock(item: ItemRecord, { mainvalue, showvalue }: ListOptions): Markup | '' {
  if (!mainvalue) return showvalue ? markup`<span class="balance"></span>` : ''
  const value = textOf(item[mainvalue])
  // A negative number is a decrement under any field, but only "amount" marks gains. Zero, text
  // and a missing value get no tone, as Number gives 0 or NaN.
  const tone = Number(value) < 0 ? ' decrement' : mainvalue === 'amount' && Number(value) > 0 ? ' increment' : ''
  const shown = value && !Number.isNaN(Number(value)) ? formatNumber(Number(value)) : value
  return markup`<span class="balance${tone}">${shown}</span>`
}

export function showBalanceOn(card: HTMLElement, balance: number): void {
  // Kept in whole hundredths, so 12.34 becomes "1234". It is set even on a card that has no place
  // to show a balance.
  card.dataset.sortvalue = String(Math.round(balance * 100))
  const shown = card.querySelector('.balance')
  shown?.classList.toggle('decrement', balance < 0)
  if (shown) setContent(shown, showBalance(balance, undefined, 'no'))
}

/** The names and the line under them as written and as shown, in lower case. */
export function searchText(entry: Entry): string {
  if (entry.text) return entry.text
  const { card, item, user } = entry
  // Reading thousands of cards would take longer than a keystroke may.
  const name = user ? [user.name, user.getShowName, user.fio] : [item.name ?? card.textContent, item.fio]
  const below = item.undername && card.querySelector('.undername, .sub')?.textContent
  // Absent parts join as empty text. The line breaks keep a match from running across two names,
  // because the filter text has its whitespace reduced to single spaces.
  const written = [...name, below, item.search].join('\n')
  // The filter text passes through the same lower-casing and withApostrophes, so either apostrophe
  // matches on both sides.
  const text = withApostrophes(`${written}\n${needTransliterate(written)}`.toLowerCase())
  const isWhole = (!user || (user.name && user.loading !== 'LOADING')) && (below || !item.undername)
  // Until the name has loaded and the line below can be read, the text is rebuilt on each call;
  // storing it earlier would hide the person from later searches.
  if (isWhole) entry.text = text
  return text
}
