/*
 * Builds the markup of a tournament editor's form, one sheet for each tab, from a draft and the
 * parameters of its game. `FormSheets` works out the edit rights and the start time once, when it
 * is made; `all` then calls the method behind each sheet that applies. Settings described as data
 * end in `field`, which takes the draft's value or the default, disables the control where the
 * rights forbid a change, and wraps it in a labelled line. `tabButton` makes the button of a sheet
 * and ties the two together by the sheet's id. The draft is only read here.
 */
import { deployment } from '../../base/deployment'
import { env } from '../../base/env'
import { asWritten, type Markup, markup } from '../../base/markup'
import { HOUR_MS } from '../../base/time'
import { withOwn } from '../../forms/model'
import { numberInput } from '../../forms/view'
import { flagOf, numberOf, readText } from '../../gate/read'
import { session } from '../../gate/session'
import { formatDate } from '../../lang/region'
import { attributes, dataset } from '../../runtime/attributes'
import { type IconName, icon } from '../../runtime/icons'
import { fillMagicIMG } from '../../runtime/pictures/images'
import { type Draft, wordsOf } from './draft'
import {
  type EditRights,
  fieldOf,
  type GameParams,
  isEditable,
  isListed,
  type TourField,
  type TourOption,
} from './fields'
import { buyinField, SHARED } from './params'
import { modelWords } from './pay-windows'
import { defaultStart, localTime } from './request'

export interface FormSheet {
  /**
   * Goes into `data-tab` of the sheet's button, so it has to be unique among the sheets that `all`
   * returns.
   */
  id: string
  title: string
  icon: IconName
  /** Closed to demo tournaments. */
  isLocked?: boolean
  /** Its fields are sent, and it has no tab. */
  isHidden?: boolean
  body: Markup
}

/**
 * The position is the day's number in the field names: Monday is `regular.day0`, Sunday
 * `regular.day6`. Reordering the list would put captions on the wrong days.
 */
const DAYS = [
  '{monday_short}',
  '{tuesday_short}',
  '{wednesday_short}',
  '{thursday_short}',
  '{friday_short}',
  '{saturday_short}',
  '{sunday_short}',
]
/**
 * A start further off than this lets `options` offer a choice of when registration begins.
 */
const FAR_AHEAD = 72 * HOUR_MS

/**
 * `editable` stays undefined for a new tournament without a list, and `canRegular` treats that
 * differently from a list that lacks a word. A tournament that has an id falls back to time and
 * rounds, and its payment model is closed on top of whatever the reply closes.
 */
export const rightsOf = ({ reply, tourid }: Draft): EditRights => ({
  editable: wordsOf(reply.editable) ?? (tourid ? ['time', 'rounds'] : undefined),
  noteditable: [...(wordsOf(reply.noteditable) ?? []), ...(tourid ? ['entry.paymodel'] : [])],
})

/** Whether the tournament can be held every week. */
export function canRegular(draft: Draft): boolean {
  const { editable, noteditable } = rightsOf(draft)
  // Comes before the LOCALTEST shortcut, so demo locks win even there.
  if (draft.hasDemoLocks) return false
  if (env.LOCALTEST) return true
  // A word in the closed list outweighs the same word in the open one.
  if (noteditable.includes('regular')) return false
  // Where there is a list, it alone decides. Without one, a club or a payment model whose id
  // begins with "each" is enough; a draft without a model yields undefined, which the comparison
  // with true turns into false.
  return editable ? editable.includes('regular') : !!draft.team || draft.model?.id.startsWith('each') === true
}

/**
 * The line break sits inside the last span's tag, so no white space gets between the control and
 * its error text. That span starts empty, and `aria-live` has a message put there later read out
 * by screen readers.
 */
const line = (name: string, caption: string, control: Markup, disableif?: string) =>
  markup`<label class="formline visible"${dataset({ labelfor: name, disableif })}><span class="caption">${caption}</span>${control}<span
    class="fielderror hideempty" aria-live="polite"></span></label>`

const tickBox = (name: string, checked: boolean, disabled = false) =>
  markup`<input type="checkbox" role="switch"${attributes({ name, checked, disabled })}>`

const frame = (heading: string, ...lines: (Markup | false)[]) => markup`<h3>${heading}</h3>${lines}`

/** The sheets of the form editor. */
export class FormSheets {
  /**
   * Fixed when the sheets are made: a reply that changes afterwards needs a new `FormSheets`,
   * whereas the draft's held values are read afresh each time `all` is built.
   */
  private readonly rights: EditRights
  private readonly start: number

  constructor(
    private readonly draft: Draft,
    private readonly params: GameParams,
  ) {
    this.rights = rightsOf(draft)
    // The draft holds seconds and the rest of the class uses milliseconds, so 1800 becomes
    // 1800000. A missing value and 0 both end as 0, which is falsy and gives way to the default
    // start.
    this.start = (numberOf(draft.held('common.startunixtime')) ?? 0) * 1000 || defaultStart(Date.now())
  }

  /**
   * Every read builds all bodies again from the draft's present values, so keep the result if the
   * same sheets are needed twice.
   */
  get all(): FormSheet[] {
    const { draft, params } = this
    // A tournament that leaves the demo behind gets its weekly schedule without being opened again.
    const hasRegular = canRegular(draft) || draft.hasDemoLocks || flagOf(draft.held('regular.on'))
    const conventions = markup`${params.conventions.map(field => this.gameField(field))}`
    // A sheet that does not apply leaves `false` here and is filtered out below. The entry fee is
    // different: outside ZENTOLA it stays in the list, and merely loses its tab unless the draft
    // is open and has no id yet.
    const sheets: (FormSheet | false)[] = [
      { id: 'main', title: '{Tournament}', icon: 'trophy', body: this.main() },
      { id: 'options', title: '{Settings}', icon: 'settings', isLocked: true, body: this.options() },
      draft.model?.id !== 'openfree' && {
        id: 'players',
        title: '{Players}',
        icon: 'users',
        isLocked: true,
        body: this.players(),
      },
      hasRegular && { id: 'regular', title: '{Regular}', icon: 'calendar', isLocked: true, body: this.regular() },
      params.conventions.length > 0 && { id: 'conventions', title: '{Conventions}', icon: 'cards', body: conventions },
      !env.ZENTOLA && {
        id: 'entry',
        title: '{Entryfee}',
        icon: 'coins',
        isHidden: !draft.isOpen || !!draft.tourid,
        body: this.entry(),
      },
      this.keepsLists && {
        id: 'reg',
        title: '{Registration}',
        icon: 'personAdd',
        isLocked: true,
        body: this.regList(),
      },
    ]
    return sheets.filter(sheet => sheet !== false)
  }

  /** Official clubs register their players by lists. */
  private get keepsLists(): boolean {
    // The check for undefined matters: without it a visitor who has no uid would match a
    // deployment that names no viewer.
    const isViewer = session.uid !== undefined && session.uid === deployment.regListViewer
    return Boolean(this.draft.team?.official) || isViewer || env.LOCALTEST
  }

  private main(): Markup {
    const { draft, start } = this
    const logo = fillMagicIMG(draft.logo, {
      size: 64,
      type: 'logo',
      nozoom: true,
      editable: 'always',
      dataset: { name: 'common.logo' },
    })
    // Without the right to change the time, the sheet shows plain text and contains no `starttime`
    // input at all.
    const when = isEditable(this.rights, 'time', 'common')
      ? markup`<input type="datetime-local" name="starttime" value="${localTime(start)}" required>`
      : markup`<span class="fixed">${formatDate(start, { dateStyle: 'medium', timeStyle: 'short' })}</span>`
    return markup`<div class="naming">${logo}<input name="title" maxlength="80" placeholder="{Title}" aria-label="{Title}"
      autocomplete="off" value="${asWritten(readText(draft.held('common.title')))}"></div>${line('starttime', '{Startedat}', when)}${
        env.ZENTOLA && !!draft.team && this.gameField(fieldOf('common.buyin', buyinField(draft.team.currency ?? '')))
      }${draft.isTeams && this.shared('teams.nplayers')}${this.params.main.map(field => this.gameField(field))}`
  }

  private options(): Markup {
    const { game, isTeams } = this.draft
    // Measured at the moment the sheet is built. A start 96 hours away qualifies, one exactly 72
    // hours away does not.
    const isFar = !env.ZENTOLA && !env.OZVENA && this.start - Date.now() > FAR_AHEAD
    // Late registration goes through `gameField` and is judged by `isListed`; the settings beside
    // it go through `shared` and are judged by `isEditable`.
    return markup`${this.gameField(fieldOf('options.latereg', SHARED['options.latereg']))}${
      isFar && this.shared('options.registrationperiod')
    }${game === 'bridge' && [this.shared('options.kibi'), this.shared('options.distribution')]}${frame(
      '{Scoring}',
      this.shared('options.skiproundscore'),
    )}${isTeams && frame('{Teams}', this.shared('teams.minonline'), this.shared('teams.manualseating'))}`
  }

  private players(): Markup {
    const { game, team, isTeams, isPairs, reply } = this.draft
    const isStaff = env.ADMIN || env.TESTER || env.LOCALTEST
    // All four conditions must hold: one of these games, the reply's `robots` flag, no teams, and
    // a staff or test environment.
    const hasRobots = ['bridge', 'pref', 'skak'].includes(game) && flagOf(reply.robots) && !isTeams && isStaff
    return markup`${[
      !env.OZVENA && !env.ZENTOLA && this.shared('access.fixfio'),
      !env.ZENTOLA && !isPairs && !isTeams && this.shared('access.gender'),
      (!!team || isTeams) && this.shared('access.allowedteams'),
      !isTeams && this.shared('access.allowedplayers'),
      (this.keepsLists || env.ADMIN) && this.shared('registration.noselfreg'),
      hasRobots && frame('🤖{Robot}', this.shared('robot.invite')),
    ]}`
  }

  private regular(): Markup {
    const held = (key: string) => this.draft.held(`regular.${key}`)
    // `||` rather than `??`, so an empty stored zone also falls back to the environment's. The
    // input is read-only and keeps a differing stored zone, which the class `otherzone` marks.
    const zone = readText(held('timezone')) || env.TIMEZONE
    const days = DAYS.map(
      (name, day) =>
        markup`<label><input type="checkbox" name="regular.day${day}"${flagOf(held(`day${day}`)) && ' checked'}>${name}</label>`,
    )
    return markup`${line('regular.on', '{Regular}', tickBox('regular.on', flagOf(held('on'))))}<fieldset>${line(
      'regular.time',
      '{Time}',
      markup`<input type="time" name="regular.time" value="${asWritten(readText(held('time')))}">`,
    )}${line(
      'regular.timezone',
      '{Timezone}',
      markup`<input readonly name="regular.timezone" value="${asWritten(zone)}"${zone !== env.TIMEZONE && markup` class="otherzone"`}>`,
    )}<div class="weekdays">${days}</div></fieldset>`
  }

  private entry(): Markup {
    const id = this.draft.model?.id ?? ''
    // The button carries the model's id as its value, or an empty one without a model. It remains
    // in the markup when the model may not be changed, and is only hidden.
    return markup`<p class="modeltext">${modelWords(id).join('. ')}</p><button type="button" name="entry.paymodel" value="${id}"${
      !isEditable(this.rights, 'paymodel', 'entry') && ' hidden'
    }>{Change}</button>`
  }

  private regList(): Markup {
    const placeholder = this.draft.isTeams ? '{Teams}' : '{Participants}'
    return markup`<textarea name="reglist" rows="10" placeholder="${placeholder}" aria-label="${placeholder}">${asWritten(
      readText(this.draft.held('common.reglist')),
    )}</textarea>`
  }

  private shared(name: keyof typeof SHARED): Markup {
    const field = fieldOf(name, SHARED[name])
    return this.field(field, isEditable(this.rights, field.key, field.group))
  }

  private gameField(field: TourField): Markup {
    return this.field(field, isListed(this.rights, field.key, field.group))
  }

  /**
   * Last step for `shared` and `gameField`, which differ only in how they arrive at `isAllowed`.
   */
  private field(field: TourField, isAllowed: boolean): Markup {
    const { name, type, min, max, isWhole } = field
    // Only null and undefined give way to the default; a held 0, false or empty text is kept.
    const held = this.draft.held(name) ?? field.default
    const value = asWritten(readText(held))
    // A field marked `editable` stays open even when the rights say no, as
    // `registration.noselfreg` does.
    const disabled = !isAllowed && !field.editable
    // Returned before any label or `disabled` is added, because browsers leave disabled controls
    // out of a submission.
    if (type === 'hidden') return markup`<input type="hidden"${attributes({ name, value })}>`
    // False for other types, and spreading false below adds nothing. The box is as wide as the
    // longer of the limit and the present value: with a maximum of 1000 and a value of 18 its size
    // is 4.
    const bounds = type === 'number' && {
      ...numberInput(held, min, max, isWhole),
      size: Math.max(String(max).length, readText(held).length),
      required: true,
      inputmode: 'numeric',
    }
    const control =
      type === 'checkbox'
        ? tickBox(name, flagOf(held), disabled)
        : type === 'select'
          ? markup`<select${attributes({ name, disabled })}>${optionsOf(field, held)}</select>`
          : markup`<input autocomplete="off"${attributes({ name, value, disabled, ...bounds })}>`
    return line(name, field.caption, control, field.__disableif)
  }
}

function optionsOf({ options }: TourField, held: unknown): Markup {
  // Compared as text, since options and defaults mix numbers and strings. With nothing held and no
  // default, no option is marked and the browser shows the first.
  const current = held === undefined ? undefined : readText(held)
  return markup`${withOwn<TourOption>(options, held).map(
    ({ value, text, isLocked }) =>
      markup`<option${attributes({ value, selected: value === current, 'data-nodemo': isLocked })}>${text}</option>`,
  )}`
}

/**
 * The button has an icon and no text, so the title serves as its accessible name too.
 */
export const tabButton = ({ id, title, icon: sign }: FormSheet): Markup =>
  markup`<button type="button" class="control" data-tab="${id}" title="${title}" aria-label="${title}">${icon(sign)}<span class="marks"></span></button>`
