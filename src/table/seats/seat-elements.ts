import { setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct, hide } from '../../runtime/kit/elements'
import type { PlateElement } from '../parts/contracts'
import '../../people/person'

/** The elements of one seat. Each has the class `play_<name>` and the seat in `data-plno`. */
export class SeatElements {
  readonly elements: Record<string, HTMLElement> = {}
  /** In the order of their making. */
  readonly objects: HTMLElement[] = []
  /** The box that the seat's things were put into last. */
  lastHolder: HTMLElement | undefined

  readonly elbox: HTMLElement
  readonly elavatar: HTMLElement
  readonly elnick: HTMLElement
  readonly elscore: HTMLElement
  readonly elmscore: HTMLElement
  readonly elcolorbox: HTMLElement
  readonly elrating: HTMLElement
  readonly elarrow: HTMLElement
  readonly elsitin: HTMLElement
  readonly elbubble: HTMLElement
  readonly elstate: HTMLElement
  readonly elbid: PlateElement
  readonly elmsg: HTMLElement
  readonly eltricks: HTMLElement
  readonly elmatchscore: HTMLElement
  readonly elregion = construct('span.region.emoji.hideempty')
  readonly elnickText = construct('span.nicktext[translate=no]')
  readonly elremovebutton = construct('button.removeseat.display_none[title={Remove}][aria-label={Remove}]')
  readonly elPerson = document.createElement('ozu-person')
  readonly bidBody = construct('span.bidbody')
  readonly bidExplain = construct('span.bidexplain.hideempty')
  readonly tricksCount = construct('span')

  constructor(readonly place: number) {
    this.elbox = this.create('box')
    this.elavatar = this.create('avatar display_none control')
    this.elnick = this.create('nick display_none flexline nowrap textoverbg')
    this.elscore = this.create('score fade lightborder goodbad hideempty')
    this.elmscore = this.create('mscore')
    this.elcolorbox = this.create('colorbox display_none')
    this.elrating = this.create('rating nowrap hideempty')
    this.elarrow = this.create('arrow fade hideinpreview')
    this.elsitin = this.create('sitin', construct('button.hidereplay.mybutton.display_none.hideempty'))
    this.elbubble = this.create('bubble fade goodbad lightborder')
    this.elstate = this.create('state display_none suitcode bid')
    this.elbid = this.create('bid bid suitcode fade')
    this.elmsg = this.create('msg fade')
    this.eltricks = this.create('tricks display_none')
    this.elmatchscore = this.create('matchscore scoreboard hideempty')

    this.elbox.dataset.noinfo = '1'
    this.elsitin.dataset.help = 'table.seat'
    this.elavatar.style.setProperty('anchor-name', `--avatar-${place}`)
    this.elPerson.className = 'nozoom display_none'
    Object.assign(this.elPerson.dataset, { caption: 'none', noinfo: '1', size: 'fill', ring: '0' })
    setContent(this.elremovebutton, icon('close'))
    this.elavatar.append(this.elPerson, this.elremovebutton)
    this.elnick.append(this.elregion, this.elnickText)
    this.elbid.append(this.bidBody, this.bidExplain)
    this.elbid.contentBody = this.bidBody
    this.eltricks.append(this.tricksCount)
    this.elbubble.onclick = () => void hide(this.elbubble)
  }

  /** Makes an element of the seat from its name and further classes ("cash hideempty"), or adopts one. */
  create(spec: string, element: HTMLElement = construct(''), text?: string): HTMLElement {
    const [name = '', ...classes] = spec.split(' ')
    element.classList.add(`play_${name}`, ...classes)
    element.dataset.plno = String(this.place)
    if (text) setContent(element, text)
    this.elements[name] = element
    this.objects.push(element)
    return element
  }

  /** A small text of the seat that has no element of its own. */
  createInfo(name: string): HTMLElement {
    const element = this.create(`${name} display_none`)
    element.dataset.ptype = 'info'
    this.lastHolder?.append(element)
    return element
  }

  hide(): void {
    // The colour is shown once, when the board is built: nobody would show it again when the seat comes back.
    for (const element of this.objects) if (element !== this.elcolorbox) void hide(element)
  }

  setAttribute(name: string, value: string): void {
    for (const element of this.objects) element.setAttribute(name, value)
  }

  removeAttribute(name: string): void {
    for (const element of this.objects) element.removeAttribute(name)
  }
}
