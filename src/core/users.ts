const coming = (): never => {
  throw new Error('users: being built')
}

/** A person or a club: one record for each id, for the life of the page. */
export class User {
  name: string | undefined
  picture: string | undefined
  picture_id: string | undefined
  fio: string | undefined
  country: string | undefined
  members: unknown

  /** The record of "17", "team_5" or "[17:Anna:…]", made when missing; null for what names nobody. */
  static set(_text: unknown, _options?: { showname?: string; picture?: string; nopicture?: boolean }): User | null {
    return coming()
  }
  /** The record, when there is one. */
  static get(_id: string | User | null | undefined): User | undefined {
    return coming()
  }
  static setTeam(_id: string | number | null | undefined): User | null | undefined {
    return coming()
  }
  static getTeam(_id: string | number): User | undefined {
    return coming()
  }
  /** Resolves with the record once it is loaded; undefined when it is loaded already. */
  static whenloaded(_id: string): Promise<User | undefined> | undefined {
    return coming()
  }
  static get myself(): User | undefined {
    return coming()
  }

  constructor(readonly id: string) {}

  /** "user_17", "team_5": the key of everything on the page that shows the record. */
  get itemid(): string {
    return coming()
  }
  get getShowName(): string {
    return coming()
  }
  get getPicture(): string | undefined {
    return coming()
  }
  get officialName(): string | undefined {
    return coming()
  }
  get isMe(): boolean {
    return coming()
  }
}
