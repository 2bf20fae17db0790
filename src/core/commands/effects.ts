import { Bus } from '../../base/bus'
import { reportFailure } from '../../base/log'
import { hasApi } from '../../base/params'
import { place } from '../../base/place'
import { Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { isRefusal } from '../../gate/reply'
import { wsGate } from '../../gate/ws-gate'
import { cleanMarkup, serviceContent } from '../../lang/clean'
import { goLocation } from '../../runtime/history'
import { askConfirm, makeBigWindow, toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { front } from '../../runtime/shell/front'
import { type Purchase, shopping } from '../../runtime/shopping'
import { User } from '../users/user'
import { payByCommand } from './pay-once'

/** One thing that a reply asks of the page. Replies are read into a list of these, which is then carried out. */
export type Effect =
  | { do: 'toast'; text: string; long?: boolean }
  /** The command needs a signed-in person. */
  | { do: 'signin' }
  | { do: 'jump'; to: string }
  | { do: 'shop'; request: Purchase }
  /** A club's account must be filled; `club` is its number. */
  | { do: 'deposit'; club: string; options: DepositOptions }
  | { do: 'charge'; club: string; money: Money }
  | { do: 'things'; things: readonly unknown[]; title?: string; alternatives?: unknown }
  | { do: 'fullname' }
  | { do: 'confirm'; title?: string; action?: string; toast?: string }
  | { do: 'window'; title: string; picture?: string; html: string }
  | { do: 'report'; text: string }

export interface DepositOptions {
  /** The amount proposed. */
  value: number
  /** What is there already. */
  crell_available?: number
  title?: string
}

export type Money = Readonly<Record<string, unknown>>

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/team': ClubModule
    'mods/loots': ThingsModule
    'mods/fixfio': FullNameModule
  }
}

/** What the club feature offers to callers that open it by name. */
export interface ClubModule {
  deposit(target: User | null | undefined, options: DepositOptions): unknown
  chargeClubAccount(club: User, money: Money): unknown
}

export interface ThingsModule {
  /** Shows one of the user's things, with what can be done instead of using it. */
  show(things: readonly unknown[], options: { title?: string; alternatives?: unknown }): unknown
}

export interface FullNameModule {
  provideFullname(): unknown
}

type Question = Extract<Effect, { do: 'confirm' }>

/** These open nothing. */
const QUIET = new Set<Effect['do']>(['toast', 'jump', 'report'])

/**
 * Carries out what a reply asks for. Features that must load first follow when they have; nobody waits for them. A
 * window for somebody who has left the place `from` where the reply was asked for waits until they are free. A question
 * lasts as long as the moment `within` that it is about.
 */
export function carryOut(effects: readonly Effect[], from: Scope = place(), within?: Scope): void {
  for (const effect of effects) {
    const act = () => perform(effect, within).catch(failure => reportFailure(failure, `reply: ${effect.do}`))
    void (QUIET.has(effect.do) ? act() : front().open(act, { from, within }))
  }
}

async function perform(effect: Effect, within?: Scope): Promise<unknown> {
  switch (effect.do) {
    case 'toast':
      return toast(serviceContent(effect.text), effect.long ? 'long' : undefined)
    case 'signin':
      return Bus.fire('login')
    case 'jump':
      return goLocation(effect.to)
    case 'shop':
      return shopping(effect.request)
    case 'deposit': {
      const { club, options } = effect
      if (!hasApi()) return toast('{Notpaidhere}', 'long')
      const clubs = await loadModule('mods/team')
      return clubs?.deposit(User.setTeam(club) ?? User.myself, options)
    }
    case 'charge': {
      const club = hasApi() && User.setTeam(effect.club)
      if (!hasApi()) return toast('{Notpaidhere}', 'long')
      return club && (await loadModule('mods/team'))?.chargeClubAccount(club, effect.money)
    }
    case 'things': {
      const { things, title, alternatives } = effect
      return (await loadModule('mods/loots'))?.show(things, { ...(title && { title }), alternatives })
    }
    case 'fullname':
      return (await loadModule('mods/fixfio'))?.provideFullname()
    case 'confirm':
      return confirm(effect, within)
    case 'window': {
      const { title, picture, html } = effect
      const options = { repeatid: 'apibigwindow', title, ...(picture && { picture }) }
      return makeBigWindow(options, cleanMarkup(html)).show()
    }
    case 'report':
      return slot('bugReport')?.(effect.text)
  }
}

/** Two commands may be asked about in the same words, and each has its own answer. */
async function confirm({ title, action, toast: done }: Question, within = new Scope()): Promise<void> {
  if (!(await askConfirm(title && serviceContent(title), within))) return
  // What the service asks about costs something more often than not.
  const payment = action && { what: action, within }
  const reply = payment ? await payByCommand(payment, how => wsGate.sendCommand(payment.what, how)) : undefined
  if (done && !isRefusal(reply)) toast(serviceContent(done))
}
