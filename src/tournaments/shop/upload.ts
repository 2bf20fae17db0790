/** Replacing a picture, or sending a file. */
import { webAddress } from '../../base/deployment'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { bridge } from '../../base/phone-app'
import { API } from '../../core/commands/api'
import { showRefusal } from '../../core/commands/asking'
import { User } from '../../core/users/user'
import { listOf, recordOf, textOf } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { hide } from '../../runtime/kit/elements'
import { askConfirm, type BigWindow, makeBigWindow, toast } from '../../runtime/kit/windows'
import { setMagic } from '../../runtime/pictures/images'
import { cssInject } from '../../runtime/styles'
import { actionButton, buttonOf, onActions, partOf, refreshHints } from '../clubs/club'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/upload': typeof import('./upload')
  }
}

/**
 * These types go to the picture storage with previews and approval; every other type is sent to
 * the API as a file.
 */
const PICTURES = ['avatar', 'logo', 'screenshot']

/** Starts an upload for "user.17" or "team_12"; a button hands over its data instead. */
export function doupload(given: unknown, type?: string): Promise<void> {
  // Both shapes are accepted: plain text is the origin, while a record brings its own origin and
  // type. A type passed as an argument wins over the record's.
  const data = recordOf(given)
  return startUpload(textOf(given) ?? textOf(data.origin), type || textOf(data.type) || 'logo')
}

/** A link opens the window: whoever made it chose the receiver, so the user is asked before anything is sent. */
export async function uploadByLink(origin: string, type?: string): Promise<void> {
  // The window's text names the receiver as soon as it is built, so the owner's record is waited
  // for first.
  await User.whenloaded(ownerOf(origin))
  await startUpload(origin, type || 'logo', undefined, true)
}

/**
 * Turns "user.17" into "user_17", the form in which users are looked up; "team_12" stays as it is.
 */
const ownerOf = (origin: string) => origin.replace('.', '_')

/** A click on a picture that may be changed. */
export async function click({ target }: Event): Promise<void> {
  // A click may land on the label around a picture, whose first element is then taken for the
  // picture.
  const image = target instanceof HTMLLabelElement ? target.firstElementChild : target
  if (!(image instanceof HTMLElement)) return
  const { origin, magictype, editable, magicid } = image.dataset
  // With "empty" only a missing picture may be set: once there is a magicid, the click does
  // nothing.
  if (editable && !(editable === 'empty' && magicid)) await startUpload(origin, magictype || 'logo', image)
}

/**
 * The upload begun last. Earlier ones compare themselves with it before they touch the window.
 */
let current: Upload | undefined

async function startUpload(
  origin: string | undefined,
  type: string,
  clicked?: HTMLElement,
  isByLink = false,
): Promise<void> {
  log(`Start upload type=${type} origin=${origin}`)
  await cssInject('shop')
  const { window } = (current = new Upload(origin, type, clicked, isByLink))
  await window.show()
  if (bridge()) partOf(window, 'input').click()
}

/** Asks the picture storage; undefined when it does not answer. */
async function askStorage(
  path: string,
  body?: FormData | string,
): Promise<Readonly<Record<string, unknown>> | undefined> {
  const address = `${webAddress(`api.${env.MAGICDOMAIN}`)}/magicstorage/${path}`
  // With a body this is a POST, without one a GET. A network failure and an HTTP error both end as
  // undefined, so callers test the reply and need no catch.
  const answer = await fetch(address, body ? { method: 'POST', body } : {}).catch(() => undefined)
  return answer?.ok ? recordOf(await answer.json().catch(() => undefined)) : undefined
}

const readAsAddress = (file: File) =>
  new Promise<string>(resolve => {
    const reader = new FileReader()
    // `loadend` comes after success and failure alike, so the promise always settles; a file that
    // cannot be read gives empty text.
    reader.onloadend = () => resolve(String(reader.result ?? ''))
    reader.readAsDataURL(file)
  })

class Upload {
  readonly window: BigWindow
  private readonly area: HTMLElement
  private readonly isPicture: boolean
  private readonly extension: string
  /**
   * What the storage returned for the last picture; the approve and cancel buttons work on this.
   */
  private stored = { id: '', previews: [] as string[] }

  constructor(
    private readonly origin: string | undefined,
    private readonly type: string,
    private readonly clicked: HTMLElement | undefined,
    private readonly isByLink: boolean,
  ) {
    // This and the extension must be set before the window is made, because its content is built
    // from them.
    this.isPicture = PICTURES.includes(type)
    // Empty text lets every file through, as any name ends with it.
    this.extension = type === 'pbn' ? '.pbn' : ''
    this.window = makeBigWindow({ repeatid: 'upload', title: '{Upload}', simple: true }, this.content())
    this.area = partOf(this.window, '.uploadarea')
    this.listen()
  }

  private content() {
    // The phone app gets no invitation to drag.
    const title = !bridge() && (this.isPicture ? '{Dragpicturehere}' : '{Draghere}')
    const subtitle = this.isPicture ? 'min 512x512' : this.extension && '{Uploadboards}'
    return markup`${this.isByLink && markup`<p>{Uploadto,${this.receiver}}</p>`}<div class="uploadarea">
      <div class="choosing">${icon('up')}<b>${title}</b>${actionButton('pick', '{Orselectfile}', 'primary')}<span class="soft small">${subtitle}</span>
        <input type="file" hidden accept="${this.isPicture ? 'image/*' : this.extension}"></div>
      <div class="approval"><div class="previews"></div>
        <div class="buttons">${actionButton('cancel', '{Cancel}')}${actionButton('approve', '✓OK', 'primary')}</div></div>
      <p class="waiting soft" role="status">{Pleasewait}...</p>
    </div>`
  }

  /** The name of whom the file is for, as an argument of a phrase. */
  private get receiver(): string {
    // Encoded because commas part the arguments of a phrase, and a name with a comma would be
    // split in two.
    const origin = this.origin ?? ''
    return User.get(ownerOf(origin))?.getShowNameEnc || encodeURIComponent(origin)
  }

  private listen(): void {
    const { window, area } = this
    const picker = partOf<HTMLInputElement>(window, 'input')
    picker.onchange = () => {
      void this.take(picker.files?.[0])
      // Emptied so that choosing the same file again still fires a change; the file itself has
      // been handed over already.
      picker.value = ''
    }
    // Without this a file dropped beside the area would be opened by the browser in place of the
    // page. Drops inside the area bubble up to here as well.
    window.ondragover = window.ondrop = event => event.preventDefault()
    area.ondragover = () => area.classList.add('dragover')
    area.ondragleave = () => area.classList.remove('dragover')
    area.ondrop = event => {
      area.classList.remove('dragover')
      void this.take(event.dataTransfer?.files[0])
    }
    onActions(window, {
      pick: () => picker.click(),
      // Each preview button carries its index, "2" for the third. The OK button has none and means
      // the first.
      approve: ({ dataset }) => this.busy(() => this.approve(this.stored.previews[Number(dataset.index ?? 0)])),
      cancel: () => {
        area.classList.remove('approve')
        return askStorage(`cancel/${encodeURIComponent(this.stored.id)}`)
      },
    })
  }

  private async busy(task: () => Promise<unknown>): Promise<void> {
    // A second task is dropped, not queued, while one is running.
    if (this.area.classList.contains('uploading')) return
    this.area.classList.add('uploading')
    // The mark goes even when the task fails; otherwise the window would take no further file.
    await task().finally(() => this.area.classList.remove('uploading'))
  }

  private async take(file: File | undefined): Promise<void> {
    // Pictures are judged by their media type, other files by the end of their name, in any case
    // of letters: "Deal.PBN" suits '.pbn'.
    const suits = this.isPicture ? file?.type.startsWith('image/') : file?.name.toLowerCase().endsWith(this.extension)
    if (!file) return
    if (!suits) return void toast('{uploadfailed}')
    const question = `{Uploadto_question,${encodeURIComponent(file.name)},${this.receiver}}`
    // Asked after the file is found suitable and before anything is sent; a refusal leaves the
    // window open for another file.
    if (this.isByLink && !(await askConfirm(question))) return
    await this.busy(() => (this.isPicture ? this.sendPicture(file) : this.sendFile(file)))
  }

  private close(): void {
    // An upload that finishes late must not hide the window of a newer one.
    if (current === this) void hide(this.window)
  }

  private async sendFile(file: File): Promise<void> {
    const form = new FormData()
    form.set('image', file, file.name)
    const reply = await API('/upload', { type: this.type, origin: this.origin }, form)
    // The API has told of a failure itself.
    if (!reply?.ok) return
    toast('{Success}')
    this.close()
  }

  private async sendPicture(file: File): Promise<void> {
    log(`Uploading type=${this.type}`)
    const form = new FormData()
    // The picture travels as a data address in a plain form field, along with the authorization,
    // which is empty text when there is none.
    const fields = { image: await readAsAddress(file), type: this.type, authorization: env.AUTH ?? '' }
    for (const [name, value] of Object.entries(fields)) form.set(name, value)
    const reply = await askStorage('upload/', form)
    // By now the window may be closed or belong to a newer upload, and then the reply is dropped.
    if (current !== this || !this.window.open) return
    if (!reply) return void toast('{uploadfailed}')
    const id = textOf(reply.id)
    if (reply.error || !id) return showRefusal(reply)
    const previews = listOf(reply.preview).map(String)
    this.stored = { id, previews }
    // With nothing to choose from, the storage needs no approval. This calls `approve` directly,
    // as `busy` is still held by the upload and would drop it.
    if (previews.length === 0) return this.approve(undefined)
    const buttons = previews.map(
      (path, index) =>
        markup`<button type="button" class="control" data-action="approve" data-index="${index}" aria-label="{Select} ${index + 1}"><img alt="" src="${env.MAGICSTORAGE}/${path}"></button>`,
    )
    setContent(partOf(this.area, '.previews'), markup`${buttons}`)
    // With several previews each one is its own approval, so the OK button would not say which is
    // meant.
    buttonOf(partOf(this.area, '.buttons'), 'approve').hidden = previews.length > 1
    this.area.classList.add('approve')
  }

  /** The page changes only when both the storage and the service have the picture. */
  private async approve(preview: string | undefined): Promise<void> {
    const { origin, type, clicked } = this
    const { id } = this.stored
    // The storage goes first: if it fails, the service never hears of the picture and the page
    // stays as it was.
    if (preview) {
      const reply = await askStorage(
        `approve/${encodeURIComponent(id)}`,
        JSON.stringify({ id, preview, authorization: env.AUTH }),
      )
      if (!reply || reply.error) return showRefusal(reply)
    }
    // Without an origin there is no owner to report to, and only the clicked element learns of the
    // picture.
    if (origin) {
      const reply = await API('/newimage', { id, type, origin }, 'internal')
      if (!reply?.ok) return showRefusal(reply)
      replacePictures(origin, id)
    }
    this.close()
    if (clicked instanceof HTMLImageElement) setMagic(clicked, id)
    // Bubbles, so a listener on a surrounding element hears it too, after the image has been given
    // its new id.
    clicked?.dispatchEvent(new Event('change', { bubbles: true }))
    toast('{Nicechoice}')
  }
}

/** Every copy on the page shows the new picture, and the owner's record keeps it. */
function replacePictures(origin: string, id: string): void {
  // Escaped because a quote or backslash in the origin would break the selector.
  const copies = `:is(img, picture)[data-origin="${CSS.escape(origin)}"]`
  for (const copy of document.querySelectorAll<HTMLElement>(copies)) {
    // Read before the id is overwritten below, since the old id is what is searched for in the
    // addresses.
    const old = copy.dataset.magicid
    if (copy instanceof HTMLImageElement) setMagic(copy, id)
    // Only a copy that had an id has addresses to rewrite, such as the sources inside a picture
    // element.
    for (const source of old ? copy.children : [])
      for (const name of ['src', 'srcset']) {
        // A srcset may name the old id several times, once for each size, so all are replaced. The
        // new id is given through a function, which keeps a "$" in it from being read as a
        // replacement pattern.
        const address = source.getAttribute(name)
        if (address)
          source.setAttribute(
            name,
            address.replaceAll(old!, () => id),
          )
      }
    copy.dataset.magicid = id
  }
  User.get(ownerOf(origin))?.setPicture(id)
  void refreshHints()
}
