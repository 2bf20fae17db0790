import { Markup, markup } from '../base/markup'
import { place } from '../base/place'
import { phraseOf } from '../base/text'
import type { Content } from '../lang/phrases'
import { dataset } from '../runtime/attributes'
import { type BadgePerson, fillPlayerHTML } from '../runtime/badges/player'
import { icon } from '../runtime/icons'
import { type BigWindow, type BigWindowOptions, keepForm, makeBigWindow } from '../runtime/kit/windows'
import { cssInject } from '../runtime/styles'
import { choiceMarkup } from './view'

export const isAbandoned = (action: string): boolean => action === 'close' || action === 'cancel'

/** Whoever has gone elsewhere before the window came is not asked. */
export async function ask(window: BigWindow): Promise<string> {
  const from = place()
  await cssInject('edit')
  if (from.ended) return 'cancel'
  const release = keepForm(window, () =>
    [...window.querySelectorAll('input')].map(({ checked, value }) => [checked, value]),
  )
  const answer = await window.promiseShow()
  release()
  return answer
}

export interface Menu extends BigWindowOptions {
  /** "clear" shows its phrase, [value, text] the text; a value that ends in "!" is a dangerous one. */
  items: readonly (string | readonly [value: string, text: Content])[]
}

/** Gives the chosen value, else "close" or "cancel". `visible` lists the values that are offered this time. */
export function askMenu(menu: Menu, params: { visible?: string | undefined } = {}): Promise<string> {
  const buttons = menu.items.map(item => {
    const [value, text] = typeof item === 'string' ? [item, phraseOf(item.replace(/!$/, ''))] : item
    return markup`<button type="button" class="control${value.endsWith('!') && ' danger'}" data-closeselect="${value}">${text}</button>`
  })
  const window = makeBigWindow({ compact: true, ...menu }, markup`<div class="menulist">${buttons}</div>`)
  const visible = params.visible?.split(' ')
  for (const button of window.querySelectorAll<HTMLElement>('.menulist > button')) {
    button.hidden = visible?.includes(button.dataset.closeselect ?? '') === false
  }
  return ask(window)
}

interface Tab {
  id?: string
  title?: string
  html: Content
}

export interface TabsParams {
  id?: string
  title?: string
  /** An arrow leads back to the first sheet. */
  back?: boolean
  tabs: readonly (Markup | Tab)[]
  mainclassname?: string
}

/** A window of sheets that `data-gosheet` turns; it is not shown yet. */
export function makeTabsWindow(params: TabsParams): BigWindow & { tabParams: TabsParams } {
  void cssInject('edit')
  const { id, title, back, mainclassname } = params
  const sheets = params.tabs.map((given, index) => {
    const tab: Tab = given instanceof Markup ? { html: given } : given
    const data = dataset({ sheet: tab.id ?? index, title: tab.title ?? title })
    return markup`<div class="sheet display_none${index === 0 && ' visible'}"${data}><div class="sheetbody">${tab.html}</div></div>`
  })
  const arrow =
    back &&
    markup`<button type="button" class="back control display_none" data-gosheet="0" aria-label="{Back}">${icon('back')}</button>`
  const window = makeBigWindow(
    { repeatid: id },
    markup`<div class="formcard tabwindow ${mainclassname}"><div class="sheethead">${arrow}<h2 class="title">${title}</h2><-close-></div>
      <div class="slidesheets">${sheets}</div><div class="tabicons hideempty"></div></div>`,
  )
  window.classList.add('formwindow')
  return Object.assign(window, { tabParams: params })
}

export interface TreeItem {
  id?: string | number | undefined
  name?: Content
  picture?: string | undefined
  undername?: Content
  /** The next level. */
  items?: readonly this[] | undefined
  selectors?: readonly this[] | undefined
}

/** Picks a leaf of a tree, level by level; closing a level goes back to the one above. */
export async function selectItem<T extends TreeItem>(top: {
  title?: Content
  picture?: string | undefined
  items: readonly T[]
}): Promise<T | undefined> {
  const levels = [top]
  for (let level = levels.at(-1); level; level = levels.at(-1)) {
    const { title, picture, items } = level
    const actionOf = (item: T, index: number) => String(item.id ?? index)
    const cards = items.map((item, index) => choiceMarkup({ ...item, action: actionOf(item, index) }, 64))
    const options = { repeatid: 'selectitem_window', title: title || '{Select}', ...(picture && { picture }) }
    const action = await ask(makeBigWindow(options, markup`<div class="choices">${cards}</div>`))
    const chosen = items.find((item, index) => actionOf(item, index) === action)
    const below = chosen?.selectors ?? chosen?.items
    if (!chosen) levels.pop()
    else if (below) levels.push({ title: chosen.name, picture: chosen.picture, items: below })
    else return chosen
  }
  return undefined
}

/** Lists people; with `doselect` it gives the id of the one that was pressed, else the closing action. */
export async function selectFrom(list: {
  items: readonly BadgePerson[]
  doselect?: unknown
  url?: string | undefined
}): Promise<string | undefined> {
  const { items, doselect, url } = list
  const cards = items.map(item =>
    fillPlayerHTML(item, { control: true, nozoom: true, dataset: { closeselect: doselect ? item.id : undefined } }),
  )
  const browser =
    url && markup`<div class="buttons"><button type="button" data-openlocalbrowser="${url}">{Browser}</button></div>`
  const window = makeBigWindow(
    { repeatid: 'selectfrom', head: 'standard' },
    markup`<div class="choices">${cards}</div>${browser}`,
  )
  const action = ask(window)
  return doselect ? action : undefined
}
