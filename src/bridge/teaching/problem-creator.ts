/*
 * Turns a solo table for a while into the preview of a problem, with the chosen hands, a caption,
 * the auction and buttons to publish, share or copy. The Preview's constructor changes the table
 * step by step and starts the picture last. Steps that change the table register their own undo on
 * the preview's scope, so ending that scope is the one way back, whether by Escape, cancel, a
 * finished action or another preview. Copying and sharing wait for the same picture, while
 * publishing sends the position itself and needs none.
 */
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { asWritten, markup } from '../../base/markup'
import type { Scope } from '../../base/scope'
import { siteLink } from '../../base/site-link'
import { slot } from '../../base/slots'
import { cardsKind } from '../../cards/tricks/cards-kind'
import { checkAuth } from '../../core/me/sign-in'
import { textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct, html } from '../../runtime/kit/elements'
import { isShortcut } from '../../runtime/kit/shortcuts'
import { toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { cssInject } from '../../runtime/styles'
import { setSpinner } from '../../runtime/waiting'
import { puff } from '../../table/effects/motion'
import type { Game } from '../../table/game'
import type AuctionView from '../auction/view'
import type { Solo } from '../solo/solo'
import { callHosted } from '../sources/picker'
import { getBlob, makeImage, showCropPreview } from './problem-picture'

export interface ProblemOptions {
  /** The seat whose hand is shown, and those that are shown beside it. */
  onehand: number
  /**
   * Leaving this out also settles the layout: the single hand is then set in several lines
   * whatever the shape of the table.
   */
  opened?: number[]
  /** The vulnerable seats as digits. */
  vulnerable: string
  scoring: string
  mode?: 'puzzle' | 'move' | undefined
}

/** The picture names no seats: who is vulnerable is told from the side that it is seen from. */
function vulnerableFrom(seat: number, vulnerable: string): string {
  if (vulnerable === '0123') return '{Problem_allvulnerable}'
  // Any other value, an empty one included, adds nothing to the caption. With "13", seat 1 reads
  // that its own side is vulnerable and seat 2 that the other side is.
  if (vulnerable !== '02' && vulnerable !== '13') return ''
  return vulnerable.includes(String(seat)) ? '{Problem_wevulnerable}' : '{Problem_theyvulnerable}'
}

/**
 * Phones are offered the share button, other devices the copy button.
 */
const isPhone = () => /Android|iPhone|iPad|iPod/.test(navigator.userAgent)

/**
 * Stays set after the preview has closed, so create asks its scope whether it is still open.
 */
let current: Preview | undefined

/** Shows the position of a solo table as its solver will see it, to be published, shared or copied as a picture. */
export async function create(solo: Solo, options: ProblemOptions): Promise<void> {
  await cssInject('teaching')
  // Checked after the wait, during which the game may have gone or a preview opened. Asking again
  // for the same table keeps the open preview.
  if (!solo.game || (current?.solo === solo && !current.scope.ended)) return
  // Comes before the new preview is built, because its constructor records the state of the table
  // that it will put back.
  current?.scope.end()
  current = new Preview(solo, solo.game, options)
}

/** Whatever it changes at the table, the end of its scope puts back. */
class Preview {
  readonly scope: Scope
  private readonly title: string
  private readonly picture: Promise<Blob | null>
  private overlay: HTMLElement | undefined

  constructor(
    readonly solo: Solo,
    private readonly game: Game,
    private readonly options: ProblemOptions,
  ) {
    // A child of the game's scope, so that a closing table ends the preview too.
    this.scope = game.scope.child()
    const auction = game.ext.auction_center as AuctionView | undefined
    const { contract } = solo.deal
    const isToWin = options.mode === 'puzzle' && contract.isvalid && options.onehand === contract.declarer
    const isBidding = auction && !auction.isdone && !contract.isvalid
    // Only a puzzle seen from declarer's seat in a valid contract asks to win it. During the
    // bidding the title is empty, and showAuction puts a question at the seat to call.
    this.title = isToWin ? `{Dowincontract} ${contract.shorttext}` : isBidding ? '' : '{Yourmove}'
    // A negative seat leaves the hands and the point of view as they are.
    if (options.onehand >= 0) this.showOneHand()
    this.clearTable()
    if (auction) this.showAuction(auction, Boolean(isBidding))
    this.showControls()
    // Last, because the picture has to show the table as the steps above leave it.
    this.picture = this.takePicture()
  }

  private showOneHand(): void {
    const { game, options } = this
    const { deal } = this.solo
    const { pov } = game.view
    const open = (isOpen: (seat: number) => boolean) => {
      for (let seat = 0; seat < deal.maxplayers; seat++) deal.setOpened(seat, isOpen(seat))
      // The undo may run when the solo table has gone on to another deal; sending the old hands
      // would then put them over the current ones.
      if (deal === this.solo.deal) deal.sendHands()
    }
    // One hand is a compact picture in several lines; two of them have room for that only one above the other.
    const { clientWidth, clientHeight } = game.areas.playZone
    const isTall = clientHeight > clientWidth || !options.opened
    // The shown hand and the one opposite: seat 1 gives seats 1 and 3. On a wide table with
    // further open hands the entries are false, and the loops pass over them.
    const holders = [0, 2].map(step => isTall && cardsKind(game)?.holders.cardHolder[(options.onehand + step) % 4])
    open(seat => seat === options.onehand || (options.opened?.includes(seat) ?? false))
    game.view.setpov(options.onehand)
    // By itself the table turns when the page is idle, which may be after the picture is taken.
    game.view.layoutHands()
    for (const holder of holders) if (holder) holder.forceMultiLine()
    this.restore(() => {
      for (const holder of holders) if (holder) holder.forceMultiLine(false)
      open(() => true)
      game.view.setpov(pov)
    })
  }

  private clearTable(): void {
    const { game } = this
    const { seats, banner, areas } = game
    // Read before anything changes, as the undo returns to these values.
    const [{ noNames }, { bigState }] = [seats, banner]
    const classes = ['preview', 'skipdragmove', ...(env.LOCALTEST ? [] : ['nopointerevents'])]
    const strip = construct('.previewtitle.previewonly.hideempty.blackonwhite')
    setContent(strip, this.title)
    areas.playArea.append(strip)
    areas.playArea.classList.add(...classes)
    game.isPreview = true
    seats.setNoNames(true)
    this.restore(() => {
      strip.remove()
      areas.playArea.classList.remove(...classes)
      game.isPreview = false
      seats.setNoNames(noNames)
      banner.route_bigstate(bigState)
      game.sizing.checkResize()
    })
  }

  private showAuction(auction: AuctionView, isBidding: boolean): void {
    const { center } = auction
    if (!center) return
    // Read before the toggles below, which change what the undo has to bring back.
    const { isTray, manualVisible } = center
    const { vulnerable, scoring } = this.options
    // Empty parts drop out along with their separator: no vulnerability, scoring "IMP" and no
    // title give just "IMP".
    const caption = [vulnerableFrom(this.game.view.getpov, vulnerable), scoring, this.title].filter(Boolean).join('. ')
    if (isBidding) auction.addQuestion(this.solo.deal.next)
    auction.showCaption(caption)
    center.toggleTray(false)
    // An auction without any calls is worth showing only while its question is being asked.
    center.toggleShow(isBidding || auction.cells.length > 0)
    this.restore(() => {
      auction.removeQuestion()
      auction.showCaption()
      center.manualVisible = manualVisible
      center.toggleTray(isTray)
    })
  }

  /** A table that has closed needs nothing put back. */
  private restore(undo: () => void): void {
    this.scope.add(() => this.game.scope.ended || undo())
  }

  private showControls(): void {
    const { scope } = this
    // Pictures reach the clipboard through ClipboardItem; a browser without it gets no copy
    // button.
    const canCopy = 'ClipboardItem' in globalThis
    const line = html(
      markup`<div class="problem_controls">
        ${slot('hostedCall') && markup`<button type="button" class="default" value="publish">{Publish}</button>`}
        ${isPhone() && markup`<button type="button" class="chip round" value="share" aria-label="{Share}">${icon('share')}</button>`}
        ${canCopy && !isPhone() && markup`<button type="button" class="chip" value="copy">${icon('copy')} {Problem_copy}</button>`}
        <button type="button" class="chip round" value="cancel" aria-label="{Cancel}">${icon('close')}</button></div>`,
      event => this.previewClick(event),
    )!
    this.game.areas.playArea.append(line)
    scope.add(() => line.remove())
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || !isShortcut(event, this.game.holder)) return
      event.stopImmediatePropagation()
      scope.end()
    }
    // Capturing lets this listener run ahead of those deeper in the page, so that Escape closes
    // the preview and does nothing else. The removal must pass the same flag to find it.
    addEventListener('keydown', onKey, true)
    scope.add(() => removeEventListener('keydown', onKey, true))
  }

  /**
   * Gives null instead of rejecting, since the promise may settle before anybody waits for it.
   * copy and share then simply return.
   */
  private async takePicture(): Promise<Blob | null> {
    const { playZone } = this.game.areas
    try {
      const picture = await makeImage(this.game)
      // The preview may have closed while the image was being made, and must not lay an overlay
      // over the restored table.
      if (!picture || this.scope.ended) return null
      this.overlay = showCropPreview(playZone, picture)
      this.scope.add(() => this.overlay?.remove())
      return await getBlob(picture.canvas)
    } catch (failure) {
      log(`problemcreator: no picture: ${messageOf(failure)}`)
      return null
    }
  }

  private previewClick(event: MouseEvent): void {
    // The buttons lie inside the play area, whose own handlers would otherwise get the click as
    // well.
    event.stopPropagation()
    // A click between the buttons finds none, and ends the preview just as cancel does.
    const button = (event.target as Element).closest('button')
    const address = this.solo.makeShareUrl({ mode: this.options.mode, me: 'pov' })
    if (button?.value === 'publish') void this.publish(button, address)
    else if (button?.value === 'copy') void this.copy()
    else if (button?.value === 'share') void this.share(address)
    else this.scope.end()
  }

  private async copy(): Promise<void> {
    // The button works before the picture is ready: the click just waits for it.
    const blob = await this.picture
    if (!blob) return
    try {
      await navigator.clipboard.write([new ClipboardItem({ [blob.type]: blob })])
      toast('{Problem_copied}')
      if (this.overlay) puff(this.overlay, { scale: 1.1 })
    } catch (failure) {
      log(`problemcreator: copy failed: ${messageOf(failure)}`)
    }
  }

  private async share(address: string): Promise<void> {
    const blob = await this.picture
    if (!blob) return
    const files = [new File([blob], 'screenshot.png', { type: blob.type })]
    // Where files cannot be shared the picture is copied instead, and the preview stays open.
    if (!navigator.canShare?.({ files })) return this.copy()
    // AbortError means that the user closed the share sheet, which is not worth logging. The
    // invitation with the address follows in either case.
    await navigator.share({ files, title: 'Problem', text: 'Solve it!' }).catch((failure: Error) => {
      if (failure.name !== 'AbortError') log(`problemcreator: share failed: ${failure.message}`)
    })
    const url = siteLink(`/${address}`)
    void loadModule('mods/inv').then(flows => flows?.invite({ action: 'shareurl', title: this.title, url }))
    this.scope.end()
  }

  private async publish(button: HTMLButtonElement, address: string): Promise<void> {
    // Taken before the sign-in, which may last a while, so that content and address describe the
    // position at the click.
    const content = this.solo.getJSON({ mode: this.options.mode, me: 'pov' })
    await checkAuth()
    // The sign-in may have been given up, or the preview closed in the meantime.
    if (!session.uid || this.scope.ended) return
    setSpinner(button, true)
    const post = { content, hidden_content: {}, unlock_type: 'solution', hash: address }
    const { data, failure } = await callHosted('publish_post', post)
    setSpinner(button, false)
    if (failure) log(`problemcreator: supa error ${failure}`)
    // A failure "DUPLICATE: abc" still yields the id abc, and the flow goes on to that problem as
    // if it had just been published. Any other failure yields no id: the toast tells of it, and
    // the preview stays open for another try.
    const id = failure ? /^DUPLICATE:\s*(.+)/.exec(failure)?.[1] : textOf(data)
    if (!id) return toast(markup`{Problem_notpublished}${failure && markup`: ${asWritten(failure)}`}`)
    toast(failure ? '{Problem_duplicate}' : markup`{Problem_published} ${asWritten(id)}`)
    // Puts the table back before the published problem is opened, as a page or at a solo table.
    this.scope.end()
    if (env.ROUTING) slot('navigate')?.(`/p/${id}`)
    else void loadModule('mods/solo').then(tables => tables?.soloGo({ uuid: id }))
  }
}
