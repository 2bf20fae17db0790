/*
 * Connects Push to the real page: its calls go to the game service through wsGate with facts about
 * the app added, and its state goes out over Bus, a slot and window. In the other direction,
 * sign-ins, sign-outs, opened chats and the page becoming visible are passed on to Push. These
 * listeners are in place before Push starts, and the returned promise is that of the start.
 */
import { Bus } from '../../base/bus'
import { systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { asWritten } from '../../base/markup'
import type { AppInfo, PhoneBridge } from '../../base/phone-app'
import { fillSlot } from '../../base/slots'
import { stored } from '../../base/storage'
import { person } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { askConfirm, toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { plugin } from './plugins'
import { Push } from './push'

declare module '../../base/bus' {
  interface BusEvents {
    /** The data of a notification that was tapped. */
    pushopen: object
  }
}

/** Connects the push notifications to the page and the game service. */
export function startPush(phone: PhoneBridge, app: AppInfo): Promise<void> {
  // Keyed by the method's name and computed at each call, so a report carries the window's size of
  // that moment.
  const facts = {
    register: () => ({ platform: phone.platform, sandbox: app.debug === true, version: app.build }),
    report: () => describeDevice(phone, app),
    unregister: () => ({}),
  }
  const push = new Push({
    clock: systemClock,
    plugin: plugin('PushNotifications'),
    stored,
    person,
    language: () => document.documentElement.lang || navigator.language,
    call(method, fields) {
      // Without a line the device is put on the list with the next one, and taken off it whoever is here by then.
      const kept = method === 'report' ? {} : { retry: true, timeoutMs: 0 }
      // A device is taken off the list after its user has left, perhaps by a page that a guest has
      // open, so this call must work without a user.
      const options = { ...kept, allowAnonymous: method === 'unregister' }
      return wsGate.call(`push.${method}`, { ...facts[method](), ...fields }, options)
    },
    stateChanged(state) {
      Object.assign(window, { pushDenied: state === 'denied' })
      Bus.fire('pushstate', state)
    },
    // A chat counts as in front when it lies in an open dialog or a swipetop element and takes up
    // height. If the module does not load, the answer is no and the notice is shown.
    async isChatInFront(id) {
      const chat = (await loadModule('mods/chat'))?.Chat.getBychatid(id)
      return (
        chat !== undefined &&
        chat.holder.closest('dialog[open], [data-swipetop]') !== null &&
        chat.holder.offsetHeight > 0
      )
    },
    // Each tap is announced on the bus; the card opens only if the collapse key named a chat.
    tapped(data, chat) {
      Bus.fire('pushopen', data)
      if (chat) void loadModule('mods/userinfo').then(card => card?.show(chat, undefined, 'showchat'))
    },
    showNotice: text => toast(asWritten(text)),
    ask: askConfirm,
    openSettings: phone.platform === 'ios' ? () => location.assign('app-settings:') : undefined,
    adviseSettings: () => toast('{Pushenableinsettings}'),
  })
  const askPushPermission = (reason: string) => push.askPushPermission(reason)
  fillSlot('askPushPermission', askPushPermission)
  fillSlot('pushDenied', () => push.state === 'denied')
  Object.assign(window, { askPushPermission, appCheckNotification: () => askPushPermission('legacy') })
  Bus.on('loggedin', () => void push.loggedIn())
  // Both events may come for one sign-out. The second does nothing, because the first has already
  // marked the device as no longer listed.
  wsGate.on('leaving', () => push.loggedOut())
  Bus.on('loggedout', () => push.loggedOut())
  Bus.on('originopened', key => void push.originOpened(key))
  // Runs when the page becomes visible, as on the way back from the system's settings.
  document.addEventListener('visibilitychange', () => document.hidden || void push.pageShown())
  return push.start()
}

function describeDevice({ platform, device }: PhoneBridge, app: AppInfo): object {
  const text = (field: string) => String(device[field] ?? '')
  // Puts the shorter side first, so that turning the phone does not change the report: 844 by 390
  // gives 390 and 844.
  const sides = (...both: number[]) => both.map(Math.round).sort((one, other) => one - other)
  const [screenw, screenh] = sides(screen.width, screen.height)
  const [vieww, viewh] = sides(innerWidth, innerHeight)
  return {
    device: env.UUID,
    platform,
    manufacturer: text('manufacturer'),
    model: text('model'),
    os: text('osVersion'),
    app: app.id,
    version: app.version,
    build: app.native,
    bundle: app.build,
    webview: text('webViewVersion'),
    sdk: Number(device.androidSDKVersion) || 0,
    screenw,
    screenh,
    vieww,
    viewh,
    dpr: Number(devicePixelRatio.toFixed(2)),
    tz: env.TIMEZONE,
  }
}
