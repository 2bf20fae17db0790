/*
 * Serves the form for a tournament: it fills the form, stores what comes back and estimates the
 * duration. `begin` offers a blank form, a copy of another tournament or the founder's own one for
 * editing, the last two through `described`. `save` then either changes the plan of the tournament
 * named by `tourid` or charges the person and creates a new one. With `checkonly`, the request
 * goes to `estimate` and nothing is stored.
 */
import { recordOf } from '../../../src/gate/read'
import { type Answers, type Area, NOT_FOUND } from '../../area'
import type { Question } from '../../question'
import type { Service } from '../../service'
import type { Tour, TourPlan } from './tour'
import { Tournaments } from './tournaments'

const MODELS = [{ id: 'max20' }, { id: 'each1000', each: 1000 }, { id: 'demo' }]
const GROUPS = ['common', 'conventions', 'options', 'access', 'teams', 'regular', 'registration']
/**
 * Kind of a plan to the `type` of the form. A single tournament has no type; `save` goes the other
 * way and takes whatever is neither 'teams' nor 'pairs' for single.
 */
const TYPES: Readonly<Record<TourPlan['kind'], string | undefined>> = {
  single: undefined,
  pair: 'pairs',
  team: 'teams',
}
const DENIED = { error: '{Accessdenied}' }

/**
 * An unknown or absent id falls back to the first model, so callers can read `.id` without a
 * check.
 */
const modelOf = (id: unknown) => MODELS.find(model => model.id === id) ?? MODELS[0]!

/** Creating, changing and cloning tournaments. */
export class TourEditing implements Area {
  constructor(private readonly service: Service) {}

  private get all(): Tournaments {
    return this.service.area(Tournaments)
  }

  readonly answers: Answers = {
    '/startedittour': question => this.begin(question),
    '/createtournament': question => (question.fields.checkonly ? estimate(question.fields) : this.save(question)),
    '/tournament_setboards': ({ fields }) => (this.all.find(fields.tourid) && fields.data ? { ok: true } : NOT_FOUND),
  }

  private begin({ fields, uid }: Question): object {
    const { action, game, tourid, clone, type, vugraph, open, paymodel } = fields
    if (!uid || this.service.accounts.get(uid)?.isGuest) return DENIED
    const source = this.all.find(action === 'edit' ? tourid : clone)
    // A copy is optional: only a `clone` that was named but not found is an error, while editing
    // cannot go on without its tournament.
    if (!source && (action === 'edit' || clone)) return NOT_FOUND
    if (action === 'edit' && source?.plan.founder !== uid) return DENIED
    const model = modelOf(source?.plan.paymodel ?? paymodel)
    const offer = { model, paymodel: model.id, allowedmodels: MODELS, robots: true }
    if (source) return { ...offer, ...described(source, action === 'edit') }
    // The `|| undefined` leaves the field unset, instead of 0 or NaN, when no club number was
    // given.
    const club = Number(String(fields.team_id ?? fields.tid).replace(/\D/g, '')) || undefined
    return {
      ...offer,
      game,
      type: type ?? (game === 'bridge' ? 'pairs' : undefined),
      team_id: club,
      vugraph,
      open,
      playersclub: 12,
    }
  }

  private save({ fields, uid }: Question): object {
    const { tourid, game, type, team_id, model_id, price, fee, gtd } = fields
    const common = recordOf(fields.common)
    const known = tourid ? this.all.find(tourid) : undefined
    if (!uid || (tourid && known?.plan.founder !== uid)) return DENIED
    // The form counts in seconds, the plan in milliseconds. A start that is missing or no number
    // keeps the stored one, and for a new tournament becomes 0, which the next check refuses as
    // past.
    const start = Number(common.startunixtime) * 1000 || known?.plan.start || 0
    // Only a changed start is compared with the clock, so the founder can still edit a tournament
    // that has already begun.
    if (start !== known?.plan.start && start < this.service.clock.now()) return { error: '{Startinthepast}' }
    // Title and rounds fall back to the stored plan and then to a default: rounds of "0" or "abc"
    // keep the known number, or give 5 for a new tournament. Settings are merged key by key within
    // each group, the submitted values winning, so a form that sends part of a group leaves the
    // rest as it was.
    const changed = {
      title: String(common.title || known?.plan.title || `Tournament of ${this.service.accounts.get(uid)?.name}`),
      start,
      rounds: Number.parseInt(String(common.rounds), 10) || known?.plan.rounds || 5,
      picture: String(common.logo ?? ''),
      settings: Object.fromEntries(
        GROUPS.map(group => [group, { ...recordOf(known?.plan.settings?.[group]), ...recordOf(fields[group]) }]),
      ),
    }
    if (known) {
      known.plan = { ...known.plan, ...changed }
      // `until` follows the start only while the tournament waits; afterwards a new start must not
      // move it.
      if (known.isWaiting) known.until = start
      this.all.publish(known)
      return { ok: true, tourid }
    }
    // Charging comes before creating, so whoever cannot pay gets the refusal and no tournament
    // comes into being. A price that is no number counts as 0.
    const lack = this.all.charge(uid, Number(price) || 0)
    if (lack) return lack
    const { id } = this.all.create({
      ...changed,
      game: String(game),
      kind: type === 'teams' ? 'team' : type === 'pairs' ? 'pair' : 'single',
      founder: uid,
      paymodel: modelOf(model_id).id,
      fee: Number(fee) || 0,
      prize: Number(gtd) || 0,
      club: Number(team_id) || 0,
    }).plan
    return { ok: true, tourid: id, location: `T${id}` }
  }
}

function described({ plan, isWaiting }: Tour, isEdit: boolean): object {
  const { id, game, kind, title, start, rounds, club, founder, settings } = plan
  // The order decides who wins: stored settings override `rounds`, while title and start override
  // the settings. A copy gets no start, so the date of its source is not carried over.
  const common = { rounds, ...recordOf(settings?.common), title, startunixtime: isEdit ? start / 1000 : undefined }
  const rights = isWaiting ? {} : { editable: ['title', 'rounds'] }
  return {
    ...settings,
    game,
    type: TYPES[kind],
    team_id: club,
    common,
    ...(isEdit && { tourid: id, founder, ...rights }),
  }
}

/** Two clocks run out in each round; a board of bridge takes its minutes. */
function estimate(fields: Question['fields']): object {
  const { rounds, time, boards, boardtime } = recordOf(fields.common)
  const whole = (value: unknown, usual: number) => Number.parseInt(String(value), 10) || usual
  // Without boards, 7 rounds of 10 minutes give 7 * (2 * 10 + 2) = 154 minutes, sent as 9240
  // seconds. With 18 boards of 7 minutes it is 126 minutes, or 7560 seconds. Zero or unreadable
  // numbers are replaced by the usual ones.
  const minutes = boards ? whole(boards, 18) * whole(boardtime, 7) : whole(rounds, 7) * (2 * whole(time, 10) + 2)
  return { ok: true, model: modelOf(fields.model_id), allowedmodels: MODELS, approximate_time: minutes * 60 }
}
