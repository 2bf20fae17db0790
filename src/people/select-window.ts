/** The windows that are a list of people. */
import { markup } from '../base/markup'
import { addModule } from '../base/registry'
import { API } from '../core/commands/api'
import { commandLine } from '../gate/protocol/command-line'
import { listOf, recordOf, textOf } from '../gate/read'
import { wsGate } from '../gate/ws-gate'
import type { Content } from '../lang/phrases'
import { attributes } from '../runtime/attributes'
import { icon } from '../runtime/icons'
import { construct, hide, show as showElement } from '../runtime/kit/elements'
import { type BigWindow, keepForm, makeBigWindow } from '../runtime/kit/windows'
import { loadModule } from '../runtime/modules/loader'
import { textIndex } from './users/text-index'
import { type FixedAction, type Item, Usersview, type UsersviewOptions } from './users-view'

export { Usersview }

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'mods/usersview': typeof import('./select-window')
  }
}

export interface SelectWindowOptions extends UsersviewOptions {
  /** A window with an id is made once, with its view. */
  id?: string | undefined
  title?: Content
  picture?: string | undefined
  wide?: boolean | undefined
  filterplaceholder?: string | undefined
  /** The buttons that sort by balance and hide zeros. */
  filters?: boolean | undefined
  fixed?: readonly FixedAction[] | undefined
  listholderstyle?: string | undefined
  /** A click on a card leaves the window open. */
  keep?: boolean | undefined
  apiFetch?: string | undefined
  /** The game item that the window closes with. */
  byorigin?: string | undefined
  selected?: Iterable<string | number> | undefined
  skip?: Iterable<string | number> | undefined
}

/**
 * Tells a window that already has its view from a new one, without keeping a discarded window
 * alive.
 */
const views = new WeakMap<BigWindow, Usersview>()

/** The window closes with a card's id, a fixed action, "doselect" (see the view's `selected`), "close" or "cancel". */
export function makeSelectWindow(options: SelectWindowOptions): [BigWindow, Usersview] {
  const { id, picture } = options
  const head = { title: options.title || '{Players}', ...(picture && { picture }) }
  const window = makeBigWindow({ id, ...head, fullsize: true, simple: true }, selectMarkup(options))
  // A window that comes back keeps its first view, so options read only in makeView, such as
  // `wide` and `keep`, have no effect on later calls. What may differ from call to call is set
  // again below.
  const view = views.get(window) ?? makeView(window, options)
  window.setWinBody(head)
  // The empty string replaces the origin that an earlier caller may have left.
  window.dataset.byorigin = options.byorigin ?? ''
  // Object.assign copies undefined too, so a caller who leaves out `max` also clears the limit of
  // the call before.
  Object.assign(view.options, { robots: options.robots, max: options.max, selectText: options.selectText })
  view.apiFetch = options.apiFetch
  view.setFixedList(options.fixed)
  view.setSelection(options.selected)
  view.setSkip(options.skip)
  view.show()
  return [window, view]
}

function selectMarkup({
  filterplaceholder = '{Search}...',
  filters,
  multiselect,
  listholderstyle,
}: SelectWindowOptions) {
  // makeView finds the parts by these classes and by the input's name, and chosenIds compares the
  // closing action with "doselect": change them together.
  return markup`<div class="flexline filterline">${icon('search')}
      <input type="search" name="filter" class="username" autocomplete="off" aria-label="{Search}" placeholder="${filterplaceholder}">${
        filters &&
        markup`<div class="flexline filters"><button type="button" class="nulls control" hidden>0</button><button type="button" class="sort control" aria-label="{Sort}">${icon('down')}</button></div>`
      }</div>
    <div class="fixedlist column hideempty" hidden></div>
    <div class="listholder"${attributes({ style: listholderstyle })}><div class="loading" role="progressbar" aria-label="{Loading}" hidden></div></div>${
      multiselect &&
      markup`<div class="flexline selectfoot"><div class="selectedavatars"></div><button type="button" class="doselect default" data-closeselect="doselect" disabled></button></div>`
    }`
}

function makeView(window: BigWindow, options: SelectWindowOptions): Usersview {
  // Gives undefined for a missing part, as with `.filters` when no filters were asked for.
  const part = <T extends HTMLElement>(selector: string) => window.querySelector<T>(selector) ?? undefined
  window.classList.add('selectwindow')
  // The comparison makes a real boolean: toggle with undefined would flip the class instead of
  // removing it.
  part('.stdcard')?.classList.toggle('selectwide', options.wide === true)
  window.onHide ??= textIndex.empty
  // The options are spread last, so a caller's own `parent` or `closeselect` replaces the one
  // given here.
  const view = new Usersview({
    parent: part('.listholder'),
    closeselect: !options.keep,
    filtersHolder: part('.filters'),
    filterInput: part<HTMLInputElement>('[name=filter]'),
    fixedList: part('.fixedlist'),
    ...options,
  })
  views.set(window, view)
  return view
}

/** The ids that a select window was closed with; nothing when it was abandoned. */
export async function chosenIds(window: BigWindow, view: Usersview): Promise<string[] | undefined> {
  // The selection is passed as a function, so it can be read when it is needed and not only as it
  // stands now.
  const release = keepForm(window, () => [...view.selected])
  const action = await window.promiseShow()
  release()
  // Without an id the window served this one call. The view outlives the element, so its selection
  // can still be read below.
  if (!window.id) window.remove()
  if (action === 'close' || action === 'cancel') return undefined
  // Any other action is a single card's id or a fixed action: "17" gives ["17"].
  return action === 'doselect' ? [...view.selected] : [action]
}

export interface SelectUserOptions extends SelectWindowOptions {
  /** The same as `multiselect`. */
  multiple?: boolean | undefined
  /** The API path that gives the list; it gets every option whose name ends in "_id". */
  api?: string | undefined
  /**
   * Takes the place of `api` when both are given.
   */
  api_request?: string | undefined
  /** Further fields of that request. */
  apiOptions?: object | undefined
  [id: `${string}_id`]: string | number | undefined
  exclude?: readonly (string | number)[] | undefined
  onemptylist?: Content
}

/** Picks one or several members of a club; gives their ids. */
export function selectUser(options: SelectUserOptions): Promise<string[] | undefined> {
  // `multiple` counts only when `multiselect` is not given; an explicit false stays false.
  const [window, view] = makeSelectWindow({ ...options, multiselect: options.multiselect ?? options.multiple })
  // A window with an id may still hold the last list. The empty message is blanked so that it does
  // not claim there is nobody while the list is loading.
  view.clear()
  view.onEmpty('')
  view.showLoading(true)
  // Not awaited, so that chosenIds below opens the window at once and the members fill it as they
  // come.
  void listMembers(view, options).then(isListed => {
    view.showLoading(false)
    // An empty list that did come gets the caller's message; a failed request asks to try again.
    view.onEmpty(isListed ? options.onemptylist : '{Noanswertryagain}')
    view.filterElements()
  })
  return chosenIds(window, view)
}

/** Whether the list came. */
async function listMembers(view: Usersview, options: SelectUserOptions): Promise<boolean> {
  const { api, api_request = api, exclude, team_id } = options
  // From { team_id: 5, title: 'x' } only team_id is kept. The ids are spread after `apiOptions`
  // below and win over fields of the same name.
  const ids = Object.fromEntries(Object.entries(options).filter(([name]) => name.endsWith('_id')))
  const reply = api_request ? await API(api_request, { ...options.apiOptions, ...ids }, 'internal') : undefined
  // The gate is asked only when the API gave no result, or was not called, and there is a team.
  const { users, popular, ok } = recordOf(
    reply?.result || (team_id && (await wsGate.sendCommand(commandLine('getteammembers', { team: team_id })))),
  )
  view.setUsers(listOf(users) as Item[], { exclude, popular: textOf(popular) ?? listOf(popular) })
  // Success may be told by the API reply itself or by the record that holds the users, as when the
  // gate answered.
  return Boolean(reply?.ok || ok)
}

/**
 * Made at the first call of `show` and reused afterwards, so its list survives closing.
 */
let chats: [BigWindow, Usersview] | undefined

/** The window of the user's chats. */
export async function show(): Promise<void> {
  const options = { id: 'chatcontacts', title: '{Chats}', contacts: true, showall: true, keep: true }
  chats ??= makeSelectWindow({ ...options, onclick: 'showchatnotempty' })
  const [window, view] = chats
  view.onEmpty('{Nochatsyet}')
  // Shown before the chat module is loaded, so a slow load does not hold up the window.
  void window.show()
  const module = await loadModule('mods/chat')
  // Contacts are asked for only while the list is empty; opening the window again with chats in it
  // asks for nothing.
  if (view.count === 0) module?.Chat.checkContacts()
}

type Shown = { mainHolder?: HTMLElement; holder: HTMLElement }

/** A column that holds one list of people and one chat. */
export class Chatusers {
  readonly holder: HTMLElement
  /**
   * The element now on show in each of the two places.
   */
  private readonly shown: { users?: HTMLElement; chat?: HTMLElement } = {}

  constructor(parent?: Element) {
    this.holder = construct('.chatusers.column', parent)
  }

  setUsers(view: Shown): void {
    this.put('users', view)
  }

  setChat(chat: Shown): void {
    this.put('chat', chat)
  }

  /**
   * What goes into the column is `mainHolder`, or `holder` where there is none. Putting the same
   * element again neither hides nor moves it.
   */
  private put(place: 'users' | 'chat', { holder, mainHolder: element = holder }: Shown): void {
    const before = this.shown[place]
    if (before && before !== element) void hide(before)
    this.shown[place] = element
    // Appending a child that is already here would move it to the end of the column.
    if (element.parentElement !== this.holder) this.holder.append(element)
    void showElement(element)
  }
}

addModule('usersview', Usersview)
