/** The command that makes a table. */
import { listOf, recordOf, textOf } from '../../gate/read'

export interface TableOrder {
  game: string
  room: string | undefined
  /** The result of the settings form. */
  values?: Readonly<Record<string, unknown>> | undefined
  params?: string | undefined
  /** What a company brings along; with it nothing is taken from the deals last played. */
  extra?: string | undefined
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
    .flatMap(([key, path]) => {
      const found = path.split('.').reduce((record, step) => recordOf(record)[step], recent)
      const value = textOf(recordOf(found).set ?? found)
      return value ? quoted(key, value) : []
    })
  const parts = [
    `game=${bare(game)} room=${bare(room)}`,
    ...Object.entries(values).map(([name, value]) => quoted(name, value)),
    params,
    extra,
    ...remembered,
    resume && resumeText(resume),
  ]
  return `type=friendgame data="${parts.filter(Boolean).join(' ')}"`
}

/** A quote would end the value, a line break the frame; and the service decodes what stands in double quotes. */
const safe = (value: unknown): string =>
  String(value)
    .replace(/['"\p{Cc}]/gu, '')
    .replaceAll('%', '%25')
const bare = (value: string): string => safe(value).replaceAll(' ', '')
const quoted = (name: string, value: unknown): string => `${name}='${safe(value)}'`

const bridgeOf = (recent: unknown) => recordOf(recordOf(recordOf(recent).server).bridge)
const timeOf = (record: unknown): number => Date.parse(textOf(recordOf(record).at) ?? '') || 0

function resumeOf(path: string, replay: unknown): Resume {
  const { set, pos, sets } = recordOf(replay)
  return { path, set: textOf(set) || path, pos: textOf(pos) || '1', sets: sets ? String(sets) : undefined }
}

const resumeText = ({ set, path, pos, sets }: Resume): string =>
  Object.entries({ dealset: set, path, pos, ...(sets && { sets }) })
    .map(([name, value]) => quoted(name, value))
    .join(' ')

/** The replay that the user was last busy with, unless a set of deals was chosen after it. */
export function replayResume(bridge: unknown): Resume | undefined {
  const { replay, dealset_next } = recordOf(bridge)
  const [latest] = Object.entries(recordOf(replay))
    .filter(([, each]) => recordOf(each).set)
    .sort(([, one], [, other]) => timeOf(other) - timeOf(one))
  return latest && timeOf(dealset_next) <= timeOf(latest[1]) ? resumeOf(...latest) : undefined
}

/** What a table for a recent company needs: whom to invite, and the deals that they were playing. */
export function companyExtra(company: unknown, recent: unknown, invites: boolean): string {
  const { players, path, dealset } = recordOf(company)
  const replayPath = textOf(path)
  const deals = replayPath
    ? resumeText(resumeOf(replayPath, recordOf(bridgeOf(recent).replay)[replayPath]))
    : dealset && quoted('dealset', dealset)
  return [invites && quoted('invite', listOf(players).join(',')), deals].filter(Boolean).join(' ')
}
