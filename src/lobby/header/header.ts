/*
 * Draws the bar of the lobby and keeps it in step with the title in view. A title comes from the
 * `settitle` event, from `env.pendingHeaderTitle` or from the data attributes; `setheader` keeps
 * it in `def`, draws it, and then settles the back button and the landing look. The user's own
 * block is a `Myself`, which is told by `checkBack` how much room it has. Everything inside is
 * made by `build`, which may run before the element is in the page.
 */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { textOf } from '../../gate/read'
import { wsGate } from '../../gate/ws-gate'
import { setContent, setLabel } from '../../lang/phrases'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { goBack } from '../../runtime/history'
import { icon } from '../../runtime/icons'
import { autofit, construct } from '../../runtime/kit/elements'
import { playSound } from '../../runtime/sounds'
import { Myself } from './myself'
import { isRootTitle, plannedTime, readTitle, type TitleRecord } from './title'

declare module '../../base/bus' {
  interface BusEvents {
    /** A click on the bar beside its controls. */
    headclick: { title: TitleRecord; event: MouseEvent }
  }
}
declare global {
  interface HTMLElementTagNameMap {
    'ozu-header': OzuHeader
  }
}

const TITLE_SIZE = 40
/**
 * Clicks on or inside these do not fire `headclick`.
 */
const CONTROLS = 'a, button, input, [data-action], [data-execute], .control'

/** The bar over the lobby: the way back, the name of what is in view, and the user's own block. */
class OzuHeader extends HTMLElement {
  static readonly observedAttributes = ['data-id', 'data-caption', 'data-title', 'data-picture']

  /** The last title given. */
  def: unknown
  private parts: ReturnType<typeof buildParts> | undefined
  private myself: Myself | undefined
  /**
   * Called without a title, `setheader` falls back on the kept one, so this redraws what is known.
   */
  private readonly titleAgain = () => this.setheader()

  connectedCallback(): void {
    this.build()
    // The lobby's header is a part of its page; that of the page router stands over all pages.
    if (env.ROUTING) this.role = 'banner'
    Bus.delay(this.titleAgain)
  }

  attributeChangedCallback(): void {
    Bus.delay(this.titleAgain)
  }

  /** Makes the inside, once; whoever wants parts of it before it is in the page asks for it. */
  build(): void {
    // `makeHeader` builds before insertion and `connectedCallback` asks again at each insertion;
    // without this check the parts and listeners would be doubled.
    if (this.parts) return
    this.def ??= env.pendingHeaderTitle
    this.parts = buildParts(this)
    this.myself = new Myself(this.parts.wrap)
    this.parts.back.onclick = () => void goBack()
    this.addEventListener('click', event => this.clicked(event))
    Bus.on('settitle', title => this.setheader(title))
    Bus.on(['landingscroll', 'sessionchanged'], () => this.checkLandScroll())
  }

  private setheader(given?: unknown): void {
    if (!this.isConnected || !this.parts) return
    const { id, caption, title: own, picture } = this.dataset
    const fromData = id || caption || own ? { id, itemid: id, title: own ?? caption, picture } : undefined
    // A title just given wins over the kept one, and the data attributes count while neither
    // exists.
    this.def = given ?? this.def ?? fromData
    if (this.def === undefined) return
    log(`header: setheader ${JSON.stringify(this.def)}`)
    const title = readTitle(this.def)
    // A title that is plain text is written as it is; a record is drawn with picture and second
    // line. Both pass through `readTitle`, because the back button needs the record form.
    if (textOf(this.def) === undefined) this.drawTitle(title)
    else setContent(this.parts.title, textOf(this.def))
    this.checkBack(title)
    this.checkLandScroll()
  }

  private drawTitle(title: TitleRecord): void {
    const { parts } = this
    if (!parts) return
    // A record may come before its name is known; a placeholder then holds the spot until a later
    // call brings the name.
    const isComing = !title.title && !title.titleFull
    parts.title.classList.toggle('coming', isComing)
    if (isComing) {
      setContent(parts.title, markup`<span class="skeleton"></span>`)
      return
    }
    const planned = plannedTime(title)
    // For something planned no club is looked up, so the name and picture come from the title
    // record and its time takes the line below.
    const club = planned ? undefined : User.get(title.itemid)
    const name = title.titleFull ?? title.title
    // With `||` an empty picture falls through to the next source, and if all are empty
    // `nopicture` is set.
    const picture = club?.getPicture || title.picture || title.icon
    setContent(
      parts.title,
      fillPlayerHTML(
        {
          id: club?.id,
          itemid: title.itemid,
          getShowName: club?.getShowName,
          title: name,
          picture,
        },
        {
          type: 'logo',
          nopicture: !picture,
          size: TITLE_SIZE,
          noinfo: true,
          nozoom: true,
          undername: planned || this.companyOf(title, club),
        },
      ),
    )
    autofit(parts.title.querySelector<HTMLElement>('.username'))
  }

  /** How many a club has, or are in the room now; the numbers follow their records. */
  private companyOf({ itemid = '', members: given, type }: TitleRecord, club: User | undefined) {
    // A given count of 0 is kept by `??`, and a club count that is missing or no number becomes 0;
    // both lead on to the people present.
    const members = given ?? (Number(club?.members) || 0)
    if (members > 0) {
      return markup`<span data-name="${itemid}.members">${members}</span> {player_num:${members}}`
    }
    if (type === 'my') return ''
    const here = textOf(wsGate.get(`${itemid}.plrs`)) ?? ''
    // A count of "0" is shown as blank, but the span stays so that its `data-name` can still be
    // followed.
    return markup`<span class="here"><span data-name="${itemid}.plrs">${here === '0' ? '' : here}</span> <span>{herenow}</span></span>`
  }

  private checkBack(title: TitleRecord): void {
    const { parts, myself } = this
    if (!parts || !myself) return
    const isRoot = isRootTitle(title)
    const hasWay = this.dataset.back !== undefined || core.way.length > 0
    // The first test is needed because a title without location would otherwise equal a root that
    // is not set either, and pass for home.
    const isHome = title.location !== undefined && title.location === env.domainData?.root
    // Two rules: with `OZVENA` the button needs somewhere to go back to and a place other than
    // home; without it, any title that is not the root will do.
    const isShown = env.OZVENA ? hasWay && !isHome : !isRoot
    if (!env.OZVENA) env.atRoot = isRoot
    parts.back.classList.toggle('away', !isShown)
    // `inert` takes the button out of reach of clicks and focus while it still holds its place;
    // with `OZVENA` it is removed from the layout as well.
    parts.back.inert = !isShown
    parts.back.hidden = env.OZVENA && !isShown
    // The block hides the user's picture when a club's title and the back button stand together,
    // so it must hear of the button's state after that is decided.
    myself.place({
      isClub: Boolean(title.team) || title.type === 'team',
      isTour: title.type === 'tour',
      hasBack: isShown,
    })
  }

  /** Over a landing page the bar is a part of its picture until the page is scrolled. */
  checkLandScroll(): void {
    const land = document.getElementById('land')
    if (!land) return
    const isShown = !land.hidden
    this.classList.toggle('onland', isShown)
    // Off only while the landing page is shown and scrolled: at `scrollTop` 0 both classes are
    // set, at 120 just `onland`.
    this.classList.toggle('seethrough', !isShown || land.scrollTop === 0)
  }

  private clicked(event: MouseEvent): void {
    const target = event.target as Element
    if (env.OZVENA && target instanceof HTMLImageElement && target.src.includes('tuvalk')) playSound('meou')
    // `closest` also catches a click on an icon inside a button, where the target is not the
    // button itself.
    if (!target.closest(CONTROLS)) Bus.fire('headclick', { title: readTitle(this.def), event })
  }
}

/**
 * The parts are appended in the order they are made, so moving a line here moves the part in the
 * bar. The tracker is not returned because the header does not touch it again.
 */
function buildParts(header: HTMLElement) {
  const left = construct('.left', header)
  const back = construct('button.control.back', left)
  setLabel(back, '{Back}', 'aria-label')
  setContent(back, icon('back'))
  const title = construct('.headtitle[role=heading][aria-level=1]', left)
  const tracker = construct('.track_disconnected.display_none.flexline', left)
  tracker.append(document.createElement('ozu-timer'))
  construct('span.track_disconnected_text', tracker)
  const wrap = construct('.myselfwrap', header)
  return { back, title, wrap }
}

customElements.define('ozu-header', OzuHeader)

/**
 * The element must be registered before this runs, since an unregistered tag would give a plain
 * element without `build`. Building here makes the user's block exist before the bar is inserted.
 */
export function makeHeader(): OzuHeader {
  const header = document.createElement('ozu-header')
  header.build()
  return header
}
