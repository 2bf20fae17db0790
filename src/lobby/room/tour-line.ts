/** The tournament's line over the tables, as its element offers it once it is loaded. */
interface TourHead extends HTMLElement {
  checkTourReg?(): void
  setEasyReg?(value: unknown): void
  isFinished?: boolean
}

/** The tournament of the room in view: its line, and who takes part. */
export class TourLine {
  private head: TourHead | undefined
  private participants: HTMLElement | undefined
  private isFrameShown = false
  /** What the room told before the line could take it. */
  private easyReg: unknown

  constructor(private readonly holder: HTMLElement) {
    holder.addEventListener('tourpreview', ({ detail }) => {
      if (!detail.refresh) this.isFrameShown = Boolean(detail.show && detail.tourid)
    })
  }

  /** The tournament's own page stands in place of the tables. */
  get isPreviewing(): boolean {
    return this.isFrameShown
  }

  get isFinished(): boolean {
    return this.head?.isFinished === true
  }

  setId(id = ''): void {
    if (!id && !this.head) return
    this.head ??= this.add('ozu-tourhead')
    this.participants ??= this.add('ozu-participants')
    this.head.dataset.tourid = this.participants.dataset.tourid = id
    void customElements.whenDefined('ozu-tourhead').then(() => this.passEasyReg())
  }

  checkReg(): void {
    this.head?.checkTourReg?.()
  }

  setEasyReg(value: unknown): void {
    this.easyReg = value
    this.passEasyReg()
  }

  private passEasyReg(): void {
    const { head, easyReg } = this
    if (easyReg === undefined || !head?.setEasyReg || !head.dataset.tourid) return
    this.easyReg = undefined
    head.setEasyReg(easyReg)
  }

  private add(tag: string): HTMLElement {
    const element = document.createElement(tag)
    element.className = tag.replace('ozu-', '')
    this.holder.append(element)
    return element
  }
}
