import { log, logWarn } from '../base/log'
import { type Storage, stored } from '../base/storage'
import { recordOf } from '../gate/read'
import { toast } from './kit/toast'

declare module '../base/storage' {
  interface StoredKeys {
    /** The device settings as JSON. */
    attributes: string
  }
}

export type SideMode = 'letters' | 'arrows'
export type SettingValue = string | number | boolean

/** What the user chose on this device. A feature adds its own settings by declaration merging. */
export interface DeviceSettings {
  /** Table background. */
  bg: string
  sounds: boolean
  /** Moves may be made before one's turn. */
  premove: boolean
  sidemode?: SideMode
  bugreporticonvisible?: boolean
  [deck: `${string}_deck`]: string
  /** Time of the last store. */
  lastModified?: string
}
export type SettingName = keyof DeviceSettings & string

/** An element that wants to hear of a setting's changes, beyond its data attribute. */
export interface TrackingElement extends HTMLElement {
  ontrack?(name: string, value: SettingValue, element: HTMLElement): void
}

/**
 * The settings of this device, in one record that survives reloads. Elements name the settings they follow in
 * `data-track="bg sidemode"` and get each value as a data attribute of the setting's name.
 */
export class SettingsStore {
  readonly attrs: DeviceSettings = { bg: 'felt', sounds: true, premove: true }
  /** The stored record as it was at start, for bug reports. */
  startAttributes: Readonly<Record<string, unknown>> | undefined
  /** Why the stored record could not be read. */
  readFailure: string | undefined

  constructor(private readonly store: Storage<{ attributes: string }>) {}

  /** Reads what was stored; called once, before any feature asks. */
  load(): void {
    const text = this.store.get('attributes')
    if (text === undefined) {
      if (!this.store.available) this.failed('the store is not available')
      return
    }
    try {
      const record: unknown = JSON.parse(text)
      if (record === null || typeof record !== 'object' || Array.isArray(record)) throw new Error('not a record')
      this.startAttributes = { ...record }
      Object.assign(this.attrs, record)
    } catch (failure) {
      this.failed(String(failure))
    }
  }

  getAttr = <K extends SettingName>(name: K): DeviceSettings[K] | undefined => this.attrs[name]

  /**
   * Changes a setting and tells whether it changed. `mode` true: only when it has no true value yet;
   * "onstart": for this page only, not stored.
   */
  setAttr = <K extends SettingName>(
    name: K,
    value: NonNullable<DeviceSettings[K]>,
    mode?: true | 'onstart',
  ): boolean => {
    const current = this.attrs[name]
    if ((mode === true && current) || current === value) return false
    for (const element of trackers(name)) applySetting(element, name, value)
    this.attrs[name] = value
    if (mode !== 'onstart') this.save(name)
    return true
  }

  /** Lets the element follow a setting, or pins a value of its own on it. */
  track = (element: TrackingElement, name: SettingName, fixed?: string): void => {
    const names = new Set((element.dataset.track ?? '').split(/\s+/).filter(Boolean))
    if (fixed !== undefined) {
      names.delete(name)
      element.setAttribute(`data-${name}`, fixed)
    } else {
      names.add(name)
      const value = this.attrs[name]
      if (value) applySetting(element, name, value)
    }
    element.dataset.track = [...names].join(' ')
  }

  /** Gives every element on the page the values it follows. */
  applyAll(): void {
    for (const [name, value] of Object.entries(this.attrs)) {
      if (name === 'lastModified') continue
      for (const element of trackers(name)) applySetting(element, name, value)
    }
  }

  /** Another tab has changed settings. Whoever turns the sounds off means the device, not one table of several. */
  hearTabs(): void {
    const { sounds } = recordOf(this.store.json('attributes'))
    if (typeof sounds === 'boolean') this.attrs.sounds = sounds
  }

  private save(name: SettingName): void {
    log('Storing attributes')
    this.attrs.lastModified = new Date().toString()
    const { [name]: value, lastModified } = this.attrs
    // What another tab has changed since this page was loaded stays.
    const others = recordOf(this.store.json('attributes'))
    if (this.store.setJson('attributes', { ...this.attrs, ...others, [name]: value, lastModified })) return
    log('Failed storing attributes')
    toast('{Settingsnotsaved}')
  }

  private failed(reason: string): void {
    this.readFailure = reason
    logWarn(`Device settings could not be read: ${reason}`)
  }
}

export const kobrSettings = new SettingsStore(stored)
export const { getAttr, setAttr, track } = kobrSettings

/** Whether the user turned sounds off. */
export const noSounds = (): boolean => !kobrSettings.attrs.sounds

/** How seats are marked. */
export const sideMode = (): SideMode => (kobrSettings.attrs.sidemode === 'letters' ? 'letters' : 'arrows')

export function toggleSideMode(): void {
  const mode = sideMode() === 'letters' ? 'arrows' : 'letters'
  setAttr('sidemode', mode)
  document.documentElement.dataset.sidemode = mode
  log(`sidemode: ${mode}`)
  window.dispatchEvent(new CustomEvent('sidemode', { detail: mode }))
}

/** Reads the settings and lets the page follow them; the first start of the runtime. */
export function startSettings(): void {
  kobrSettings.load()
  window.addEventListener('storage', ({ key }) => key === 'attributes' && kobrSettings.hearTabs())
  document.documentElement.dataset.sidemode = sideMode()
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', () => kobrSettings.applyAll())
  else kobrSettings.applyAll()
}

/** Hands a setting's value to an element: its data attribute, and its own hook. */
export function applySetting(element: TrackingElement, name: string, value: SettingValue): void {
  element.setAttribute(`data-${name}`, String(value))
  element.ontrack?.(name, value, element)
}

const trackers = (name: string): TrackingElement[] =>
  typeof document === 'undefined'
    ? []
    : [...document.querySelectorAll<HTMLElement>(`[data-track~="${CSS.escape(name)}"]`)]
