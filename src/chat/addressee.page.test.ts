/*
 * Plays seeded random sequences of user acts and outside events against the real chat input and
 * panel, and checks after every step that the addressee shown is the one a model user believes in.
 * The model lives in a few variables of each run, which the acts update beside the real code; a
 * send also compares the recipient in the gate's command with that belief. Acts that only happen
 * around the user leave the model alone, so the addressee has to survive them. All steps go into
 * one log, so a failure tells its seed and the way to it.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page as browser } from 'vitest/browser'
import { Bus } from '../base/bus'
import { seededRandom } from '../base/clock'
import { installCoreParams } from '../base/params'
import { addressee } from '../core/addressee'
import { core } from '../core/state'
import { login } from '../gate/session'
import { wsGate } from '../gate/ws-gate'
import { Rightpanel } from '../panel/rightpanel'
import { openPeople } from '../people/people.fixture'
import type { Page } from '../runtime/shell/page'
import { Sheets } from '../runtime/shell/sheets'
import '../people/liveusers'
import '../styles/main.css'
import { OzuChat } from './element/element'

const SEEDS = Array.from({ length: 6 }, (_, at) => at + 1)
const STEPS = 60
const RECORDS = 'SET _me.allfriends 18 19 20\nMSET _me.friendsonline - 18= 19= 20=\nMSET _me.myteams - 12=C\n'
const PLACES = ['room_9', 'room_10', 'team_12', 'game_31', 'game_32']
const PEOPLE = { 18: 'Boris', 19: 'Cecilia', 20: 'Dan' }
const isTable = (place: string) => place.startsWith('game_')
/**
 * Tests the keys of PEOPLE: "18" is a person, while "friends", "team_12", "game_31" and an empty
 * recipient are not.
 */
const isPerson = (to: string) => to in PEOPLE

/** A lobby with rooms and tables, and the side panel. */
function open() {
  const stack = new Sheets()
  stack.setParent(document.body)
  Object.assign(stack.shell.holder.style, { display: 'flex', height: '800px' })
  const pages = new Map<string, Page>()
  for (const place of PLACES) {
    const page: Page = document.createElement('div')
    page.dataset.swipeid = place
    pages.set(place, page)
  }
  stack.addPage(pages.get('room_9')!)
  const panel = new Rightpanel(document.createElement('div'), stack)
  Object.assign(panel.holder.style, { width: '300px', height: '700px' })
  for (const [recipient, page] of pages) {
    panel.register(page, { chat: { recipient, title: recipient, kind: isTable(recipient) ? 'table' : 'room' } })
  }
  const go = (place: string) => {
    stack.act(pages.get(place)!)
    // Going to a table leaves the chosen group alone. Going to the team's page selects group 12,
    // and going to a room selects none.
    if (!isTable(place)) panel.selectGroup(place === 'team_12' ? 12 : undefined)
  }
  return { panel, go }
}

/** Loads the page again, as far as the chat can tell. */
async function load(chat: HTMLElement): Promise<OzuChat> {
  // Copied before the old element goes and put back after the reset, so the new element starts
  // with what the page had stored.
  const stored = { ...sessionStorage }
  chat.remove()
  await vi.advanceTimersByTimeAsync(1100)
  addressee.reset()
  addressee.write(false)
  for (const [key, value] of Object.entries(stored)) sessionStorage.setItem(key, String(value))
  const again = new OzuChat()
  again.addressee = addressee
  document.body.append(again)
  return again
}

test('a line reaches whom its writer believes to write to, whatever happens around', async () => {
  await browser.viewport(1200, 800)
  // Only timeouts are faked; dates, intervals and animation frames stay real. Whatever is due by
  // timeout happens only when a step advances the timers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  installCoreParams({ id: 'ludr', useRightPanel: true })
  openPeople('17:Anna', ...Object.entries(PEOPLE).map(([id, name]) => `${id}:${name}`))
  login({ uid: '17', provider: 'socket', raw: {} })
  const call = vi.spyOn(wsGate, 'call').mockResolvedValue({ ok: true })
  const { panel, go } = open()
  let chat = await load(panel.chat)

  for (const seed of SEEDS) {
    const random = seededRandom(seed)
    const any = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!
    const log = [`seed ${seed}`]
    // Reads place and belief, which are declared further down, so it must not run before both have
    // their values.
    const check = (isRight: boolean) =>
      expect(isRight, `${log.join(', ')} at ${place}: ${shown()}, not ${belief}`).toBe(true)
    const shown = () => addressee.current?.recipient ?? ''
    // Setting the value fires no event by itself, so the input event is sent by hand.
    const write = (text: string) => {
      chat.input.value = text
      chat.input.dispatchEvent(new InputEvent('input'))
    }

    addressee.reset()
    chat.input.value = ''
    wsGate.feed(RECORDS)
    // Must come before the load, which carries the stored values over: what the last seed left
    // would otherwise reach this one.
    sessionStorage.clear()
    chat = await load(chat)
    let place = 'room_9'
    go(place)

    /** Whom the user has read in the input when they last had a reason to look. */
    let belief = shown()
    // Set by erasing a text. Until a wait, a send or a press on somebody clears it, the empty
    // input still counts as held for the believed addressee.
    let wasErased = false
    /** A line was begun, and the user has gone elsewhere since: the next one may be for others. */
    let hasGoneOn = false
    /** The tables at which they have turned to a group, and not moved since. */
    const asides = new Set<string>()
    /** Lines without an answer; one that has only come back into the input is not begun. */
    const refusals: (() => void)[] = []
    // "To 18." alone, as sendInVain writes it, is not begun; once a letter is typed behind it, "To
    // 18.a" is.
    const isBegun = () => chat.input.value !== '' && !/^To \w+\.$/.test(chat.input.value)
    const isFree = () => !isBegun() && !wasErased
    const look = () => {
      belief = shown()
      hasGoneOn = false
      if (isTable(place)) check(isPerson(belief) || belief === place || asides.has(place))
    }
    const goOn = () => {
      if (isFree()) look()
      else hasGoneOn = true
    }

    const acts: Record<string, () => unknown> = {
      type: () => write(`${chat.input.value}a`),
      erase: () => {
        wasErased ||= chat.input.value !== ''
        write('')
      },
      backspace: () => {
        if (chat.input.value) return
        chat.input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Backspace' }))
        // An empty line leaves a person by backspace, but a group or table stays the addressee.
        if (isFree() && isPerson(belief)) look()
      },
      wait: async () => {
        await vi.advanceTimersByTimeAsync(3000)
        wasErased = false
        if (hasGoneOn) goOn()
      },
      send: async () => {
        if (!chat.input.value) write('hello')
        call.mockClear()
        chat.input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
        await vi.advanceTimersByTimeAsync(10)
        const [, to, text = ''] = /type=chat recipient="(.*?)".* data="(.*?)"/.exec(call.mock.calls.join()) ?? []
        expect(to, log.join(', ')).toBe(belief)
        // A line "To 18." leaves as "To%2018.", and its 18 must equal the recipient, also when the
        // line was refused, came back and is sent again much later. Lines to groups and tables
        // have no number right after "To" and are compared with nothing more.
        const meant = /To%20(\d+)\./.exec(text)?.[1]
        expect(meant ?? to, `${log.join(', ')}: ${text}`).toBe(to)
        wasErased = false
        if (hasGoneOn) look()
      },
      sendInVain: async () => {
        // The reply stays open until the refusal act, perhaps many steps later. It is queued
        // before the send, whose mockClear forgets recorded calls but keeps queued replies.
        call.mockReturnValueOnce(new Promise(resolve => refusals.push(() => resolve({ error: 'Too fast' }))))
        write(`To ${belief}.`)
        await acts.send!()
      },
      refusal: async () => {
        for (const refuse of refusals.splice(0)) refuse()
        await vi.advanceTimersByTimeAsync(10)
      },

      // Presses that mean somebody
      name: () => {
        const entry = panel.friends.querySelector<HTMLElement>(`.viewelement[data-vid="${any(Object.keys(PEOPLE))}"]`)
        entry?.querySelector<HTMLElement>('.name')?.click()
        const id = entry?.dataset.vid
        // Nothing changes when the person is not in the list, is already believed in, or when a
        // line to another person is begun. A line begun to a group or table does move to the
        // person.
        if (!id || id === belief || (isBegun() && isPerson(belief))) return
        belief = id
        wasErased = hasGoneOn = false
      },
      group: () => {
        const target = any([panel.friends, panel.friends.querySelector<HTMLElement>('.groupchat')!])
        target.click()
        // Pressing the list itself does not take the user away from a person; pressing its group
        // chat entry does. A begun line withstands both.
        if (isBegun() || (target === panel.friends && isPerson(belief))) return
        wasErased = hasGoneOn = false
        asides.add(place)
        belief = panel.friends.dataset.key === '_me.friendsonline' ? 'friends' : 'team_12'
      },
      felt: () => {
        addressee.chooseTable('game_31')
        if (isBegun() || place !== 'game_31') return
        wasErased = hasGoneOn = false
        belief = place
      },

      // The user goes on
      go: () => {
        place = any(PLACES)
        go(place)
        goOn()
      },
      move: () => {
        addressee.playOn(place)
        asides.delete(place)
        goOn()
      },
      mute: () => {
        const id = any(Object.keys(PEOPLE))
        core.myMutes.set(id, '')
        Bus.fire('mutes')
        core.myMutes.clear()
        if (belief === id) goOn()
      },

      // What only happens
      friends: () => {
        // Anybody may drop out of the list here, even the believed addressee, and the belief stays
        // as it was.
        const online = Object.keys(PEOPLE).filter(() => random() < 0.5)
        wsGate.feed(`MSET _me.friendsonline - ${online.map(id => `${id}=`).join(' ')}\n`)
      },
      outage: () => {
        wsGate.dropLocal('_me')
        wsGate.feed(RECORDS)
      },
      otherTab: () => wsGate.feed('SEND _me.message {"chatid":"17-19","f":"17","text":"elsewhere"}\n'),
      glance: () => {
        // There and back with no time between, so the detour must leave no trace in the addressee.
        for (const each of [any(PLACES), place]) go(each)
      },
      reload: async () => {
        // The model has no rule for an erased line or an open refusal across a load, so both are
        // settled first.
        if (wasErased) await acts.wait!()
        await acts.refusal!()
        chat = await load(chat)
      },
    }
    for (let step = 0; step < STEPS; step++) {
      const name = any(Object.keys(acts))
      log.push(name)
      await acts[name]!()
      await vi.advanceTimersByTimeAsync(20)
      check(shown() === belief)
    }
  }
})
