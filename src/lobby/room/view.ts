import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log, petitionUrls } from '../../base/log'
import { coreParams } from '../../base/params'
import { fillSlot } from '../../base/slots'
import { stored, tabStored } from '../../base/storage'
import { setBack } from '../../core/places/back'
import { setLocation } from '../../core/places/location'
import { homeRoom, toRoute } from '../../core/places/routes'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { construct, makeVisible } from '../../runtime/kit/elements'
import { toast } from '../../runtime/kit/windows'
import { tellReports } from '../../runtime/reports/facts'
import type { Page } from '../../runtime/shell/page'
import type { Manager } from '../manager/manager'
import { ClubLine } from './club-line'
import { Clubs } from './clubs'
import { Controls } from './controls'
import { Doors } from './doors'
import { prefixMe } from './ids'
import { checkMyDoor } from './my-door'
import { Presence } from './presence'
import type { RoomRecord } from './record'
import { type Audience, decideAudience, RoomRoad } from './road'
import { Room, type RoomListener, Rooms } from './room'
import { Scenery } from './scenery'
import { SidePanel } from './side-panel'
import { TablesArea } from './tables-area'
import { timed } from './timing'
import { TourLine } from './tour-line'
import { followEvents } from './view-events'

declare module '../../base/bus' {
  interface BusEvents {
    /** The header shows this; undefined: what it showed before. */
    settitle: RoomRecord | string | undefined
    hallchanged: string
    /** This room has come into view: "room_9". */
    roomviewed: string
    /** A step back from the room. */
    roomback: undefined
    /** The room in view is to be asked for anew. */
    refreshroom: undefined
    /** The landing page was scrolled, shown or hidden. */
    landingscroll: Event | undefined
  }
}
declare module '../../base/slots' {
  interface Slots {
    /** The lobby's view, for pages around the client. */
    kobrRoom(): RoomView
  }
}
declare module '../../base/storage' {
  interface StoredKeys {
    lasttableview: string
    lastitem: string
  }
  interface TabKeys {
    tableview: string
  }
}
declare module '../../base/env' {
  interface Env {
    /** What a header that is built later begins with. */
    pendingHeaderTitle?: RoomRecord | string | undefined
  }
}

const HOME = 'room_9'

/** The one view of the lobby: it shows one room at a time. */
export class RoomView implements RoomListener {
  readonly holder = construct('.room.animatedroom[tabindex=0]')
  readonly headersArea = construct('.headersarea', this.holder)
  readonly hintArea = construct('#hints.hideempty', this.headersArea)
  readonly myselfArea = construct('.myselfarea.hideempty', this.headersArea)
  readonly doorsTableArea = construct('.doorstables', this.holder)
  readonly promoArea = construct('.promo.hideempty')
  readonly rooms = new Rooms()
  readonly tables = new TablesArea(this.holder)
  readonly doors: Doors
  readonly clubs: Clubs
  readonly controls: Controls
  readonly road: RoomRoad
  viewRoom: Room | undefined
  manager: Manager | undefined

  private readonly audience: Promise<Audience> = decideAudience()
  private readonly presence = new Presence()
  private readonly scenery: Scenery
  private readonly tourLine = new TourLine(this.holder)
  private readonly clubLine = new ClubLine(this)
  private isShown = false
  private isRestored = false
  /** Where the rooms begin, until they are first shown. */
  private startPlace: string | undefined
  private panel: SidePanel | undefined

  constructor() {
    this.rooms.listener = this
    const open = (room: Room | string) => this.setViewRoom(room)
    this.doors = new Doors(
      this.rooms,
      () => this.viewRoom,
      open,
      () => this.tables.isLoading,
    )
    this.clubs = new Clubs(this.doors.area, open)
    this.doorsTableArea.append(this.clubs.area, this.doors.area, this.tables.list, this.promoArea)
    this.scenery = new Scenery(this.holder, this.doorsTableArea, on => void makeVisible(this.tables.list, on))
    this.controls = new Controls(this)
    this.road = new RoomRoad(this.holder, this.audience, open)
    Bus.on('setroomnow', location => {
      this.startPlace = location
    })
    followEvents(this)
  }

  /** Puts the view into the lobby's page. */
  setHolder(page: Page, manager: Manager): void {
    this.manager = manager
    page.append(this.holder)
    this.panel = new SidePanel(manager)
  }

  /** The club whose room is in view. */
  get team(): User | undefined {
    return this.viewRoom?.team
  }

  /** The room in view is seen, and should follow its topic. */
  get isLive(): boolean {
    return this.isShown && this.isRestored
  }

  get isTourFinished(): boolean {
    return this.tourLine.isFinished
  }

  /** The lobby has come to the front, or left it. */
  onShow(on: boolean): void {
    log(`Showing room ${on}`)
    this.isShown = on
    this.road.pages?.present(on)
    if (!on) {
      this.dropSubscriptions(true)
      return
    }
    tabStored.remove('view')
    stored.set('lastitem', '')
    const start = this.startPlace ?? ''
    this.startPlace = undefined
    if (this.road.pages?.shown()) return
    if (!this.viewRoom) {
      // Whoever began at a table may have asked for another place than the table's room.
      if (!this.road.isUnderWay) void this.goroom(start)
    } else if (this.viewRoom.notfoundReason) this.lost(this.viewRoom)
    else {
      this.setViewStyles()
      this.restoreSubscriptions()
    }
  }

  checkActive(): void {
    if (this.viewRoom) this.viewRoom.subscribe()
    else if (core.itemCode) Bus.fire('goroom', core.itemCode)
  }

  // ---- Going to rooms

  async goroom(location: string): Promise<void> {
    if (!this.viewRoom && !location && !this.isShown) {
      // Back from the table of a link: the rooms begin when they are first seen.
      this.manager?.bobUp('room', 'goroom')
      return
    }
    if (this.viewRoom && !location && !this.road.pages?.shown()) {
      this.manager?.bobUp('room', 'goroom')
      this.updateObjects()
      this.restoreSubscriptions()
      return
    }
    await this.road.go(location)
  }

  setViewRoom(given: Room | string): void {
    if (!given) return
    this.road.forget()
    const room = given instanceof Room ? given : this.rooms.set(given)
    const wasCovered = this.road.pages?.hide()
    if (room === this.viewRoom && !wasCovered) {
      if (!room.notfoundReason) return
      log('Resubscribe not found room')
    }
    // The door that was pressed is about to go; the keyboard goes on from the room.
    if (this.holder.querySelector(':focus-visible')) this.holder.focus({ preventScroll: true })
    this.dropSubscriptions(true)
    log(`SetViewRoom: ${room.id}`)
    const { noad } = room.full
    this.viewRoom = room
    this.tourLine.setEasyReg(undefined)
    this.tellHall(room)
    Bus.fire('roomviewed', room.id)
    this.holder.scrollTop = 0
    Object.assign(this.holder.dataset, { noad: noad ? '1' : '', roomid: room.id })
    delete this.holder.dataset.backpath
    this.holder.classList.toggle('landing', room.id === HOME)
    this.controls.showFooter(room.id === HOME)
    timed('updateObjects', () => this.updateObjects())
    this.restoreSubscriptions()
    this.panel?.showChat(room)
    void this.audience.then(({ tester }) => tester && this.panel?.showClub(room))
    this.presence.enter(room)
  }

  // ---- Subscriptions

  /** Follows the room in view no longer; with `all`, neither its hall and doors. */
  dropSubscriptions(all = false): void {
    if (!this.isRestored) return
    if (all) {
      this.doors.close()
      this.presence.leaveHall()
    }
    this.viewRoom?.unsubscribe()
  }

  restoreSubscriptions(): void {
    if (!this.isShown) return
    this.viewRoom?.subscribe()
    if (this.viewRoom?.isKnown) this.presence.setHall(this.viewRoom.full.hall)
    this.isRestored = true
  }

  // ---- Drawing

  /** Draws everything for the room in view. */
  updateObjects(): void {
    const room = this.viewRoom
    if (!room || this.road.pages?.shown()) return
    this.tourLine.setId(room.tournament)
    timed('tables', () => this.tables.show(room))
    timed('styles', () => this.setViewStyles())
    tabStored.set('tableview', room.id)
    stored.set('lasttableview', room.id)
    this.tables.checkMany(room)
    timed('controls', () => this.controls.check())
    void this.clubLine.update()
    // In a person's room the user's own clubs would pass for that person's.
    void makeVisible(this.clubs.area, room.type === 'room' && !room.full.back && !room.tournament)
    log(`Update room objects with viewRoom: ${JSON.stringify(room.full)}`)
  }

  setViewStyles(): void {
    const room = this.viewRoom
    if (!room) return
    room.subscribe()
    if (room.team?.loading === 'LOADING' && !room.isKnown) return
    const { full } = room
    const hasBack = !room.isKnown || full.lback || full.back || full.hall || room.tournament
    setBack(hasBack && !isHome(room) ? 'roomback' : undefined)
    this.tellTitle(room)
    this.doors.setHall(room.hall)
    void this.markMonohall(room)
    const hasOwnPage = this.scenery.show(room)
    this.doors.area.hidden = hasOwnPage
    if (hasOwnPage || !this.tourLine.isPreviewing) void makeVisible(this.tables.list, !hasOwnPage)
    this.doors.check()
    checkMyDoor(this.doors.area, room)
    this.sendLocation()
    this.tourLine.checkReg()
  }

  /** The user's clubs have changed; what a club's room shows depends on whether the user is in it. */
  showClubs(): void {
    this.clubs.show()
    checkMyDoor(this.doors.area, this.viewRoom)
    if (this.viewRoom?.team && !this.viewRoom.team.isMember) this.updateObjects()
    else this.controls.check()
  }

  private tellTitle(room: Room): void {
    const location = room.full.location ?? room.location
    const title = room.title || personIn(room)
    env.pendingHeaderTitle = { ...room.full, location, itemid: room.id, ...(title && { title }), ...siteTitle(room) }
    Bus.fire('settitle', env.pendingHeaderTitle)
  }

  private async markMonohall(room: Room): Promise<void> {
    const isPref = [room, room.hall].some(({ full }) => full.location === 'pref')
    const { tester } = await this.audience
    if (room === this.viewRoom) this.holder.toggleAttribute('monohall', isPref && tester)
  }

  /** Games of this hall are offered first. */
  private tellHall(room: Room): void {
    const { hall } = room.full
    if (hall) Bus.fire('hallchanged', hall)
    const playButton = document.getElementById('playbutton')
    // The first page is nobody's choice: there the user finds the hall that they last saw.
    if (playButton) playButton.dataset.hall = isHome(room) ? '' : (hall ?? '')
  }

  /** Writes the room's place into the address bar. */
  private sendLocation(): void {
    const room = this.viewRoom
    if (!room || !this.isShown) return
    const place = room.isRoot ? '' : toRoute(room.id, room.full.location ?? room.location)
    setLocation(place, siteTitle(room)?.title ?? room.full.title ?? personIn(room))
  }

  // ---- What the rooms tell

  described(room: Room): void {
    this.doors.redraw(room)
    if (room !== this.viewRoom) {
      if (this.viewRoom) this.doors.checkVisibility()
      return
    }
    const { full } = room
    const { onehall } = core.params
    const isStranger = env.EXTERNALDOMAIN && env.domainData?.root && !room.isRoot
    if (isStranger || (onehall && full.hall !== onehall)) Bus.delay(goHome)
    if (isStranger) return
    this.tellHall(room)
    this.presence.setHall(full.hall)
    this.presence.followGames(room)
    this.panel?.showChat(room)
    if (room.tournament) petitionUrls.set('roomtour', `/tour/${room.tournament}`)
    this.updateObjects()
  }

  counted(room: Room): void {
    this.doors.redraw(room)
  }

  doorsCame(room: Room): void {
    if (!this.doors.isHall(room)) return
    this.doors.check()
    checkMyDoor(this.doors.area, this.viewRoom)
    this.controls.check()
  }

  easyReg(room: Room, value: unknown): void {
    if (room === this.viewRoom) this.tourLine.setEasyReg(value)
  }

  /** The room does not exist. A number may still be a club's or a tournament's; anything else leads home. */
  lost(room: Room): void {
    this.doors.redraw(room)
    if (room !== this.viewRoom || !this.isShown) return
    if (room.type === 'room' && this.isAnotherKind(room)) this.controls.check()
    else if (!room.tournament && !isHomePlace(room)) {
      log('Switch to home')
      toast('{Placenotfound}', 'long')
      Bus.fire('golocation', '')
    }
  }

  private isAnotherKind(room: Room): boolean {
    const number = Number(room.postfix)
    if (number >= (env.LOCALTEST ? 100 : 50_000)) {
      log(`Showing preview for tournir ${number}`)
      room.foundTour = room.postfix
      this.tourLine.setId(room.postfix)
      return true
    }
    if (User.getTeam(number)?.name) room.foundClub = room.postfix
    return room.foundClub !== undefined
  }
}

/** Where "home" leads on this host: from there it would lead back to itself. */
function isHomePlace({ id }: Room): boolean {
  const home = env.domainData?.root || homeRoom()
  return id === prefixMe(home) || id === core.aliases.get(home)
}

const goHome = () => Bus.fire('golocation', '')

const isHome = ({ id, full, isRoot }: Room) => isRoot || id === HOME || full.location === 'home'

/** The edition's home bears the name and the mark of the site. */
function siteTitle({ id }: Room): { title: string; picture?: string } | undefined {
  const { siteName, logo } = coreParams()
  if (id !== HOME || !siteName || env.domainData?.root) return undefined
  return { title: siteName, ...(logo && { picture: logo }) }
}

/** A person's room is called like the person. */
const personIn = ({ id }: Room) => (id.startsWith('user_') && User.set(id.slice('user_'.length))?.name) || undefined

/** Builds the view into the lobby's page. */
export function createRoom(page: Page, manager: Manager): RoomView {
  const view = new RoomView()
  view.setHolder(page, manager)
  fillSlot('kobrRoom', () => view)
  tellReports('viewRoom', () => view.viewRoom?.full)
  return view
}
