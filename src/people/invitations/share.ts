import { deployment } from '../../base/deployment'
import { type Markup, markup } from '../../base/markup'
import { bridge } from '../../base/phone-app'
import { type SiteLink, siteLink } from '../../base/site-link'
import { API } from '../../core/commands/api'
import { textOf } from '../../gate/read'
import type { Content } from '../../lang/phrases'
import { inappBrowser } from '../../runtime/client-pages'
import { icon } from '../../runtime/icons'
import { hide, html } from '../../runtime/kit/elements'
import { askConfirm, type BigWindow, makeBigWindow, toast } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'

declare module '../../base/phone-app' {
  interface PhoneBridge {
    /** Opens the phone's share sheet. */
    share?(what: { message: string; url: string; chooserTitle: string }): void
  }
}
declare module '../../base/deployment' {
  interface Deployment {
    /** The social network's page that shares a link; without it the button is not offered. */
    sharePage?: string
    /** The same page on the network's host for phones. */
    shareMobilePage?: string
    /** Addresses that hand a text to a messenger, where they are not the usual ones. */
    messengers?: Partial<typeof MESSENGERS>
  }
}

const MESSENGERS = { whatsapp: 'whatsapp://send', viber: 'viber://forward', telegram: 'tg://msg_url' }
type Messenger = keyof typeof MESSENGERS

export interface ShareOptions {
  url?: SiteLink | undefined
  heading?: Content
  text?: Content
  title?: Content
  /** What the link's code belongs to ("team_12"); with it the code can be reset. */
  origin?: string | undefined
  code?: string | undefined
  /** Nobody can join without the link. */
  needcode?: unknown
  byorigin?: string | undefined
}

/** Some networks drop the query of a link: "/t/57?A1" becomes "/t/57-inv-A1". */
export const pathForm = (url: string): string => (url.includes('inv=') ? url : url.replace('?', '-inv-'))

/** Blanks become "%20": messengers show a "+" as it stands. */
function withQuery(address: string, fields: Readonly<Record<string, string>>): string {
  return `${address}?${String(new URLSearchParams(fields)).replaceAll('+', '%20')}`
}

/** The address that hands a link to a messenger. */
export function messengerLink(messenger: Messenger, url: string, text: string): string {
  const fields = messenger === 'telegram' ? { url, text } : { text: text ? `${text}, ${url}` : url }
  return withQuery(deployment.messengers?.[messenger] ?? MESSENGERS[messenger], fields)
}

const plain = (content: Content) => html(markup`<i>${content}</i>`)?.textContent ?? ''

/** Offers a link to copy and to send. */
export async function shareUrl(options: ShareOptions): Promise<void> {
  const link = { ...options, url: options.url || siteLink() }
  const share = bridge()?.share
  if (share) return share({ message: plain(link.text), url: link.url, chooserTitle: plain(link.title) })
  await cssInject('invitations')
  const open = document.querySelector<HTMLElement>('#sharelink[open]')
  const title = link.heading || link.text || link.title || '{Invitationlink}'
  const window = open ?? makeBigWindow({ repeatid: 'sharelink', title, compact: true }, shareMarkup(link))
  window.dataset.byorigin = link.byorigin ?? ''
  if (open) return
  window.classList.add('invitewindow')
  window.onclick = ({ target }) => {
    const way = (target as Element).closest<HTMLElement>('[data-value]')?.dataset.value
    if (way === 'reset') void resetCode(window, link)
    else if (way) send(way, link.url, plain(link.text), plain(link.title))
  }
  await (window as BigWindow).show()
}

function shareMarkup({ url, origin, needcode }: ShareOptions): Markup {
  const way = (value: string, name: string) => markup`<button type="button" data-value="${value}">${name}</button>`
  return markup`<div class="flexline linkline">
      <button type="button" class="link copyfield" data-toclipboard="*" title="{Copylink}"><span class="ellipsis">${url}</span>${icon('copy')}</button>${
        origin &&
        markup`<button type="button" class="control" data-value="reset" title="{Revoke}" aria-label="{Revoke}">${icon('refresh')}</button>`
      }</div>
    <div class="shareways">${way('whatsapp', 'WhatsApp')}${way('viber', 'Viber')}${way('telegram', 'Telegram')}${
      deployment.sharePage && way('facebook', 'Facebook')
    }${'share' in navigator && way('share', '{Share}')}</div>${Boolean(needcode) && markup`<p>{Theycannotjoinwithoutinvitation}</p>`}
    <p class="soft small">{Invite_help}</p>`
}

function send(way: string, url: string, text: string, title: string): void {
  if (way === 'share') {
    // Closing the sheet counts as a failure.
    navigator.share({ url, text, title }).catch(() => {})
  } else if (way === 'facebook') {
    const { sharePage = '', shareMobilePage = sharePage } = deployment
    const fields = { display: 'page', u: pathForm(url), t: text, redirect_url: siteLink() }
    inappBrowser(
      bridge()
        ? withQuery('fb://faceweb', { fhref: withQuery(shareMobilePage, fields) })
        : withQuery(sharePage, fields),
    )
  } else globalThis.open(messengerLink(way as Messenger, url, text), '_system', 'location=yes')
}

async function resetCode(window: HTMLElement, link: ShareOptions & { url: SiteLink }): Promise<void> {
  if (!(await askConfirm('{Revokethisinvitation}'))) return
  const reply = await API('/invitationcode_reset', { origin: link.origin })
  if (!reply?.ok) return
  const code = textOf(reply.code)
  if (!link.code || !code) {
    void hide(window)
    return
  }
  link.url = siteLink(link.url.replace(link.code, () => code))
  link.code = code
  window.querySelector('.copyfield > span')!.textContent = link.url
  toast('✅ OK')
}
