import type { Storage, StoredKeys } from '../base/storage'
import type { SignInReply } from '../core/state'
import { numberOf, recordOf, textOf } from '../gate/read'

declare module '../base/storage' {
  interface StoredKeys {
    /** The accounts that signed in on this device: {"17": {subname, picture, showname, lastlogin}}. */
    allsigned: string
  }
}

/** An account that signed in on this device, as the sign-in window offers it again. */
export interface RememberedAccount {
  uid: string
  /** What the person signed in with, masked. */
  subname: string
  picture?: string
  showname?: string
  /** When, ms. */
  lastlogin: number
}

/** The accounts of this device, the last one first. */
export function rememberedAccounts(stored: Storage<StoredKeys>): RememberedAccount[] {
  const accounts = Object.entries(recordOf(stored.json('allsigned'))).map(([uid, given]): RememberedAccount => {
    const { subname, picture, showname, lastlogin } = recordOf(given)
    return {
      uid,
      subname: textOf(subname) ?? uid,
      lastlogin: numberOf(lastlogin) ?? 0,
      ...(textOf(picture) && { picture: textOf(picture)! }),
      ...(textOf(showname) && { showname: textOf(showname)! }),
    }
  })
  return accounts.sort((a, b) => b.lastlogin - a.lastlogin)
}

export function rememberAccount(stored: Storage<StoredKeys>, reply: SignInReply, now: number): void {
  const { uid, id, info, type } = reply
  if (!uid || type === 'uuid') return
  const { picture, avatarid, showname } = info ?? {}
  const account = { subname: maskID(id ?? uid), picture: picture || avatarid, showname, lastlogin: now }
  stored.setJson('allsigned', { ...recordOf(stored.json('allsigned')), [uid]: account })
}

/** An e-mail address that its owner knows again and nobody else can use: "a...@s..e.example" for anna@site.example. */
export function maskID(id: string): string {
  const pieces = /^([\p{L}\p{N}_])([^@]*)@([\p{L}\p{N}_])(.*)([\p{L}\p{N}_]\.[^.]*)$/u.exec(id)
  if (!pieces) return id
  const [, first = '', name = '', domain = '', middle = '', end = ''] = pieces
  return `${first}${'.'.repeat(name.length)}@${domain}${'.'.repeat(middle.length)}${end}`
}
