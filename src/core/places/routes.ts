import { DOMAINS } from '../../base/domains'
import { coreParams } from '../../base/params'

/** Places have addresses of their own ("/g/31"), save in the edition whose page routes by itself. */
let ozuRoutes = true

export function setOzuRoutes(on: boolean): void {
  ozuRoutes = on
}

const HEADS: Readonly<Record<string, (name: string) => string>> = {
  play: name => name || 'home',
  g: name => name && `game_${name}`,
  t: name => (isDigits(name) ? `T${name}` : name),
  c: name => (isDigits(name) ? `C${name}` : name),
  p: name => (isDigits(name) ? `user_${name}` : name),
}

const isDigits = (text: string) => /^\d+$/.test(text)

/**
 * The place that a path names: "/g/31" is "game_31", "t/77/board/3" is "T77/board/3", "/my/games" is "my-games".
 * A path that names none of these is given back as it is.
 */
export function fromRoute(path: string): string {
  const route = path.replace(/^\//, '').replace(/^play\/(?=(?:g|t|c|p|my)\/)/, '')
  const mine = /^my\/(\w.*)$/s.exec(route)
  if (mine) return `my-${mine[1]}`
  const named = /^(shop|messages)(?:\/([\w,]*)\/?)?$/.exec(route)
  if (named && !(named[1] === 'messages' && named[2]?.includes(',')))
    return named[2] ? `${named[1]}-${named[2]}` : named[1]!
  if (!ozuRoutes) return path
  const [, head = '', name = '', tail = ''] = /^(play|g|t|c|p)(?:\/([^/?&#]*))?((?:[/?&#].*)?)$/s.exec(route) ?? []
  const code = HEADS[head]?.(name)
  return code ? code + tail : path
}

/** The path of a place: ("event_77", "spring") gives "t/spring", ("game_31") gives "g/31". */
export function toRoute(item: string, code = '', host = location.hostname): string {
  if (item.startsWith('my-')) return `my/${item.slice(3)}`
  if (!ozuRoutes) return code
  const [, kind = '', id = ''] = /^(game|event|team|user)_(.+)$/.exec(item) ?? []
  if (kind === 'game') return `g/${id}`
  if (kind === 'event') return `t/${code && !/^T\d+$/.test(code) ? code : id}`
  if (kind === 'team') return `c/${code && !/^C\d+$/.test(code) ? code : id}`
  if (kind === 'user') return `p/${id}`
  const short = /^([TC])(\d.*)$/s.exec(code)
  if (short) return `${short[1]!.toLowerCase()}/${short[2]}`
  if (!code || code === 'home' || item === homeRoom()) return DOMAINS.rootPlay.test(host) ? 'play' : ''
  return code
}

const HOME_ROOM = 'room_9'

/** The edition's home, "room_9"; editions may also name it by its number. */
export function homeRoom(): string {
  const start = String(coreParams().tableviewstart || HOME_ROOM)
  return isDigits(start) ? `room_${start}` : start
}
