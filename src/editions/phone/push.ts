import type { Clock } from '../../base/clock'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import type { Storage, StoredKeys } from '../../base/storage'
import { DAY_MS } from '../../base/time'
import { recordOf } from '../../gate/read'
import type { PushNotice, PushPlugin } from './plugins'

declare module '../../base/storage' {
  interface StoredKeys {
    /** When the user last said "not now" to notifications, ms. */
    pushSoftDeclined: string
    /** When the user was last pointed to the system's settings, ms. */
    pushSettingsHint: string
    /** The device's token, while the service may still send it what is for somebody who has signed out. */
    pushLeft: string
  }
}

export type PushState = 'noplugin' | 'prompt' | 'denied' | 'registered' | 'error' | 'timeout'

export interface PushWorld {
  clock: Clock
  plugin: PushPlugin | undefined
  stored: Storage<StoredKeys>
  /** The user's id; none for guests. */
  person(): string | undefined
  language(): string
  /** Calls the game service, which adds what it knows of the app and the device. */
  call(method: 'register' | 'report' | 'unregister', fields: object): Promise<unknown>
  stateChanged(state: PushState): void
  isChatInFront(id: string): Promise<boolean>
  tapped(data: object, chat: string | undefined): void
  showNotice(text: string): void
  ask(question: string): Promise<boolean>
  /** Leads to the app's page in the system's settings, where the system has one. */
  openSettings: (() => void) | undefined
  adviseSettings(): void
}

const TOKEN_PATIENCE = 20_000
const LONGEST_ERROR = 200

const chatOf = ({ data }: PushNotice) => /^chat_(.+)/.exec(data?.collapse ?? '')?.[1]
const logFailure = (failure: unknown) => log(`push: ${messageOf(failure)}`)

/** Push notifications: the permission, the device's registration with the service, and what arrives. */
export class Push {
  state: PushState | undefined
  private error = ''
  private token: string | undefined
  /** What the service was last told, so that it is not told twice. */
  private registered: string | undefined
  /** The service may have this device on the user's list, whatever became of its answer. */
  private mayBeListed = false
  private reported: string | undefined
  /** Ids of delivered notifications by their collapse key, until that chat is opened. */
  private readonly waiting = new Map<string, Set<string>>()
  private isAsking = false

  constructor(private readonly world: PushWorld) {}

  async start(): Promise<void> {
    const { plugin } = this.world
    if (!plugin) return this.setState('noplugin')
    this.unregister()
    plugin.addListener('registration', ({ value }) => {
      log('push: a token has come')
      this.token = value
      void this.register()
      this.setState('registered')
    })
    plugin.addListener('registrationError', failure =>
      this.setState('error', failure.error || failure.message || JSON.stringify(failure)),
    )
    plugin.addListener('pushNotificationReceived', notice => void this.received(notice).catch(logFailure))
    plugin.addListener('pushNotificationActionPerformed', ({ notification }) => {
      log('push: a notification was tapped')
      this.world.tapped(notification.data ?? {}, chatOf(notification))
      void this.report(true)
    })
    plugin.removeAllDeliveredNotifications().catch(logFailure)
    await this.follow((await plugin.checkPermissions()).receive)
  }

  /** The user may have been in the system's settings. */
  async pageShown(): Promise<void> {
    if (this.state !== 'denied') return
    if ((await this.world.plugin?.checkPermissions())?.receive === 'granted') await this.follow('granted')
  }

  async loggedIn(): Promise<void> {
    void this.register()
    await this.report()
  }

  loggedOut(): void {
    if (!this.token || !this.mayBeListed) return
    this.mayBeListed = false
    this.registered = undefined
    this.world.stored.set('pushLeft', this.token)
    this.unregister()
  }

  /** Until it is answered: without a line the next page tries again. */
  private unregister(): void {
    const { stored, call } = this.world
    const token = stored.get('pushLeft')
    if (token) call('unregister', { token }).then(() => stored.remove('pushLeft'), logFailure)
  }

  async originOpened(key: string): Promise<void> {
    const ids = this.waiting.get(key)
    this.waiting.delete(key)
    if (ids) await this.removeDelivered(({ id }) => ids.has(id)).catch(logFailure)
  }

  /** Asks at a moment when notifications would help, and does not nag. */
  async askPushPermission(reason: string): Promise<void> {
    const { plugin, person } = this.world
    if (!plugin || !person() || this.isAsking) return
    this.isAsking = true
    try {
      const { receive } = await plugin.checkPermissions()
      if (receive === 'granted' && !this.token) await this.follow(receive)
      else if (receive === 'denied') await this.hintAtSettings(plugin, reason)
      else if (receive === 'prompt') await this.askSoftly(plugin, reason)
    } catch (failure) {
      logFailure(failure)
    }
    this.isAsking = false
  }

  /** The system asks only once, so it asks those who have said yes to us. */
  private async askSoftly(plugin: PushPlugin, reason: string): Promise<void> {
    const { clock, stored, ask } = this.world
    if (this.daysSince('pushSoftDeclined') < 7) return
    const agrees = await ask('{askpushpermission}')
    log(`push: asked for ${reason}: ${agrees}`)
    if (agrees) await this.follow((await plugin.requestPermissions()).receive)
    else stored.set('pushSoftDeclined', String(clock.now()))
  }

  private async hintAtSettings(plugin: PushPlugin, reason: string): Promise<void> {
    const { clock, stored, ask, openSettings, adviseSettings } = this.world
    if (this.daysSince('pushSettingsHint') < 14) return
    stored.set('pushSettingsHint', String(clock.now()))
    const agrees = await ask('{Pushdisabledhint}')
    log(`push: hinted for ${reason}: ${agrees}`)
    if (!agrees) return
    if (openSettings) openSettings()
    else if ((await plugin.requestPermissions()).receive === 'granted') await this.follow('granted')
    else adviseSettings()
  }

  private daysSince(key: 'pushSoftDeclined' | 'pushSettingsHint'): number {
    return (this.world.clock.now() - (Number(this.world.stored.get(key)) || 0)) / DAY_MS
  }

  private async follow(permission: string): Promise<void> {
    log(`push: permission ${permission}`)
    if (permission !== 'granted') return this.setState(permission === 'denied' ? 'denied' : 'prompt')
    this.world.clock.after(TOKEN_PATIENCE, () => {
      if (!this.token && this.state !== 'error') this.setState('timeout')
    })
    await this.world.plugin?.register().catch(failure => this.setState('error', messageOf(failure)))
  }

  private setState(state: PushState, error = ''): void {
    log(`push: state ${state}`)
    this.state = state
    this.error = error.slice(0, LONGEST_ERROR)
    this.world.stateChanged(state)
    void this.report()
  }

  private async register(): Promise<void> {
    const { token } = this
    const [person, lang] = [this.world.person(), this.world.language()]
    const key = `${token}|${person}|${lang}`
    if (!token || !person || key === this.registered) return
    this.registered = key
    this.mayBeListed = true
    const reply = await this.world.call('register', { token, lang }).catch(logFailure)
    if (key !== this.registered) return
    // The device is this person's now.
    if (recordOf(reply).ok) this.world.stored.remove('pushLeft')
    else this.registered = undefined
  }

  private async report(opened = false): Promise<void> {
    const { state, error, world } = this
    const person = world.person()
    const key = `${state}|${person}`
    if (!state || !person || (!opened && key === this.reported)) return
    await world.call('report', { state, error, opened, lang: world.language() }).then(() => {
      this.reported = key
    }, logFailure)
  }

  private async received(notice: PushNotice): Promise<void> {
    const { id, title, body, data: { cancel, collapse = '' } = {} } = notice
    log(`push: received ${id} ${collapse}`)
    if (cancel) return this.removeDelivered(({ tag, data }) => tag === cancel || data?.collapse === cancel)
    const chat = chatOf(notice)
    if (chat && (await this.world.isChatInFront(chat))) return
    if (chat) this.waiting.set(collapse, (this.waiting.get(collapse) ?? new Set<string>()).add(id))
    if (title || body) this.world.showNotice([title, body].filter(Boolean).join('; '))
  }

  private async removeDelivered(isStale: (notice: PushNotice) => boolean): Promise<void> {
    const { plugin } = this.world
    const delivered = (await plugin?.getDeliveredNotifications())?.notifications ?? []
    const notifications = delivered.filter(isStale)
    log(`push: removing ${notifications.length} of ${delivered.length}`)
    if (notifications.length > 0) await plugin?.removeDeliveredNotifications({ notifications })
  }
}
