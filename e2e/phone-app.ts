import type { BrowserContext } from 'playwright-core'

/** What a test sees of the stand-in for the phone app, as `window.phone`. */
export interface FakePhone {
  /** "CapacitorUpdater.next", with what it was given. */
  calls: [string, unknown][]
  tell(event: string, value: object): void
}

/** Puts the native end of the bridge into the context's pages; `answers` holds each plugin's methods and results. */
export function beInPhoneApp(context: BrowserContext, answers: Record<string, Record<string, unknown>>) {
  return context.addInitScript(plugins => {
    const listeners: [string, (value: object) => void][] = []
    const phone: FakePhone = {
      calls: [],
      tell(event, value) {
        for (const [name, listener] of listeners) if (name === event) listener(value)
      },
    }
    const Capacitor = {
      PluginHeaders: Object.entries(plugins).map(([name, methods]) => ({
        name,
        methods: [{ name: 'addListener' }, ...Object.keys(methods).map(name => ({ name, rtype: 'promise' }))],
      })),
      async nativePromise(plugin: string, method: string, given: unknown) {
        phone.calls.push([`${plugin}.${method}`, given])
        return plugins[plugin]?.[method]
      },
      nativeCallback: (_plugin: string, _method: string, { eventName }: { eventName: string }, listener: () => void) =>
        listeners.push([eventName, listener]),
    }
    Object.assign(window, { androidBridge: {}, Capacitor, phone, AndroidFontScale: { scale: 2 } })
  }, answers)
}
