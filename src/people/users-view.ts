import { User } from '../core/users/user'
import { hasModule } from '../runtime/modules/loader'
import { OzuPerson } from './person'

export interface UsersviewOptions {
  parent: Element
  /** "line": people stand side by side. */
  style?: string | undefined
  /** What a click on a person shows: a text such as "showchatnotempty" goes to the person's card. */
  onclick?: string | undefined
  /** How people are called: "full", "first" … */
  person?: string | undefined
  personsize?: number | undefined
}

/** A list of people. So far it follows a map of ids; searching and choosing belong to the windows that come later. */
export class Usersview {
  readonly mainHolder = document.createElement('div')
  readonly holder = document.createElement('div')
  private readonly people = new Map<string, OzuPerson>()

  constructor(private readonly options: UsersviewOptions) {
    this.mainHolder.className = 'sheet usersview rem noborder'
    this.holder.className = 'userlist'
    this.holder.classList.toggle('line', options.style === 'line')
    if (options.onclick?.includes('chat')) this.mainHolder.dataset.userclickparams = options.onclick
    this.holder.onkeydown = ({ key, target }) => {
      if (key === 'Enter' && target instanceof OzuPerson) target.click()
    }
    this.mainHolder.append(this.holder)
    options.parent.append(this.mainHolder)
  }

  get count(): number {
    return this.people.size
  }

  entries(): IterableIterator<[id: string, entry: OzuPerson]> {
    return this.people.entries()
  }

  /** Lists exactly the people of the map; those who stay keep their entries. */
  mset(map: ReadonlyMap<string, unknown>): void {
    for (const [id, entry] of this.people) {
      if (map.has(id)) continue
      entry.remove()
      this.people.delete(id)
    }
    for (const id of map.keys()) if (!this.people.has(id)) this.add(id)
  }

  clear(): void {
    this.mset(new Map())
  }

  private add(id: string): void {
    const user = User.set(id)
    if (!user) return
    const { style, person = 'full', personsize = 48 } = this.options
    const entry = document.createElement('ozu-person')
    entry.className = 'viewelement visible'
    // Without a card or a chat to open, an entry only tells.
    if (hasModule('mods/userinfo') || hasModule('custom/chat')) {
      entry.classList.add('control')
      entry.tabIndex = 0
    }
    Object.assign(entry.dataset, {
      id: user.id,
      vid: id,
      origin: user.itemid,
      caption: person,
      size: String(personsize),
      layout: style === 'line' ? 'column' : 'row',
    })
    this.people.set(id, entry)
    this.holder.append(entry)
  }
}
