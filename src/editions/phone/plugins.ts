import { Capacitor, CapacitorHttp, registerPlugin } from '@capacitor/core'
import type { AppInfo, PhoneDevice } from '../../base/phone-app'

/** A plugin that tells of these events, each with its value. */
interface Telling<Events> {
  addListener<K extends keyof Events>(event: K, listener: (value: Events[K]) => void): unknown
}

export interface Bundle {
  id: string
  /** The web build's number; "builtin" or the app's own version for the one that came with the app. */
  version: string
  /** "pending": runs at the next start. */
  status: 'downloading' | 'success' | 'pending' | 'error'
  /** SHA-256 of the downloaded file, as the updater has computed it. */
  checksum?: string
}

export interface Updater extends Telling<{ download: { percent: number } }> {
  notifyAppReady(): Promise<unknown>
  current(): Promise<{ bundle: Bundle }>
  list(): Promise<{ bundles: Bundle[] }>
  download(wanted: { url: string; version: string; checksum: string }): Promise<Bundle>
  delete(bundle: { id: string }): Promise<unknown>
  next(bundle: { id: string }): Promise<unknown>
  set(bundle: { id: string }): Promise<unknown>
}

export interface PushNotice {
  id: string
  title?: string
  body?: string
  tag?: string
  data?: { collapse?: string; cancel?: string }
}

export interface PushEvents {
  registration: { value: string }
  registrationError: { error?: string; message?: string }
  pushNotificationReceived: PushNotice
  pushNotificationActionPerformed: { notification: PushNotice }
}

export interface PushPlugin extends Telling<PushEvents> {
  checkPermissions(): Promise<{ receive: string }>
  requestPermissions(): Promise<{ receive: string }>
  register(): Promise<unknown>
  getDeliveredNotifications(): Promise<{ notifications: PushNotice[] }>
  removeDeliveredNotifications(which: { notifications: PushNotice[] }): Promise<unknown>
  removeAllDeliveredNotifications(): Promise<unknown>
}

export interface SocialResult {
  idToken?: string
  responseType?: string
  profile?: { givenName?: string; familyName?: string }
}

/** The app's plugins by their names, as far as the client calls them. */
interface Plugins {
  AdMob: Telling<{ bannerAdImpression: unknown }> &
    Record<'initialize' | 'showBanner' | 'hideBanner', () => Promise<void>>
  App: Telling<{ appUrlOpen: { url: string }; appStateChange: { isActive: boolean }; backButton: unknown }> & {
    getInfo(): Promise<AppInfo>
    exitApp(): Promise<void>
  }
  Browser: { open(page: { url: string }): Promise<void> }
  CapacitorShake: Telling<{ shake: unknown }>
  CapacitorUpdater: Updater
  Device: { getInfo(): Promise<Omit<PhoneDevice, 'uuid'>>; getId(): Promise<{ identifier: string }> }
  Dialog: { alert(what: { title: string; message: string }): Promise<void> }
  Filesystem: {
    /** `data` is Base64. */
    readFile(file: { path: string }): Promise<{ data: string }>
    deleteFile(file: { path: string }): Promise<void>
  }
  Haptics: { impact(how: { style: string }): Promise<void>; notification(how: { type: string }): Promise<void> }
  Keyboard: Telling<{
    keyboardWillShow: unknown
    keyboardDidShow: { keyboardHeight: number }
    keyboardDidHide: unknown
  }>
  PushNotifications: PushPlugin
  Screenshot: { take(): Promise<{ path: string }> }
  SendIntent: { checkSendIntentReceived(): Promise<object | undefined> }
  Share: { share(what: { text: string; url: string; dialogTitle: string }): Promise<unknown> }
  SocialLogin: {
    initialize(settings: object): Promise<void>
    login(wish: { provider: string; options: object }): Promise<{ result: SocialResult }>
  }
  SplashScreen: { show(): Promise<void>; hide(): Promise<void> }
  Toast: { show(what: { text: string; duration: 'short' | 'long'; position: 'bottom' }): Promise<void> }
}

const registered: Partial<Plugins> = {}

/** The plugin, where this app carries it. Never resolve a promise with one: it answers to any name, also to "then". */
export function plugin<K extends keyof Plugins>(name: K): Plugins[K] | undefined {
  if (Capacitor.isPluginAvailable(name)) registered[name] ??= registerPlugin<Plugins[K]>(name)
  return registered[name]
}

/** The names of all plugins that the app carries. */
export const pluginNames = (): string[] =>
  (Capacitor as { PluginHeaders?: { name: string }[] }).PluginHeaders?.map(({ name }) => name) ?? []

export const platform = (): string => Capacitor.getPlatform()

export const nativeHttp = () => (Capacitor.isPluginAvailable('CapacitorHttp') ? CapacitorHttp : undefined)
