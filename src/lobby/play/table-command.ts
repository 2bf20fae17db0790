/** The command that makes a table. */
import { commandLine, type Fields, nested, single } from '../../gate/protocol/command-line'
import { listOf, recordOf, textOf } from '../../gate/read'

export interface TableOrder {
  game: string
  room: string | undefined
  /** The result of the settings form. */
  values?: Readonly<Record<string, unknown>> | undefined
  /** Fields of the catalogue's entry: "mp=1 goal=teaching". */
  params?: string | undefined
  /** What a company brings along; with it nothing is taken from the deals last played. */
  extra?: Fields | undefined
  /** Command keys, and where their values lie in `recent`. */
  recentKeys?: Readonly<Record<string, string>> | undefined
  recent?: unknown
}

/** Where the user stopped in a set of deals. */
export interface Resume {
  path: string
  set: string
  pos: string
  sets: string | undefined
}

export function friendgameCommand({
  game,
  room = '',
  values = {},
  params,
  extra,
  recentKeys,
  recent,
}: TableOrder): string {
  const resume = !extra && recentKeys?.dealset ? replayResume(bridgeOf(recent)) : undefined
  const remembered = Object.entries(recentKeys ?? {})
    .filter(([key]) => key !== 'dealset' || !(resume || extra))
    .map(([key, path]): Fields => {
      const found = path.split('.').reduce((record, step) => recordOf(record)[step], recent)
      const value = textOf(recordOf(found).set ?? found)
      return value ? { [key]: single(value) } : {}
    })
  const own = Object.fromEntries((params?.split(' ') ?? []).map(field => field.split('=') as [string, string]))
  const given = [quotedFields(values), own, extra ?? {}, ...remembered, resume ? resumeFields(resume) : {}]
  return commandLine('friendgame', { data: nested({ game, room }, ...given) })
}

const quotedFields = (values: Readonly<Record<string, unknown>>): Fields =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, single(value)]))

const bridgeOf = (recent: unknown) => recordOf(recordOf(recordOf(recent).server).bridge)
const timeOf = (record: unknown): number => Date.parse(textOf(recordOf(record).at) ?? '') || 0

function resumeOf(path: string, replay: unknown): Resume {
  const { set, pos, sets } = recordOf(replay)
  return { path, set: textOf(set) || path, pos: textOf(pos) || '1', sets: sets ? String(sets) : undefined }
}

const resumeFields = ({ set, path, pos, sets }: Resume): Fields =>
  quotedFields({ dealset: set, path, pos, ...(sets && { sets }) })

/** The replay that the user was last busy with, unless a set of deals was chosen after it. */
export function replayResume(bridge: unknown): Resume | undefined {
  const { replay, dealset_next } = recordOf(bridge)
  const [latest] = Object.entries(recordOf(replay))
    .filter(([, each]) => recordOf(each).set)
    .sort(([, one], [, other]) => timeOf(other) - timeOf(one))
  return latest && timeOf(dealset_next) <= timeOf(latest[1]) ? resumeOf(...latest) : undefined
}

/** What a table for a recent company needs: whom to invite, and the deals that they were playing. */
export function companyExtra(company: unknown, recent: unknown, invites: boolean): Fields {
  const { players, path, dealset } = recordOf(company)
  const replayPath = textOf(path)
  const deals = replayPath
    ? resumeFields(resumeOf(replayPath, recordOf(bridgeOf(recent).replay)[replayPath]))
    : quotedFields(dealset ? { dealset } : {})
  return { ...(invites && { invite: single(listOf(players).join(',')) }), ...deals }
}
