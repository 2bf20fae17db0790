import { env } from '../../base/env'
import { log } from '../../base/log'
import { encodeText } from '../../base/text'
import { session } from '../../gate/session'
import { setLabel } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import { replaceFrame } from '../../runtime/kit/frames'
import { getHiresIcon, isStoredId } from '../../runtime/pictures/addresses'
import type { Room } from './room'

/** What a tournament line asks for: {tourid: "77", show: true, finished: false}. */
export interface TourPreview {
  tourid?: string | number
  show?: boolean
  finished?: boolean
  /** Only load again what is shown. */
  refresh?: boolean
}

declare global {
  interface HTMLElementEventMap {
    tourpreview: CustomEvent<TourPreview>
  }
}

/** A page that a frame may show: of the web, or a path of this site. Anything else could act inside this page. */
export function frameAddress(given: string | undefined, base = location.href): string | undefined {
  const url = given ? URL.parse(given, base) : null
  return url && /^https?:$/.test(url.protocol) ? url.href : undefined
}

/** What lies behind and in place of the tables: the room's picture, and the frame with a page of the room's own. */
export class Scenery {
  private frame = construct('iframe.preview.display_none')
  private readonly background = construct('.background')
  private frameShown = ''
  private previewShown = ''

  constructor(
    holder: HTMLElement,
    doorsAndTables: HTMLElement,
    private readonly showTables: (on: boolean) => void,
  ) {
    this.background.hidden = true
    doorsAndTables.prepend(this.background)
    setLabel(this.frame, '{Page}', 'title')
    holder.append(this.frame)
    holder.addEventListener('tourpreview', ({ detail }) => this.preview(detail))
  }

  /** Whether the room shows a page of its own instead of doors and tables. */
  show(room: Room): boolean {
    this.showBackground(room)
    const address = frameAddress(room.full.bgurl)
    if (address) {
      this.load(address)
      this.showFrame(true)
    } else if (!room.tourid || !this.previewShown) {
      this.showFrame(false)
    }
    return address !== undefined
  }

  private showBackground({ full, team }: Room): void {
    const picture = full.nobackground ? undefined : (full.background ?? team?.picture ?? full.icon)
    this.background.hidden = !picture
    if (!picture) return
    const isPhoto = isStoredId(picture)
    const address = isPhoto
      ? `${env.MAGICSTORAGE}/images/origin/${encodeText(picture)}`
      : getHiresIcon(encodeText(picture), Math.min(innerWidth, innerHeight))
    this.background.style.backgroundImage = `url("${address}")`
    this.background.classList.toggle('photo', isPhoto)
    this.background.style.filter = `var(--hallbg-${isPhoto ? 'photo' : 'icon'})`
  }

  private preview({ tourid, show, finished, refresh }: TourPreview): void {
    if (refresh) {
      if (this.previewShown) this.reload(tourid)
      return
    }
    const hash = session.uid ? `#u${session.uid}` : ''
    const address =
      show && tourid
        ? `${env.CLIENTHOST}/tour/${encodeURIComponent(tourid)}${finished ? '' : '?nolinks&nothead=1'}${hash}`
        : ''
    if (address === this.previewShown) return
    log(`TOURIFRAME ${tourid}: show=${show} src=${address}`)
    this.previewShown = address
    this.load(address)
    this.showFrame(address !== '')
    this.showTables(address === '')
  }

  private reload(tourid: unknown): void {
    log(`TOUR ${tourid} refreshing preview ${this.previewShown}`)
    try {
      this.frame.contentWindow?.location.reload()
    } catch {
      this.frame = replaceFrame(this.frame, this.previewShown)
    }
  }

  private load(address: string): void {
    if (address === this.frameShown) return
    this.frameShown = address
    this.frame = replaceFrame(this.frame, address)
  }

  private showFrame(on: boolean): void {
    this.frame.classList.toggle('visible', on)
  }
}
