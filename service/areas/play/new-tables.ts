/*
 * Makes tables from the settings that a person sends, and keeps track of the trial games they have
 * used. Most of the work meets in `make`: it finds the game, turns the settings into a table
 * through the `Tables` area, adds robots if asked, publishes the person's plays and answers with
 * the table to jump to. The set `tried` joins two commands: `friendgame` fills it through `make`,
 * and `newbie` reads it to tell which trials are left.
 */
import type { Area, Commands, Fields } from '../../area'
import { refusal } from '../../area'
import type { Service } from '../../service'
import { GAMES } from '../../world/games'
import { ROOMS } from '../../world/rooms'
import { Tables } from '../tables'
import { gameNamed, playable, variantTitle } from './offers'

/** Settings as the client writes them: game=CHESS time='3+2' mtype=`G2`. */
const readSettings = (data = ''): Fields =>
  Object.fromEntries(
    [...data.matchAll(/([\w.]+)=(?:'([^']*)'|`([^`]*)`|(\S*))/g)].map(([, name, ...values]) => [name, values.join('')]),
  )

/** Tables that people make themselves, and trial games. Clock, colour and video are set here; a game may read more. */
export class NewTables implements Area {
  /** "<person> <game id>" of the trials that were taken. */
  private readonly tried = new Set<string>()

  constructor(private readonly service: Service) {}

  readonly commands: Commands = {
    friendgame: ({ data }, uid) => {
      const settings = readSettings(data)
      // A link that replays a tournament names no game; here it gives new deals against robots.
      return this.make(settings.tourid && !settings.game ? { game: 'BRIDGE', robogame: '1' } : settings, uid)
    },
    startlesson: (_, uid) => this.make({ game: 'BRIDGE', goal: 'teaching' }, uid),
    lecture: ({ data }, uid) => this.make({ ...readSettings(data), goal: 'teaching' }, uid),
    // Spreading `false` adds nothing, so games other than chess get a bare `ok`.
    getbetlist: ({ data }) => ({ ok: true, ...(readSettings(data).game === 'CHESS' && { bets: '1;2;5' }) }),
    checkrent: ({ data }) => {
      const { team, mtype = '1' } = readSettings(data)
      // `G2` gives 2 and so a rent of `?20`; text without a usable number counts as 1.
      const mult = Number(mtype.replace('G', '')) || 1
      return team ? { clubtrial: 1, clubrent: '?4' } : { rent: `?${10 * mult}`, base: '?10', mult, youforfree: 1 }
    },
    newbie: ({ room }, uid) => {
      const games = trialsOf(Number(room)).map(({ id, slug }) => {
        // The key must be spelled as in `make`, which uses the `game` setting as the client sent
        // it. A trial counts as played only if that text equals this id.
        const played = Number(this.tried.has(`${uid} ${id}`))
        return { id, slug, played, trial: 1 - played }
      })
      return { ok: 1, newbie: Number(games.some(({ trial }) => trial)), games }
    },
    availabletoplay: () => undefined,
  }

  start(): void {
    for (const { id } of ROOMS)
      if (trialsOf(id).length > 0) this.service.topics.set(`room_${id}`, 'trial', trialsOf(id))
  }

  private make(settings: Fields, uid: string): object {
    const game = gameNamed(settings.game ?? '')
    // `withSettings` lets a game turn down settings it cannot play; that gets the same refusal as
    // an unknown game.
    if (!game || (game.withSettings && !game.withSettings(settings))) return refusal('{Noreferee}')
    // The `room` setting holds either a room or a club. `team_7` becomes NaN here and matches no
    // room, and `room_5` matches no club below. A room that does not offer the game is dropped,
    // and the table is made without one.
    const asked = Number(settings.room?.replace('room_', ''))
    const room = ROOMS.find(({ id, games }) => id === asked && games.includes(game.code))?.id
    const club = this.service.world.clubs.find(({ id }) => settings.room === `team_${id}`)?.id
    // `3+2` becomes 180 seconds with 2 added, and `10` becomes 600 with 0. Without leading digits
    // the table gets no `time` at all.
    const [, minutes, addon] = /^(\d+)(?:\+(\d+))?/.exec(settings.time ?? '') ?? []
    const host = this.service.area(Tables).make({
      game: game.name,
      seats: settings.mycolor === 'black' ? ['free', uid] : [uid],
      founder: uid,
      settings,
      record: { ...(settings.goal === 'teaching' && { teacher: uid }), ...videoOf(settings) },
      flags: `k${VIDEO_FLAGS.get(settings['media.mode'] ?? '') ?? ''}`,
      ...variantTitle(game),
      ...(room && { room }),
      ...(club && { club }),
      ...(minutes && { time: { total: Number(minutes) * 60, addon: Number(addon ?? 0) } }),
    })
    if (settings.robogame === '1') host.seatRobots()
    this.service.publishPlays(uid)
    // Marked only after the table exists, so a refused game does not use up the trial.
    if (settings.trial === '1') this.tried.add(`${uid} ${settings.game}`)
    return { ok: true, jump: host.table.item }
  }
}

const VIDEO_FLAGS = new Map(Object.entries({ optional: 'v', mandatory: 'V' }))
/**
 * `off`, also the default, yields `false`, which adds nothing when spread into the record.
 */
const videoOf = ({ 'media.mode': video = 'off' }: Fields) => video !== 'off' && { media: { mode: 'all', video } }

/**
 * An unknown room, NaN included, gives an empty list, and codes without a playable game are left
 * out.
 */
function trialsOf(room: number) {
  return (ROOMS.find(({ id }) => id === room)?.games ?? []).flatMap(code => {
    const game = playable(code)
    const id = String(game?.record?.id ?? GAMES[code].id)
    return game ? { id, slug: game.name, short: `{?_${id.toLowerCase()}}`, title: GAMES[code].title } : []
  })
}
