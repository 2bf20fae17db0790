/**
 * The phone app around the page, where there is one. Browsers have none, so every caller tests it.
 * Features add the members they call by declaration merging; the phone shell installs them.
 */
export interface PhoneBridge {
  platform: string
  /** The app's own id; test builds end in ".test". */
  appId(): Promise<string>
}

let installed: PhoneBridge | null = null

export const bridge = (): PhoneBridge | null => installed

export function installBridge(phone: PhoneBridge): void {
  installed = phone
}
