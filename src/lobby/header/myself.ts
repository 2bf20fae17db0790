import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { hasHostedSignIn } from '../../base/params'
import { slot } from '../../base/slots'
import { isPremium, paysKnown } from '../../core/me/payments'
import { checkAuth } from '../../core/me/sign-in'
import { core, type SignInInfo } from '../../core/state'
import { User } from '../../core/users/user'
import { flagOf, numberOf, recordOf, textOf } from '../../gate/read'
import { isGuest, session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { localizePlain, needTransliterate, setContent, setLabel } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct, hide, makeVisible } from '../../runtime/kit/elements'
import { chooseLanguage } from '../../runtime/language-picker'
import { loadModule } from '../../runtime/modules/loader'
import { setSpinner } from '../../runtime/waiting'
import { PersonBadges } from './person-badges'

declare module '../../base/bus' {
  interface BusEvents {
    /** Something of the user's own block may have changed. */
    checkmyself: undefined
    /** The hosted sign-in knows who is there. */
    initmyself: undefined
  }
}
declare module '../../base/slots' {
  interface Slots {
    /** The user has clicked the own picture. */
    clickMyself(): unknown
  }
}

const PATIENCE = 2000
const SIZE = 48

/** Where the block stands, and what it leaves room for. */
interface Place {
  isClub: boolean
  isTour: boolean
  hasBack: boolean
}

/**
 * The user's own block: picture and first name, or the way to sign in. The side panel may move it into its own box, so
 * its parts are held here and never looked for in the header.
 */
export class Myself {
  readonly element = construct('#myself.myself')
  private readonly signin = construct('button.default.signin[data-execute=login] {Signin}')
  /** Whoever reads none of what the page says finds no settings. */
  private readonly language = construct('button.control.language', () => void chooseLanguage())
  private readonly unread = construct('button.control.allunreadcount')
  private readonly signed = construct('button.signed.control')
  private readonly avatar = document.createElement('ozu-person')
  private readonly name = construct('.firstname')
  private readonly clubSlot = construct('.clubmine.display_none')
  private readonly tourSlot = construct('.tourmine.display_none')
  private readonly badges: PersonBadges
  private isInitialised = false
  private isPaying = false
  private where: Place = { isClub: false, isTour: false, hasBack: false }

  constructor(wrap: HTMLElement) {
    wrap.append(this.element)
    this.element.append(this.language, this.signin, this.unread, this.signed, this.clubSlot, this.tourSlot)
    const picture = construct('.picture', this.signed)
    picture.append(this.avatar)
    this.signed.append(this.name)
    Object.assign(this.avatar.dataset, { size: String(SIZE), caption: 'none', noinfo: '1' })
    this.signin.dataset.help = 'header.signin'
    this.signed.dataset.help = 'header.avatar'
    this.badges = new PersonBadges(picture)
    setLabel(this.language, '{Language}')
    setContent(this.language, icon('language'))
    setLabel(this.unread, '{Messages}', 'aria-label')
    setContent(this.unread, icon('chat'))
    this.unread.onclick = () => this.openMessages()
    // The picture's own click would open the card that everybody has.
    this.signed.addEventListener('click', event => this.clicked(event), { capture: true })
    this.follow()
    this.refresh()
  }

  /** Makes room for a club's title, and shows the slots that suit the place. */
  place(where: Place): void {
    this.where = where
    void hide(this.clubSlot)
    void makeVisible(this.tourSlot, where.isTour)
    this.show()
  }

  private follow(): void {
    Bus.on(['checkmyself', 'sessionchanged', 'loggedout'], () => this.refresh())
    Bus.on('initmyself', () => this.initialise())
    Bus.on('allunread', () => this.show())
    setTimeout(() => this.initialise(), PATIENCE)
    window.addEventListener('myloots', event => {
      this.badges.update(recordOf((event as CustomEvent).detail).gone)
    })
    wsGate.subscribePrivate('pays', value => {
      const premium = numberOf(recordOf(value).premium) ?? 0
      this.isPaying = premium + env.TIMESERVERDIFF >= Date.now()
      this.show()
    })
    wsGate.subscribePrivate('tester', checkTester)
  }

  private initialise(): void {
    if (this.isInitialised) return
    this.isInitialised = true
    this.refresh()
  }

  private refresh(): void {
    checkTester()
    this.badges.update()
    const { auth } = core
    const info = (hasHostedSignIn() ? (session.info as SignInInfo | undefined) : auth.info) ?? {}
    const uin = session.uid
    if (uin && !isGuest()) {
      log(`Checkme ${uin}`)
      Bus.delay(loadChats)
    }
    if (uin && info.showname?.startsWith('@')) drawGuest(uin, info)
    this.isPaying = env.L_LEGACY && (flagOf(info.premium) || (paysKnown() && isPremium()))

    if (uin) this.avatar.dataset.id = uin
    else delete this.avatar.dataset.id
    const name = uin ? firstNameOf(info, uin) : ''
    Object.assign(this.avatar.dataset, {
      payload: uin ? `${name} ( ${uin} )` : ' ',
      name: `user_${uin ?? ''}.showname`,
    })
    this.name.textContent = flagOf(info.extid) ? '' : name
    this.show()
  }

  private show(): void {
    const guest = isGuest()
    const { isClub, hasBack } = this.where
    const isReady = this.isInitialised || !hasHostedSignIn()
    log(`myself: showing guest=${guest}`)
    const makesRoom = isClub && hasBack
    this.signin.hidden = !isReady || !guest || !slot('checkAuth')
    this.language.hidden = !isReady || !guest || Boolean(core.params.social)
    this.signed.hidden = !isReady || guest || makesRoom
    this.signed.classList.toggle('portrait_hidden', hasBack)
    this.signed.classList.toggle('clickable', slot('clickMyself') !== undefined)
    this.name.hidden = !this.isPaying || !this.name.textContent
    if (this.name.hidden) setLabel(this.signed, '{Myprofile}', 'aria-label')
    else this.signed.removeAttribute('aria-label')
    this.unread.hidden = guest || makesRoom
    this.unread.classList.toggle('quiet', !Number(this.unread.dataset.badge))
  }

  private openMessages(): void {
    if (env.OZVENA) void loadModule('mods/usersview').then(lists => lists?.show())
    else Bus.fire('golocation', 'messages')
  }

  private async clicked(event: MouseEvent): Promise<void> {
    event.stopPropagation()
    event.preventDefault()
    log('header: Avatar click')
    if (hasHostedSignIn()) {
      if (isGuest()) await checkAuth()
      else slot('navigate')?.('/me')
      return
    }
    const open = slot('clickMyself')
    if (!open || core.params.social || !env.ISCONNECTED) return
    setSpinner(this.signed, true)
    try {
      await open()
    } finally {
      setSpinner(this.signed, false)
    }
  }
}

/** The mark goes with the private records of the user who had it. */
function checkTester(): void {
  const mark = wsGate.get('_me.tester')
  env.TESTER = mark === undefined ? env.LOCALTEST : flagOf(mark)
}

/** They count what is unread. */
const loadChats = () => void loadModule('mods/chat')

/** The first word of the name; the names that guests are given begin with "@" and are none. */
function firstNameOf(info: SignInInfo, uin: string): string {
  const nameless = hasHostedSignIn() ? '' : localizePlain('{Guest}')
  const name = textOf(info.full_name) || info.showname || User.getNick(uin) || nameless
  const [first = ''] = needTransliterate(name.trim()).split(/\s+/)
  return first.startsWith('@') ? '' : first.split('@')[0]!
}

/** A guest is an animal from the first moment; nothing needs to be asked for. */
function drawGuest(uin: string, info: SignInInfo): void {
  const user = User.get(uin) ?? User.set(uin, { name: info.showname, nopicture: true })
  if (!user || !info.showname) return
  log(`Setting guest user ${uin}: ${info.showname}`)
  user.cancelLoading()
  user.setShowName(info.showname)
  user.setPicture(info.picture || info.avatarid || info.showname.slice(1))
}
