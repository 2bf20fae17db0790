/**
 * The phone app around the page, where there is one. Browsers have none, so every caller tests it.
 * Features add the members they call by declaration merging; the phone shell installs them.
 */
export interface PhoneBridge {
  platform: string
  /** The app's own id; test builds end in ".test". */
  appId(): Promise<string>
  device: PhoneDevice
}

export interface PhoneDevice {
  uuid: string
  platform: string
  /** An emulator. */
  isVirtual?: boolean
  readonly [field: string]: unknown
}

/** What the app around the page says of itself, in the phone app and in the desktop shell. */
export interface AppInfo {
  name: string
  id: string
  version: string
  build: string
  packageName?: string
  /** The version as people read it. */
  string?: string
  /** A test build. */
  debug?: boolean
  device?: unknown
  native?: unknown
}

let installed: PhoneBridge | null = null

export const bridge = (): PhoneBridge | null => installed

export function installBridge(phone: PhoneBridge): void {
  installed = phone
}

let info: AppInfo | null = null

export const appInfo = (): AppInfo | null => info

export function setAppInfo(app: AppInfo): void {
  info = app
}
