/*
 * Builds a form schema and start values for a tournament from the reply of the service, and hands
 * them to the shared form. A Draft holds the tournament's data and does the submitting and
 * estimating; the class here is the view it draws through. The form is known only once its change
 * callback has run, so drawing and closing do nothing before that. Ordinary games take their
 * fields from gameSchema, vugraph ones from fixed schemas.
 */
import { deployment } from '../../base/deployment'
import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { User } from '../../core/users/user'
import { cancelEdit, type Editform, type EditSchema, edit as editForm } from '../../forms/tools'
import { flagOf, readText } from '../../gate/read'
import { construct, hide } from '../../runtime/kit/elements'
import { switchEditor } from './choice'
import { Draft, type DraftView, type EditStartReply, wordsOf } from './draft'
import { fieldOf } from './fields'
import { type CreateParams, entryPoints, tellNoSuchGame } from './opening'
import { buyinField, fieldNames, SHARED } from './params'
import { defaultStart, type Groups, groupValues, roundsAreIdle } from './request'
import { formField, gameSchema, VUGRAPH_BRIDGE, vugraphMatch } from './schema-params'

export { selectPaymodel } from './pay-windows'
export { ToureditNew as Touredit }
/**
 * The function open is hoisted and can be passed here, but the class it constructs is not yet
 * initialised at this point; entryPoints must therefore keep it for later and not call it while
 * the module loads.
 */
export const { create, clone, edit } = entryPoints(open)
export default edit

/** Bridge that is played elsewhere and shown here. */
export const createvugraphbridge = (params: CreateParams): Promise<void> =>
  create({ ...params, game: 'bridge', vugraph: true })
/**
 * The type is spread last, so it replaces one that the caller passes.
 */
export const createvugraphmatch = (params: CreateParams): Promise<void> =>
  createvugraphbridge({ ...params, type: 'match' })

export function open(reply: EditStartReply, waiting?: Editform): void {
  void new ToureditNew(reply).show(waiting)
}

/** The declarative editor: hands a schema to the shared form, and follows what happens there. */
class ToureditNew implements DraftView {
  /** The form's card; the window around it serves other forms later. */
  window = construct('')
  /**
   * The draft receives this view in the constructor, when the window is still a detached
   * placeholder.
   */
  private readonly draft: Draft
  private form: Editform | undefined
  /**
   * Remembers the last state drawn, so that the buttons are also enabled again in the one pass
   * after a block ends.
   */
  private wasBlocked = false

  constructor(reply: EditStartReply) {
    this.draft = new Draft(reply, this)
  }

  async show(waiting: Editform | undefined): Promise<void> {
    const { draft } = this
    const { reply, isTeams, tourid } = draft
    const isVugraph = flagOf(reply.vugraph)
    const game = isVugraph ? { phrase: undefined, schema: this.vugraphSchema() } : gameSchema(draft.game, reply)
    // A form that is already waiting has to be cancelled here, because the call that would have
    // filled it is never reached.
    if (!game) {
      if (waiting) cancelEdit(waiting)
      return tellNoSuchGame(draft.game)
    }
    const kind = isVugraph
      ? '. {Vugraph}'
      : markup` <span class="kind">· ${isTeams ? '{teamed}' : '{tournament}'}</span>`
    const back = markup`<button type="button" class="control switch" data-action="switch">{Backtooldinterface}</button>`
    await editForm(
      this.schema(game.schema, isVugraph),
      {
        values: this.startValues(),
        isBegun: draft.isBegun,
        title: markup`${draft.caption(game.phrase)}${kind}`,
        picture: isVugraph ? deployment.vugraphIcon : undefined,
        okbutton: tourid ? '{Change}' : '{Create}',
        cancelbutton: '{Cancel}',
        editable: wordsOf(reply.editable),
        noteditable: wordsOf(reply.noteditable),
        fieldNames,
        minWidth: '20em',
        ...(!isVugraph && { infoline: Draft.infoLine, statusline: back }),
        onchange: (_values, _target, form) => this.changed(form),
        // A click may land on an element inside the button, so the action is read from the nearest
        // enclosing button; elsewhere it is undefined and nothing happens.
        onclick: ({ target }) => this.clicked((target as Element).closest('button')?.dataset.action),
        ondefault: () => draft.submit(),
      },
      waiting,
    )
  }

  groups(): Groups {
    // Before the form has reported a change there are no values, and the groups come out empty.
    return groupValues(this.form?.liveValues() ?? {})
  }

  draw(): void {
    // The placeholder is not connected, and neither is a card that has left the page; both cases
    // end here.
    if (!this.window.isConnected) return
    const { draft } = this
    draft.drawInfo()
    this.form?.getLabel('common.rounds')?.classList.toggle('idle', roundsAreIdle(this.groups(), draft.isDemo))
    // Unblocked before and now: the buttons are left alone. Blocked before and free now: the code
    // goes on once and enables them.
    if (!draft.isBlocked && !this.wasBlocked) return
    this.wasBlocked = draft.isBlocked
    for (const button of this.window.querySelectorAll<HTMLButtonElement>('button[default], [data-action=switch]')) {
      button.disabled = draft.isBlocked
    }
  }

  close(): void {
    // The surrounding window is hidden only while this card is still in it, since otherwise it may
    // already show another form.
    if (this.form && this.window.isConnected) void hide(this.form.big)
  }

  private vugraphSchema(): EditSchema {
    const { type, playersclub } = this.draft.reply
    // This sets the team on User as a side effect, for matches and other vugraph games alike.
    User.setTeam(readText(playersclub))
    return type === 'match' ? vugraphMatch(readText(playersclub)) : VUGRAPH_BRIDGE
  }

  private schema(ofGame: EditSchema, isVugraph: boolean): EditSchema {
    const { team, isTeams, logo } = this.draft
    // Any missing condition makes this falsy, and spreading it below then adds no field.
    const buyin = env.ZENTOLA && team && !isVugraph && fieldOf('common.buyin', buyinField(team.currency ?? ''))
    // Later entries win: a game's schema can replace the shared fields above it. The default start
    // is turned from milliseconds into seconds; at 12:02 it is 12:30.
    return {
      'common.logo': { __datatype: 'picture', title: '', default: logo },
      'common.title': { type: 'input', title: '', placeholder: '{Title}', __maxlength: 80 },
      'common.startunixtime': {
        __datatype: 'unixtime',
        title: '{Startedat}',
        default: defaultStart(Date.now()) / 1000,
      },
      ...ofGame,
      ...(buyin && { buyin: formField(buyin) }),
      ...(isTeams && { 'teams.nplayers': formField(fieldOf('teams.nplayers', SHARED['teams.nplayers'])) }),
    }
  }

  private startValues(): object {
    const { draft } = this
    // The logo is taken out of the values because the schema supplies the draft's logo as the
    // field's default.
    const { logo: _logo, ...common } = draft.given.common
    // The whole reply goes first, so the two groups built from the draft replace its own.
    return {
      ...draft.reply,
      common: { ...common, boardtime: draft.held('common.boardtime') },
      conventions: { ...draft.given.conventions, debut: draft.held('conventions.debut') },
    }
  }

  /**
   * The form and its card must be stored before drawing, which reads both. The estimate runs on
   * its own, and the form does not wait for it.
   */
  private changed(form: Editform): void {
    this.form = form
    this.window = form.big.querySelector('.formcard')!
    this.window.classList.add('tourschema')
    this.draw()
    void this.draft.estimate()
  }

  private async clicked(action: string | undefined): Promise<void> {
    if (action === 'paymodel') await this.draft.explainModel()
    if (action !== 'switch') return
    // The draft is turned into a reply before the form is closed, so that the other editor can
    // start from it.
    const { asReply } = this.draft
    this.close()
    await switchEditor('old', asReply)
  }
}
