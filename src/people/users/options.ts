import type { Content } from '../../lang/phrases'
import type { AttributeValue } from '../../runtime/attributes'

/** A person, or something that is listed like one: a club, a language, a row of an account. */
export interface ItemRecord {
  id?: string | number | undefined
  itemid?: string | undefined
  /** Shown as written; `title` may hold phrases. */
  name?: string | undefined
  title?: string | undefined
  /** The first words of `name` that tell its family; they stand out. */
  group?: string | undefined
  fio?: string | undefined
  picture?: string | undefined
  undername?: Content
  /** What the text index finds the item by. */
  search?: string | undefined
  /** A page that a click opens. */
  url?: string | undefined
  kind?: string | undefined
  /** In seconds. */
  time?: number | undefined
  [field: string]: unknown
}
export type Item = string | number | ItemRecord

export interface UsersviewOptions {
  parent?: Element | undefined
  /** "line": cards stand side by side. */
  style?: string | undefined
  classes?: string | undefined
  noborder?: boolean | undefined
  /** 2 shows two cards, any other number five; a button counts the rest. */
  maxvisible?: number | undefined
  /** Only people with a picture are shown. */
  avatar?: boolean | undefined
  closebutton?: boolean | undefined
  /** The view becomes `Usersview.contacts`. */
  contacts?: boolean | undefined
  show?: boolean | undefined
  multiselect?: boolean | undefined
  /** So many can be selected at most. */
  max?: number | undefined
  selectText?: string | undefined
  /** A click closes the window around with the card's id. */
  closeselect?: boolean | undefined
  filterInput?: HTMLInputElement | undefined
  /** Holds the buttons that sort and that hide zeros. */
  filtersHolder?: HTMLElement | undefined
  fixedList?: HTMLElement | undefined
  /** Takes the clicks on cards; a word such as "showchatnotempty" goes to the person's card. */
  onclick?: string | ((event: MouseEvent, card: HTMLElement, item: ItemRecord) => unknown) | undefined
  /** A title stands before the first card of each day. */
  usedaystring?: boolean | undefined
  /** The robots that may stay in fetched lists. */
  robots?: ReadonlySet<string> | undefined
  withme?: boolean | undefined
  /** Items are drawn as given, not from the records of people. */
  independent?: boolean | undefined
  /** "user": a text that matches nobody is looked up as an exact nick. */
  objecttype?: string | undefined
  /** Where typed texts are searched: an API path, or "rpc:<function>" of the hosted database. */
  filterapi?: string | undefined
  filterparam?: string | undefined
  filterargs?: object | undefined
  prepareData?: ((row: Readonly<Record<string, unknown>>) => ItemRecord) | undefined
  /** Cards are `ozu-person` elements with this caption: "full", "first". */
  person?: string | undefined
  personsize?: number | undefined
  noinfo?: boolean | undefined
  fullname?: boolean | undefined
  namefield?: string | undefined
  defimg?: string | undefined
  /** The view stays when nobody is left in it. */
  nohide?: boolean | undefined
  showChatCounter?: boolean | undefined
  /** Read by the chats: every chat is a contact. */
  showall?: boolean | undefined
}

export interface ListOptions {
  clear?: boolean | undefined
  /** What happens to cards that are not in the list: removed, hidden (the default) or left. */
  mode?: 'clear' | 'graceful' | 'append' | undefined
  popular?: string | readonly unknown[] | undefined
  exclude?: readonly (string | number)[] | undefined
  showvalue?: 'balance' | undefined
  /** The field that is shown at the card's end. */
  mainvalue?: string | undefined
  /** The id of the next page. */
  showmore?: string | undefined
  dataset?: Readonly<Record<string, AttributeValue>> | undefined
  noinfo?: boolean | undefined
}

/** A line above the list that closes the window with its action. */
export interface FixedAction {
  action: string
  caption: Content
}
