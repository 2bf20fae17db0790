/*
 * Builds the table's page from one piece of markup and offers its elements as fields, so that
 * other parts fill and show them without a search of their own. The field initialisers run first,
 * from top to bottom: the page is made, its places are looked up in it, and several controls are
 * made apart from it. The constructor then ties the game to the page and joins most of the loose
 * pieces to each other or to the operations row. Later calls settle where shared things stand,
 * such as activity icons, fast buttons and whatever is put into the kind's panel before that
 * exists.
 */
import { markup } from '../../base/markup'
import { isTestAudience } from '../../base/test-audience'
import { setLabel } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { autoHideEmpty } from '../../runtime/kit/auto-hide'
import { construct, html, makeVisible } from '../../runtime/kit/elements'
import { track } from '../../runtime/settings'
import type { Page } from '../../runtime/shell/page'
import type { Game } from '../game'

/**
 * The fields below look these elements up by class and take the first match in document order. A
 * renamed class, or an earlier element with the same one, therefore changes what a field holds:
 * `bid`, for instance, stands on the phase text as well as inside the contract block. Blocks that
 * depend on the state of the game begin with `display_none` and wait for another part to show
 * them.
 */
const frame = () => markup`<div class="playarea peektitle" data-noheader="1">
  <div class="commandzone" data-decides>
    <div class="tabletitle">
      <button class="game_navigation chip round" data-action="goback" data-help="table.back"
        title="{Leavetable}" aria-label="{Leavetable}">${icon('back')}</button>
      <div class="track_disconnected chip display_none" role="status">
        <span class="track_disconnected_text"></span><ozu-timer></ozu-timer>
      </div>
      <h1 class="tablename chip hide_disconnected hideempty"></h1>
      <div class="notifierplace"></div>
      <div class="iconset navi_icons display_none">
        <button class="rotate chip round display_none visible" data-visibleifplayer="0"
          title="{Rotate}" aria-label="{Rotate}">⇅</button>
      </div>
      <button class="tablemenu chip round" data-action="menu" aria-haspopup="menu"
        title="{Tablemenu}" aria-label="{Tablemenu}">${icon('more')}</button>
    </div>
    <div class="playzone">
      <div class="tableloading chip">{Loading}…</div>
      <div class="table_phase bid display_none"></div>
      <div class="postgamebrief sheet display_none">
        <button class="control close" data-action="hideparent" aria-label="{Close}">${icon('close')}</button>
        <div class="lastgameinfo"></div>
        <div class="nextgame hideempty" role="status"></div>
        <div class="buttons">
          <button class="playmore primary display_none" data-action="playmore">{Playagain}</button>
          <button class="say display_none" data-action="say" data-saycode="TFG">{Thanks}</button>
        </div>
      </div>
      <div class="gamebrief sheet display_none">
        <div class="settings hideempty"></div>
        <div class="conventions hideempty"></div>
        <div class="buttons">
          <button class="invite display_none" data-help="table.invite">{Invite}</button>
          <button class="sitrobots display_none" data-action="sitrobots" data-help="table.robots">{Robots}</button>
        </div>
        <div class="companies hideempty"></div>
        <button class="startgame primary display_none" data-action="startgame" data-help="table.start">{Startgame}</button>
      </div>
      <div class="pupils display_none">
        <button class="invitepupils chip display_none" data-help="teaching.invite">{Invitestudents}</button>
        <div class="strip display_none" data-help="teaching.pupils">
          <span class="pupilscount"></span>
          <button class="invitepupil chip round" data-help="teaching.addpupil" title="{Invite}"
            aria-label="{Invite}">${icon('add')}</button>
        </div>
        <div class="groups hideempty"></div>
      </div>
      <div class="centeredbuttons">
        <div class="bigstate goodbad display_none" role="status"></div>
        <div class="tourinfoline hideempty"></div>
        <button class="iamback primary display_none">👋 {Backtogame}</button>
      </div>
      <div class="activity_icons column display_none"></div>
      <button class="needsay claimposition chip display_none"></button>
      <button class="cube display_none"></button>
    </div>
    <div class="grossinfo display_none">
      <span class="history">{Nogameplayed}</span>
      <span class="queue"></span>
      <button class="chip display_none" data-name="wantplay">{Iwanttochallenge}</button>
    </div>
    <div class="controlzone">
      <div class="tvinfo chip display_none">${icon('video')}<span class="subtitle">{Delayedbroadcast}</span></div>
      <div class="adjustpanel display_none">
        <input name="adjustment" class="adjustment" aria-label="{Adjustment}">
        <button class="doadjust chip" data-name="doadjust">Ok</button>
        <button class="cancel chip" data-name="cancel">{Cancel}</button>
      </div>
      <div class="tdpanel display_none">
        <button class="skipboard chip" data-name="skipboard">{Skipdeal}</button>
        <button class="adjust chip" data-name="adjust">{Adjustment}</button>
      </div>
      <div class="teachingpanel display_none">
        <button class="tundo chip round" data-help="teaching.undo" title="{Undo}" aria-label="{Undo}">${icon('undo')}</button>
        <button class="tpause chip round" data-help="teaching.pause" title="{Pause}" aria-label="{Pause}">${icon('pause')}</button>
        <button class="tdeals chip" data-help="teaching.deals">{Deals}</button>
        <div class="teacherface hideempty" data-help="teaching.teacher"></div>
      </div>
    </div>
  </div>
  <div class="table_statusbar hidewhenminifyed">
    <div class="little_box display_none" tabindex="0"></div>
    <div class="statusline">
      <div class="statuscenter">
        <div class="contractblock clickable display_none">
          <span class="prognosis hideempty"></span><span class="bid suitcode display_none"></span>
          <span class="who hideempty"></span><span class="tricks hideempty"></span>
        </div>
      </div>
      <div class="iconset little_icons"><button class="scorebadge chip clickable hideempty"></button></div>
      <div class="operations" data-decides></div>
    </div>
  </div>
</div>`

/**
 * The name goes into the class attribute as it is, so 'ingame inquiry' gives two classes, and a
 * selector for `.ingame` matches both questions.
 */
const question = (name: string) =>
  html(
    markup`<div class="${name} display_none" role="group"><div class="caption hideempty"></div><div class="buttons"></div></div>`,
  )!

/** The table's page and the places in it. Who shows what there is the business of the other parts. */
export class Areas {
  /**
   * Has to stay the first field: initialisers run in the order they are written, and each `find`
   * below searches this element.
   */
  readonly playArea = html(frame()) as Page
  readonly commandZone = this.find('.commandzone')
  readonly titleBar = this.find('.tabletitle')
  readonly tableName = this.find('.tablename')
  readonly naviIcons = this.find('.navi_icons')
  /**
   * The template has no element for `notation`, so it stays undefined until somebody sets it;
   * `rotate` is there from the start.
   */
  readonly navi: { readonly rotate: HTMLElement; notation?: HTMLElement } = { rotate: this.find('.rotate') }

  readonly playZone = this.find('.playzone') as Page
  readonly phaseText = this.find('.table_phase')
  readonly postGameBrief = this.find('.postgamebrief')
  readonly gameBrief = this.find('.gamebrief')
  readonly pupils = this.find('.pupils')
  readonly centeredButtons = this.find('.centeredbuttons')
  readonly elbigstate = this.find('.bigstate')
  readonly inButton = this.find('.iamback')
  readonly activityIcons = this.find('.activity_icons')
  readonly cube = { button: this.find('.cube') }
  readonly grossInfo = this.find('.grossinfo')

  readonly controlZone = this.find('.controlzone')
  readonly tvInfo = this.find('.tvinfo')
  readonly adjustPanel = this.find('.adjustpanel')
  readonly tdPanel = this.find('.tdpanel')
  readonly teachingPanel = this.find('.teachingpanel')

  readonly statusBar = this.find('.table_statusbar')
  /**
   * The same element as the status bar under a second name: what is appended here lands after the
   * little box and the status line.
   */
  readonly chatParent = this.statusBar
  readonly littleBox = this.find('.little_box')
  readonly statusLine = this.find('.statusline')
  readonly contractBlock = this.find('.contractblock')
  readonly littleIcons = this.find('.little_icons')
  readonly scoreBadge = this.find('.scorebadge')
  readonly operations = this.find('.operations')

  /** A kind gives these their places. */
  readonly moveControls = construct('.movecontrols')
  /**
   * Two separate elements, so that an inquiry can be answered and hidden while the user's own
   * dialog stays open.
   */
  readonly dialog = question('ingame')
  readonly inquiry = question('ingame inquiry')
  readonly myGameTimer = construct('.timer.play_timer.running.mygametimer.display_none')
  readonly matchScore = {
    holder: construct('.matchscore_holder'),
    score0: construct('.score0.fade'),
    score1: construct('.score1.fade'),
  }

  readonly gameButtonsBar = construct('.fastbutton.gamebuttons')
  readonly giveupButton = html(markup`<button class="giveup chip round display_none">${icon('flag')}</button>`)!
  /**
   * The first two are loose until the constructor puts them into the operations row, while `say`
   * already has its place in the play zone. The three are therefore not neighbours on the page.
   */
  readonly buttons = {
    undo: html(markup`<button class="fastbutton undo chip round display_none">${icon('undo')}</button>`)!,
    oneaction: construct('button.fastbutton.oneaction.chip.display_none'),
    say: this.find('.needsay'),
  }

  /** The side panel shows the table's chat and little panels as its own. */
  panelServed = false
  private panel: HTMLElement | undefined
  /**
   * Holds what is added before the kind has a panel, in the order it came.
   */
  private readonly early = document.createDocumentFragment()
  /**
   * A set, so an icon that is added twice is still placed once; it also keeps the order in which
   * the icons came.
   */
  private readonly activities = new Set<HTMLElement>()
  /**
   * The last value given for each name, empty ones included; `setAttr` compares with it instead of
   * reading the page.
   */
  private readonly attributes = new Map<string, string>()

  constructor(private readonly game: Game) {
    const { playArea, buttons, giveupButton, matchScore } = this
    Object.assign(playArea.dataset, { item: game.item, swipeid: game.vgame.item })
    // The page and the play zone both carry the game, so code that starts from either element can
    // reach it.
    playArea.gameObject = playArea.classGame = this.playZone.classGame = game
    playArea.notifierPlace = this.find('.notifierplace')
    // Read once, while the table is built: a later change of the replay's options does not touch
    // this class.
    playArea.classList.toggle('inwindowreplay', this.inWindowReplay)
    track(playArea, 'card_deck')
    track(playArea, 'domino_deck')
    track(playArea, 'bg')
    setLabel(buttons.undo, '{Undo}')
    setLabel(giveupButton, '{Resign}')
    // The questions come first among the move controls. Their common holder is still outside the
    // page after this, until a kind places it.
    this.moveControls.append(this.dialog, this.inquiry)
    matchScore.holder.append(matchScore.score0, matchScore.score1)
    this.gameButtonsBar.append(construct('.gamename.hideempty'), giveupButton)
    this.operations.append(buttons.undo, buttons.oneaction, this.gameButtonsBar)
    // The constructor does not wait for the answer, so the table is usable before it is known; a
    // negative one leaves the status bar as it is.
    void isTestAudience().then(isIn => isIn && autoHideEmpty(this.statusBar))
  }

  /** The first element of the page that matches. */
  find(selector: string): HTMLElement {
    // The match is asserted and not checked: a selector that fits nothing yields null under the
    // type of an element. Controls that are made apart from the page, such as `.giveup`, can be
    // found only after they have been appended.
    return this.playArea.querySelector<HTMLElement>(selector)!
  }

  /**
   * Takes nothing but a real `true`: another truthy option, such as 1, does not count as a replay
   * in a window.
   */
  get inWindowReplay(): boolean {
    const { vgame } = this.game
    return vgame.isReplay && vgame.options.bigwindow === true
  }

  /** The kind's panel. What is put here before there is one moves into it. */
  get topPanel(): HTMLElement | DocumentFragment {
    // Ask for it at each use. A fragment that was kept from before the panel came is no longer
    // shown, and what is added to it waits for the next new panel.
    return this.panel ?? this.early
  }

  /** Whether it is a new one. */
  setTopPanel(panel: HTMLElement): boolean {
    // The same panel again changes nothing, so a caller can use the result to set up a panel just
    // once.
    if (panel === this.panel) return false
    this.panel = panel
    panel.classList.add('toppanel')
    // Appending a fragment moves its children out and leaves it empty. A later panel therefore
    // gets only what was gathered since; what went into the earlier one stays there.
    panel.append(this.early)
    return true
  }

  /**
   * Only names the place and moves nothing. When the wide bar comes or goes, or `panelServed`
   * changes, whoever placed the buttons has to ask again.
   */
  get fastButtonsParent(): HTMLElement {
    return this.game.screen.wideBarMode || this.panelServed ? this.playZone : this.operations
  }

  /**
   * Goes after the dialog and the inquiry, which the constructor put there first.
   */
  addMoveElement(element: Element): void {
    this.moveControls.append(element)
  }

  addActivityIcon(element: HTMLElement): void {
    this.activities.add(element)
    this.placeActivityIcons()
  }

  /**
   * The icon has to leave the set before the icons are placed again: once removed it has no
   * parent, which differs from the home, so a remembered icon would be appended anew.
   */
  removeActivityIcon(element: HTMLElement): void {
    this.activities.delete(element)
    element.remove()
    this.placeActivityIcons()
  }

  /**
   * To be called again after `panelServed` has changed, since that is a plain field that moves
   * nothing by itself. Icons that are already at home are skipped and keep their place.
   */
  placeActivityIcons(): void {
    const home = this.panelServed ? this.activityIcons : this.littleIcons
    for (const element of this.activities) if (element.parentElement !== home) home.append(element)
    // The count serves as the condition. When the icons live among the little icons, this column
    // is empty, 0 hides it, and no bare box is left in the play zone.
    void makeVisible(this.activityIcons, this.activityIcons.childElementCount)
  }

  /** Writes the attribute on every element whose `data-track` names it; true when the value is a new one. */
  setAttr(name: string, value: string): boolean {
    // The first call for a name passes even with an empty value, because undefined is not ''. A
    // repeated value ends here, so an element that joined the page in between does not get the
    // attribute until the value changes.
    if (this.attributes.get(name) === value) return false
    this.attributes.set(name, value)
    // `~=` compares whole words of a list parted by spaces: `data-track="bg state"` is found for
    // 'bg' but not for 'b'. The name is escaped because it becomes part of the selector. The
    // search covers what is inside the page, not the page's own element.
    for (const element of this.playArea.querySelectorAll(`[data-track~="${CSS.escape(name)}"]`)) {
      // An empty value takes the attribute away, so that a style for its mere presence stops
      // applying too.
      if (value) element.setAttribute(name, value)
      else element.removeAttribute(name)
    }
    return true
  }

  /**
   * The event starts at the page's own element: listeners there hear it, and those further out if
   * it bubbles, but not those on elements inside.
   */
  dispatchEvent(event: Event): void {
    this.playArea.dispatchEvent(event)
  }
}
