import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Duplex } from 'node:stream'
import type { Account } from './accounts'
import type { Question } from './question'
import type { Service } from './service'

export type Fields = Record<string, string>

/** The answer of an area to a command that several share (`register`), when this one is for another. */
export const NOT_MINE = Symbol('not mine')

export const refusal = (error: string) => ({ ok: false, error })
export const NOT_FOUND = refusal('{Notfound}')
export const NOT_NOW = refusal('{Game_notnow}')
export const DENIED = refusal('{Accessdenied}')

/** What a signed-in person's commands do, by their type; one that returns nothing is answered with "ok". */
export type Commands = Record<string, (fields: Fields, uid: string) => object | undefined | typeof NOT_MINE>

/** Answers of the HTTP API by path; "/tour/*" takes any last part. */
export type Answers = Record<string, (question: Question & { path: string }) => object | Promise<object>>

/** Calls of the gate other than commands, by their method: "chat.SEND". The uid is empty before a sign-in. */
export type Calls = Record<string, (argument: string, uid: string) => unknown>

/** What tests can ask for by `POST /_service`, each with what the request gives for it. */
export type Controls = Record<string, (value: never) => void>

/**
 * One field of the service's work with its own state. An area reaches another by `service.area(Clubs)`, but not from
 * its constructor: `start` runs when all stand.
 */
export interface Area {
  readonly commands?: Commands
  readonly answers?: Answers
  readonly calls?: Calls
  readonly controls?: Controls
  start?(): void
  /** Answers a request outside the API (a page, a file, another protocol); false when it is not this area's. */
  serve?(request: IncomingMessage, response: ServerResponse, url: URL): boolean | Promise<boolean>
  /** Takes a websocket of another protocol than the gate's; false when it is not this area's. */
  upgrade?(request: IncomingMessage, socket: Duplex, head: Buffer): boolean
  /** Whether the person may follow the topic, which is filled here if need be; undefined when it is not this area's. */
  admits?(topic: string, uid: string): boolean | undefined
  /** Fills the records of a person who has just signed in. */
  welcome?(account: Account): void
}

/** Timers and the like of an area belong to `service.scope`. */
export type AreaClass<T extends Area = Area> = new (service: Service) => T
