import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { fixedEncodeURIComponent, getFlagEmoji } from '../../base/text'
import { session } from '../../gate/session'
import { localizePlain, needTransliterate } from '../../lang/phrases'
import { robotIconUrl } from '../../runtime/pictures/addresses'
import { core } from '../state'
import type { UserBook } from './book'
import { getNumericid, isNumber } from './id'
import { initialOf, officialForm } from './text'

declare module '../../base/bus' {
  interface BusEvents {
    /** The sign-in record changed: whoever keeps it stores it again. */
    saveauthinfo: undefined
  }
}

/** What is known of a person or club, and how it is shown. Changes go to the page and to this device's store. */
export abstract class UserRecord {
  protected givenName: string | undefined
  picture: string | undefined
  /** A face picture of the hosted accounts. */
  picture_id: string | undefined
  /** Marks a picture that is found by the person's id. */
  avt_postfix: string | undefined
  officialfoto: string | undefined
  /** Official full name. */
  fio: string | undefined
  /** Its short form: "I. Anna". */
  off: string | undefined
  official: string | undefined
  country: string | undefined
  regionEmoji: string | undefined
  emailid: string | undefined
  subtitle: string | undefined

  members: unknown
  admins: unknown
  strid: string | undefined
  trial: unknown
  freetrial: unknown
  entrance_balance: unknown
  currsymbol: string | undefined
  currencyCode: string | undefined
  capuin: string | undefined
  owner: string | undefined
  ttl: unknown
  ttl_hours: unknown
  /** A club's games ("bridge-open chess-blitz"), or a person's ratings by game. */
  games: unknown

  lastfetchtime: number | undefined
  loading: 'LOADING' | 'DONE' | 'FAILED' | undefined

  constructor(
    readonly id: string,
    protected readonly book: UserBook,
  ) {}

  abstract get gameIcon(): string

  /** Records stand in logs and stored texts by what names them. */
  toJSON(): object {
    return { id: this.id, name: this.name }
  }

  // ---- Who it is

  /** "user_17", "team_5": the key of everything on the page that shows the record. */
  get itemid(): string {
    return isNumber(this.id) ? `user_${this.id}` : this.id
  }
  get objectid(): string {
    return this.id.includes('_') ? this.id.slice(0, this.id.indexOf('_')) : 'user'
  }
  get numericid(): string | undefined {
    return getNumericid(this.id)
  }
  /** A person of the hosted accounts. */
  get isSupa(): boolean {
    return !isNumber(this.id) && !this.id.includes('_')
  }
  get isMe(): boolean {
    return this.id === session.uid
  }
  get isrobot(): boolean {
    const { givenName: name, fio } = this
    return (
      this.book.robots.has(this.id) || name === 'Robo' || name === 'R' || fio === 'r' || !!name?.startsWith('{Robot}')
    )
  }

  // ---- What it is called

  /** Whom the service calls by a phrase is called so in the reader's words. What people call themselves stays. */
  get name(): string | undefined {
    // Long texts, which are fetched when they are asked for, are nobody's name.
    return this.givenName && this.isCalledByPhrase ? localizePlain(this.givenName, { norequest: true }) : this.givenName
  }
  set name(name: string | undefined) {
    this.givenName = name
  }

  get isCalledByPhrase(): boolean {
    return this.isrobot || (!!this.givenName && this.book.phraseNames.get(this.id) === this.givenName)
  }

  get getShowName(): string {
    const { name } = this
    if (this.isMe && (!name || name.startsWith('@'))) return localizePlain('{Me}')
    // A guest's name is that of an icon: "@tiger" is called "Tiger".
    const [, initial, rest] = /^@([a-z])([a-z]*)$/i.exec(name ?? '') ?? []
    if (initial) return initial.toUpperCase() + rest
    return name ? needTransliterate(name) : ''
  }
  get showname(): string {
    return this.getShowName
  }
  get getShowNameEnc(): string {
    return fixedEncodeURIComponent(this.getShowName)
  }
  get getShowNameWithFlag(): string {
    return getFlagEmoji(this.country) + this.getShowName
  }
  get firstname(): string {
    return this.getShowName.trim().split(/\s+/)[0] ?? ''
  }
  get officialName(): string | undefined {
    return this.off && needTransliterate(this.off)
  }

  setShowName(name: string | undefined): boolean {
    if (!name || name === this.givenName) return false
    this.name = name
    this.book.changed(this, 'name')
    this.tellName()
    return true
  }

  tellName(): void {
    this.book.publish(this, { showname: this.getShowName, firstname: this.firstname })
    this.book.announce('userupdate', this)
  }

  setOfficial(fullName: string | undefined): void {
    const fio = fullName?.trim()
    if (!fio || fio === this.fio) return
    this.fio = fio
    this.book.changed(this, 'fio')
    if (fio === 'robot') return
    this.off = officialForm(fio) ?? this.off
    this.book.publish(this, { official: officialForm(fio) ?? fio })
    this.book.announce('userupdate', this)
  }

  setRegion(code: string): void {
    this.regionEmoji = getFlagEmoji(code)
  }

  // ---- What it looks like

  /** What the image functions draw: a picture id, an address, or a letter. */
  get getPicture(): string | undefined {
    const { name } = this
    if (this.picture_id) return this.book.faceAddress(this.picture_id)
    if (this.picture || this.officialfoto) return this.picture || this.officialfoto
    if (name && /^@\w+$/.test(name)) return name.slice(1).toLowerCase()
    if (this.isrobot) return env.OZVENA ? robotIconUrl() : '/svg/icons/robot.svg'
    if (this.avt_postfix) return this.id
    if (this.objectid === 'team') return this.gameIcon || 'team'
    return name ? `/svg/avatars/sign.svg#${initialOf(name.trim().split(/\s+/).at(-1) ?? '')}` : undefined
  }
  get hasPicture(): string | false {
    return this.picture || this.avt_postfix || false
  }
  /** People with pictures stand first in lists. */
  get imgorder(): '0' | '1' | '2' {
    return this.picture ? '0' : this.avt_postfix ? '1' : '2'
  }

  /** Without a picture the person is drawn by the first letter of the name. */
  setPicture(picture?: string, postfix?: string, officialfoto?: string): boolean {
    if (picture && picture === this.picture) return false
    const isLettered = isNumber(this.id) && this.name
    if (!picture && !postfix && !this.avt_postfix && !isLettered) return false
    this.picture = picture
    if (postfix || !picture) this.avt_postfix = postfix
    if (officialfoto) this.officialfoto = officialfoto
    this.book.changed(this, 'picture')
    this.book.pictureChanged(this)
    if (core.auth.uid === this.id && core.auth.info) {
      log('Updating credentials')
      // The next start of the page begins with either.
      Object.assign(core.auth.info, { picture: picture ?? '', avatarid: picture ?? '' })
      Bus.fire('saveauthinfo')
    }
    return true
  }
}
