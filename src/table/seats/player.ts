/*
 * Keeps the state of one seat and draws it on the elements that the base class makes. Seat strings
 * come in through setUid and setSecret. Both lead to refreshIdentity, which turns the text in
 * force into one occupant record, and drawOccupant then redraws what depends on it. The getters
 * for person, name and reservation read that record, so they change together. The other setters
 * each take one thing told about the seat, such as clock, bid, score or chat, and several finish
 * with checkAvatarSize, because what is shown decides whether the face takes room. Delayed hiding
 * runs on the game's scope and clock.
 */
import { env } from '../../base/env'
import { asWritten, markup } from '../../base/markup'
import { media } from '../../base/read-env'
import type { End, Scope } from '../../base/scope'
import type { User } from '../../core/users/user'
import { innerFields } from '../../gate/protocol/command-line'
import { isMe } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import type { AnonymousPlayer } from '../../lobby/tables/seat-string'
import { seatColor } from '../../runtime/badges/colors'
import { construct, hide, isVisible, makeVisible, show } from '../../runtime/kit/elements'
import { markButton } from '../../runtime/kit/made-button'
import { Timer } from '../clocks/timer'
import type { Game } from '../game'
import { Badges } from './badges'
import { NOBODY, type Occupant, occupantOf } from './occupant'
import { ARROWS, isCentral, type Position } from './positions'
import { SeatElements } from './seat-elements'
import { listenToSeat } from './seat-input'

/**
 * Text is kept as it came, because '0' and '+0' are shown by other rules than the number 0.
 */
type Count = number | string | undefined

/**
 * When the clock shows, by the game's module. Modules that are not listed get '30sec' in
 * chooseClock.
 */
const CLOCKS: Readonly<Record<string, string>> = { board: 'always', poker: 'running' }
const NEWS_MS = 4000
const CHAT_MS = 3000

/** One seat of a table, with all that it shows. It keeps its elements whoever comes and goes. */
export class Player extends SeatElements {
  readonly timer: Timer
  readonly eltimer: HTMLElement
  /** The id that the service told this user alone; it holds against the public seat string. */
  secret: string | undefined
  mine = false
  sidename = ''
  position: Position | undefined
  /** For the colours of anonymous players; 0: none. */
  ratingValue = 0
  score: Count = 0
  cash: Count
  reward = ''
  bid = ''
  /**
   * The last plain text of each small object by name, without its style prefix, and under 'tricks'
   * the points or else the count.
   */
  readonly values = new Map<string, string>()
  /** Ends when somebody else sits here, or nobody. */
  stay: Scope
  /**
   * Replaced as a whole by refreshIdentity and never changed in place, so the getters below cannot
   * mix two people.
   */
  private occupant: Occupant = NOBODY
  /**
   * Undefined until the first setUid; without a secret, refreshIdentity does nothing until then.
   */
  private seatString: string | undefined
  /**
   * Remembered even while no badge shows it, so that drawOccupant can paint it once the person
   * becomes hidden.
   */
  private colour: string | undefined
  private closedCount: HTMLElement | undefined
  /**
   * Cancels the pending hiding of the score, if there is one.
   */
  private stopScore: End | undefined
  private readonly badges: Badges
  /**
   * The chat lines now at the seat, oldest first, as a Set keeps the order of insertion.
   */
  private readonly messages = new Set<string>()

  constructor(
    readonly game: Game,
    place: number,
  ) {
    // The order matters: the base class makes the elements, the badges need the avatar, and
    // putAllTo moves the timer's element, so the timer must exist by then.
    super(place)
    this.stay = game.scope.child()
    this.badges = new Badges(this.elavatar)
    this.timer = new Timer({ stopwatch: true, game, place, rung: { yellow: 30_000, red: 10_000 } })
    this.eltimer = this.timer.holder!
    this.eltimer.classList.add('bgborder', 'play_timer', 'hidereplay')
    this.chooseClock()
    listenToSeat(this)
    this.putAllTo(this.elavatar)
  }

  // ---- Who it is

  get uid(): string | undefined {
    return this.occupant.uid
  }
  get user(): User | undefined {
    return this.occupant.user
  }
  get anon(): AnonymousPlayer | undefined {
    return this.occupant.anon
  }
  get reserved(): string | undefined {
    return this.occupant.reserved
  }
  get invited(): boolean {
    return this.occupant.invited ?? false
  }
  get showName(): string {
    return this.occupant.showName
  }
  get nick(): string {
    return this.occupant.nick
  }
  get hiddenIdentity(): boolean {
    return this.occupant.hidden ?? false
  }
  /** It is free, or kept for the user. */
  get sitavail(): boolean {
    return this.occupant.kind === 'free' || isMe(this.reserved)
  }
  get isme(): boolean {
    return this.game.seats.myPlace === this.place
  }
  /** What stands for a name that the user may not know. */
  get hiddenName(): string {
    return this.isRobot ? '{Robot}' : '{Anonymous}'
  }
  get isRobot(): boolean {
    return Boolean(this.user?.isrobot || this.anon?.robot)
  }
  get canManageSit(): boolean {
    return this.game.roles.isFounder && (this.reserved !== undefined || this.occupant.kind === 'free')
  }
  get orientation(): 'center' | 'side' | undefined {
    return this.position && (isCentral(this.position) ? 'center' : 'side')
  }

  setUid(text: string): void {
    // A seat that is free or absent has nobody to keep secret. Any other public string leaves the
    // secret in force, so "?1:::::" after a secret "7" still shows person 7.
    if (text === '*' || text === '-') this.secret = undefined
    this.seatString = text
    this.refreshIdentity()
  }

  /** Whether it is another id than before. */
  setSecret(id: string): boolean {
    if ((id || undefined) === this.secret) return false
    this.secret = id || undefined
    this.refreshIdentity()
    return true
  }

  /**
   * The secret wins over the public string. This may run again for the same person, for instance
   * when only the rating in the string changed, and then it just redraws.
   */
  refreshIdentity(): void {
    const text = this.secret ?? this.seatString
    if (text === undefined) return
    const former = this.uid
    this.occupant = occupantOf(text, this.game.info.gameInfo.official)
    // Only another uid ends the stay. A person who takes the seat kept for them has the same uid
    // before and after, so what hangs on the stay lives on. The occupant is already the new one
    // here, which resetRating relies on.
    if (this.uid !== former) {
      this.resetRating()
      this.stay.end()
      this.stay = this.game.scope.child()
    }
    this.drawOccupant()
  }

  private drawOccupant(): void {
    const { kind, user, uid, nick, isYou, nameField, region, hidden, reserved } = this.occupant
    const { elavatar, elnickText, elPerson, elbox } = this
    // For a hidden person the record may still hold the user, so everything below that could tell
    // who it is goes by this value instead.
    const known = hidden ? undefined : user
    // The nick is a person's own text and goes through asWritten, while the two phrases in braces
    // are meant to be translated.
    setContent(elnickText, isYou ? '{You}' : hidden ? this.hiddenName : asWritten(nick))
    markButton(elnickText, known !== undefined)
    // Names the record field that the text follows, as "<itemid>.firstname". It is empty when the
    // seat shows "You", a hidden name or nobody.
    elnickText.dataset.name = known && nameField ? `${known.itemid}.${nameField}` : ''
    this.elregion.textContent = region ?? ''
    void makeVisible(this.elnick, known || hidden || kind === 'guest')
    elPerson.dataset.id = known?.id ?? ''
    void makeVisible(elPerson, known)
    Object.assign(elavatar.dataset, { uin: uid ?? '0', seat: kind })
    elavatar.classList.toggle('empty', kind === 'guest')
    elavatar.classList.toggle('reserved', reserved !== undefined)
    if (known) elbox.dataset.origin = `user_${known.id}`
    else delete elbox.dataset.origin
    // These four read the new occupant: the colour badge depends on hidden, the presence and media
    // marks on the user, and the avatar's size on the name.
    this.setSeatColor(this.colour)
    this.updatePresence()
    this.checkMediaIcon()
    this.checkAvatarSize()
  }

  setMine(mine: boolean): void {
    this.mine = mine
    // The class marks the avatar alone; the attribute goes on every element the seat has made so
    // far, and elements made later do not get it.
    this.elavatar.classList.toggle('mine', mine)
    if (mine) this.setAttribute('mine', '1')
    else this.removeAttribute('mine')
  }

  setSeatColor(colour: string | undefined): void {
    this.colour = colour
    // Only a hidden identity has the coloured figure. Without a given colour one is derived from
    // the uid, which for an anonymous player is the whole seat string.
    const seatman = this.badges.set('seatman', this.hiddenIdentity)
    if (seatman) seatman.style.backgroundColor = colour || seatColor(this.uid ?? '')
  }

  // ---- What may be done with it

  /** A free seat of this table is the user's to take. */
  private get isOffered(): boolean {
    const { seats, roles, info } = this.game
    // Whoever has a seat kept is offered that one alone; everybody else is offered seats while the
    // table is playable and they do not operate it.
    return seats.myreservation >= 0 ? isMe(this.reserved) : info.isPlayable && !roles.canOperate
  }

  /** The user may sit down here. */
  get offersSeat(): boolean {
    return this.sitavail && this.isOffered && !this.game.info.istv
  }

  /** The sit button, the outline of a missing person, and the founder's and the teacher's handles. */
  check(): void {
    const { seats, roles, info, sitting, isSolo } = this.game
    const { elsitin, elPerson, user, reserved, isOffered } = this
    const holdsSeat = seats.myreservation >= 0
    const isKeptForMe = holdsSeat && isMe(reserved)
    // With a reservation the button works for the founder or on the kept seat; without one, for
    // those who do not operate the table. A button can thus be visible and still disabled.
    const isUsable = info.isPlayable && (holdsSeat ? roles.isFounder || isKeptForMe : !roles.canOperate)
    void makeVisible(elsitin, !info.istv && ((this.sitavail && !this.uid) || isKeptForMe))
    setContent(elsitin, isOffered ? `${sitting.isCameraRequired ? '📹 ' : ''}{Sit}` : '')
    elsitin.classList.toggle('importantsize', seats.maxPlayers <= 2)
    elsitin.classList.toggle('disabled', !isUsable)
    elsitin.classList.toggle('mine', isKeptForMe)
    elsitin.classList.toggle('primary', isOffered && isUsable && !seats.isRealPlayer)

    const isPupil = env.OZVENA && info.isteaching && !isSolo && !roles.checkTeacher(user?.id)
    if (isPupil) elPerson.dataset.placeholder = 'student'
    else delete elPerson.dataset.placeholder
    // With a user or an anonymous player, drawOccupant has already decided about this element.
    // Here it is only the outline of an empty place, left out where the sit button is offered
    // instead.
    if (!user && !this.anon) {
      void makeVisible(
        elPerson,
        !isOffered && (roles.canOperate || roles.isFounder || seats.isShowingAvatar(this.place)),
      )
    }
    void makeVisible(this.elremovebutton, reserved && this.canManageSit)
    this.elavatar.draggable = roles.isTeacher && Boolean(user || reserved)
    this.elavatar.classList.toggle('draggable', this.elavatar.draggable)
    this.checkAvatarSize()
  }

  removePlayer(): void {
    // A free seat can be managed too but has no user, so in effect this removes the person a seat
    // is kept for.
    if (this.canManageSit && this.user)
      void this.game.commands.send('removeplayer', innerFields({ place: this.place, user: this.uid }))
  }

  // ---- Where it stands

  setPosAttr(position: Position): void {
    this.position = position
    this.elarrow.textContent = ARROWS[position]
    this.checkAvatarSize()
  }

  /** Moves the seat's small things into `box`, and what stands out from the seat into `holder`. */
  putAllTo(box: HTMLElement = this.elbox, holder: HTMLElement = this.elavatar): void {
    // createInfo appends to this box, so small texts made later land beside those moved here.
    this.lastHolder = box
    // Only texts made by createInfo carry this type; the fixed elements are moved by name.
    const infos = this.objects.filter(({ dataset }) => dataset.ptype === 'info')
    box.append(...infos, this.elscore, this.elcolorbox, this.elstate, this.eltricks, this.eltimer)
    this.elavatar.append(this.elnick, this.elmsg)
    holder.append(this.elbubble, this.elbid, this.elarrow, this.elsitin)
  }

  /** Whether the face shows, and takes room from the cards. */
  checkAvatarSize(): void {
    const { seats, info, hands, areas } = this.game
    // "-" means that the table has no such seat, unless a secret id says that somebody is there.
    const isNoSeat = this.seatString === '-' && !this.secret
    const isShown =
      !isNoSeat &&
      (seats.isShowingAvatar(this.place) ||
        this.sitavail ||
        isVisible(this.elstate) ||
        (!seats.noNames && Boolean(this.showName || this.user)) ||
        (info.isteaching && hands.isnocardsyet))
    void makeVisible(this.elavatar, isShown)
    // Without a position there is no side whose share of the room could be set; setPosAttr calls
    // this again once it is known.
    if (!this.position) return
    areas.playZone.style.setProperty(`--avatar-coeff-${this.position}`, isShown ? '1' : '0')
    this.elbox.classList.toggle('invisible', !isShown)
  }

  // ---- Clock, turn and bid

  chooseClock(): void {
    this.timer.setOptions({ visibility: CLOCKS[this.game.module ?? ''] ?? '30sec' })
  }

  /** "![5]-1767000090": the mark of a running addon, the addon's seconds, and a moment to count to, or ms that stand. */
  setTimer(text: string | undefined): void {
    const { timer } = this
    // Every part is optional, so the pattern matches any text and the "!" after it holds.
    // "![5]-1767000090" gives alarm "!", addon 5, sign "-" and the moment 1767000090. "45000" has
    // no sign and is set as time left that stands.
    const [, alarm, addon, sign, value] = /^(!)?(?:\[(\d*)\])?([+-])?(\d*)/.exec(text ?? '')!
    timer.addonSec = Number(addon) || 0
    timer.runningAddon = alarm !== undefined
    if (!text) timer.hide()
    else if (sign) timer.set(Number(value), sign)
    else timer.setLeft(Number(value))
    timer.setAlarm(alarm !== undefined)
    // The warning of low time is for the user's own clock, and only while it counts.
    if (sign && this.isme) timer.setLowTimeAlert()
  }

  stopTimer(): void {
    this.timer.sleep()
  }

  /** Stays while the arrow makes way for the bidding box. */
  markTurn(on: boolean): void {
    for (const element of [this.elbox, this.elavatar]) element.classList.toggle('onturn', on && this.mayHaveTurn)
  }

  private get mayHaveTurn(): boolean {
    // Once a game is under way any seat may have the turn; before that, only one with a known user
    // record.
    const { gameState } = this.game.phase
    return (gameState !== '' && gameState !== 'notstarted') || this.user !== undefined
  }

  showArrow(on: boolean): void {
    const isShown = on && this.mayHaveTurn
    this.elarrow.classList.toggle('hideinnarrow', this.game.info.isbridge)
    // Asking for a new layout is left for real changes. The class above is set first, as it must
    // follow the game even when the arrow stays as it is.
    if (isShown === isVisible(this.elarrow)) return
    void makeVisible(this.elarrow, isShown)
    this.game.watcher.call('layout:request', 'arrow')
  }

  hideArrow(): void {
    this.showArrow(false)
  }

  /** Whether it is another bid than before. */
  setBid(code = ''): boolean {
    // Telling the same bid again changes nothing, and the caller learns that from the result.
    if (code === this.bid) return false
    this.bid = code
    this.game.contracts.setContract(this.elbid, code)
    // An emptied plate keeps its size, because the old text may still be fading out. "X" and "XX"
    // are written large, "h1" is not.
    if (code) this.elbid.classList.toggle('doublefontsize', code.length === 1 || code === 'XX')
    this.game.ext.auction_center?.setLastBidExplain?.(this.place, true)
    this.checkAvatarSize()
    return true
  }

  // ---- Texts and numbers

  /** A small text by its name: "bad:{pass}" has a style, and "?Hello" in a bubble is for the others only. */
  setObject(name: string, value = ''): void {
    const isForOthers = (name === 'bubble' || name === 'bid') && value.startsWith('?')
    // On the user's own seat such a text becomes empty, so "?Hello" shows nothing there and
    // "Hello" elsewhere.
    const said = isForOthers ? (this.isme ? '' : value.slice(1)) : value
    // A style must be one word right before the colon: "bad:{pass}" splits, "At 12:30" has a space
    // in front and stays whole. A leading colon means no style, so ":Note:hello" shows
    // "Note:hello".
    const [, style, text = said] = /^((?:[a-z_]\w*)?):(.+)$/is.exec(said) ?? []
    const element = this.elements[name] ?? this.createInfo(name)
    this.values.set(name, text)
    // Shortened on the plate only; getValue still gives the full word.
    const isHalf = name === 'state' && text === 'halfwhist' && media('mediaNarrow').matches
    this.game.contracts.setContract(element, isHalf ? '½' : text)
    // Left alone for an empty text, so that a plate does not lose its style while it goes.
    if (text) element.dataset.textstyle = style || (text.toLowerCase() === '{drawoffer}' ? 'good' : '')
    // Measured on what the plate now shows, not on the code that was given.
    element.dataset.short = element.textContent.length < 4 ? '1' : '0'
    this.checkAvatarSize()
  }

  getValue(name: string): string | undefined {
    return this.values.get(name)
  }

  setScore(value: Count, ms?: number): void {
    this.score = value
    this.elscore.textContent = String(value ?? '')
    this.elscore.setAttribute('sign', Number(value) > 0 ? 'positive' : Number(value) < 0 ? 'negative' : '')
    // The string '0' is truthy and shows, while the number 0, an empty value and '+0' hide the
    // score.
    this.showScore(Boolean(value) && value !== '+0', '', ms)
  }

  /** A change of the score, shown for a moment. */
  updateScore(text: string | undefined, style = ''): void {
    // The stored score stays as it was; only the text on the element changes, and it is hidden
    // after NEWS_MS.
    if (!text) return
    setContent(this.elscore, text)
    this.showScore(true, style, NEWS_MS)
  }

  private showScore(on: boolean, style: string, ms: number | undefined): void {
    const { scope, clock } = this.game
    // Without this, the timer of an earlier score would hide the one shown now.
    this.stopScore?.()
    this.elscore.dataset.textstyle = style
    void makeVisible(this.elscore, on)
    if (on && ms) this.stopScore = scope.after(clock, ms, () => void hide(this.elscore))
  }

  setMatchScore(text: Count): void {
    this.elmatchscore.textContent = this.elmscore.textContent = String(text ?? '')
  }

  /** Only poker gives it a place. */
  get elcash(): HTMLElement {
    // Made at the first use; create() enters it in elements, so the next call finds the same one.
    return this.elements.cash ?? this.create('cash hideempty')
  }

  setCash(value: Count): void {
    this.cash = value
    this.elcash.textContent = String(value ?? '')
  }

  setReward(value = ''): void {
    this.reward = value
    this.badges.set('reward', value)
  }

  /** Only what the seat's own text says of it. */
  resetRating(): void {
    // Called after a change of person. A robot's rating is shown but counts as 0 in ratingValue,
    // so it gives no colour.
    const rating = this.anon?.rating ?? 0
    this.ratingValue = this.isRobot ? 0 : rating
    this.elrating.textContent = rating ? String(rating) : ''
  }

  /** "1510", or with a rank before it: "3:1510". */
  setRating(gameId: string, value: string): void {
    if (this.occupant.kind === 'free') return
    // Without a colon indexOf gives -1 and the slice starts at 0, so "1510" stays whole; "3:1510"
    // is cut after the colon. The user record gets the value with its rank.
    const rating = value.slice(value.indexOf(':') + 1)
    this.elrating.textContent = rating
    this.ratingValue = (!this.isRobot && Number(rating)) || 0
    this.user?.setRating(gameId, value)
  }

  /** The tricks as a little stack of backs, or their points. */
  setTricks(given: Count | readonly [Count, Count?], givenPoints?: Count): void {
    // Takes a count with points, or both as a pair. A count of 3 alone shows "3" on 2 backs; [2,
    // 15] shows "15" on none. Points of "?" are written but still leave the backs.
    const [count, points] = typeof given === 'object' ? given : [given, givenPoints]
    const tricks = Number(count) || 0
    const text = String(points ?? (tricks || ''))
    const hasPoints = points !== undefined && points !== '' && points !== '?'
    this.values.set('tricks', String(points ?? count ?? ''))
    Object.assign(this.eltricks.dataset, { points: points ?? '', backs: hasPoints ? 0 : Math.min(tricks, 2) })
    this.tricksCount.textContent = text
    this.eltricks.classList.toggle('clickable', hasPoints && this.eltricks.onclick !== null)
    // The count decides, not the points: with no tricks the stack is hidden whatever points came.
    void makeVisible(this.eltricks, tricks > 0)
  }

  /** The count of closed cards; cards that fly to the seat aim at it. */
  get getCC(): HTMLElement {
    // Built at the first use and not through create(), so the seat's hide() and setAttribute() do
    // not reach it.
    return (this.closedCount ??= construct('.play_cclosed.display_none', this.elbox))
  }

  setClosedCount(count: number): void {
    this.getCC.textContent = String(count)
    void makeVisible(this.getCC, count > 0)
  }

  setFigCount(count: Count): void {
    this.elcolorbox.textContent = String(count ?? '')
  }

  // ---- Badges and chat

  setNoChat(on: boolean): void {
    this.badges.set('nochat', on)
  }

  checkMediaIcon(): void {
    const sends = this.user && this.game.around.mediaOf?.(this.user.id)
    this.badges.set('media', sends && (sends === 'video' ? '📹' : '🎤'))
  }

  updatePresence(): void {
    const { presence, robotPlays, outs } = this.game.seats
    const { reserved, place, badges } = this
    const isHuman = this.user !== undefined && !reserved && !this.isRobot
    const isPlayedFor = isHuman && robotPlays.includes(place)
    // A kept seat shows the presence of the person it is kept for; a seat that a robot plays for
    // shows none.
    const code = reserved || (isHuman && !isPlayedFor) ? presence[place] : ''
    // Each bit of outs is a seat: 5 is binary 101 and marks seats 0 and 2 as away.
    const isAway = isHuman && !isPlayedFor && (code === 'a' || (outs & (1 << place)) !== 0)
    badges.set('presence', reserved ? '{Seat_reserved}' : isAway && '{Seat_away}')
    badges.set('disconnected', code === 'd')
    badges.set('robot', isPlayedFor)
  }

  /** Shows a line of the chat at the seat for a while. */
  showChat(text: string, ms = CHAT_MS): void {
    // A line that is still showing is not added twice, and its time is not prolonged.
    if (this.messages.has(text)) return
    this.messages.add(text)
    this.drawChat()
    // Each line has its own time, so a later one stays when an earlier one goes.
    this.game.scope.after(this.game.clock, ms, () => {
      this.messages.delete(text)
      this.drawChat()
    })
  }

  private drawChat(): void {
    const { elmsg, messages } = this
    this.elbox.classList.toggle('talking', messages.size > 0)
    if (messages.size === 0) return void hide(elmsg)
    // The lines are put in as values of the markup template, so tags in them appear as text; the
    // only element between them is the line break.
    setContent(elmsg, markup`${[...messages].map((line, index) => markup`${index > 0 && markup`<br>`}${line}`)}`)
    void show(elmsg)
    this.game.kind.placeMsg?.(this)
  }
}
