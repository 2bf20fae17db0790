/*
 * Builds the footer's markup from a config whose fields are all optional. The style sheet is
 * requested first, then the store badges, a row of links and the operator line are joined; badges
 * and operator line are undefined when the values they need are missing. In the phone app or under
 * Tauri the result is empty markup and no style sheet is requested.
 */
import { deployment } from '../base/deployment'
import { env } from '../base/env'
import { asWritten, type Markup, markup } from '../base/markup'
import { bridge } from '../base/phone-app'
import { cssInject } from '../runtime/styles'

declare module '../runtime/modules/loader' {
  interface LazyModules {
    'mods/footer': { siteFooter: typeof siteFooter }
  }
}

export interface FooterConfig {
  /** Addresses of pages. */
  terms?: string
  privacy?: string
  eula?: string
  pricing?: string
  /** A mail address. */
  contact?: string
  /** The app's ids in the stores, and the folder of their badges. */
  play?: string
  appstore?: string
  badges?: string
  operator?: string
  operatorUrl?: string
  /** The operator's page in the operator's own language. */
  operatorUrlLocal?: string
}

/**
 * A missing or empty address is returned as it is, so the caller gets a falsy value instead of an
 * anchor.
 */
const link = (address: string | undefined, content: string | Markup) =>
  address && markup`<a href="${address}" target="_blank" rel="noopener">${content}</a>`

/** The site's legal links, store badges and operator; apps have none. */
export function siteFooter(config: FooterConfig = {}): Markup {
  if (bridge() || env.isTauri) return markup``
  void cssInject('footer')
  const { terms, privacy, eula, pricing, contact } = config
  const links = [
    link(terms, '{Termsofservice}'),
    link(privacy, '{Privacypolicy}'),
    link(eula, 'EULA'),
    link(pricing, '{Pricing}'),
    contact && markup`<a href="mailto:${contact}">{Contact}</a>`,
  ]
  return markup`<footer class="sitefooter">${storeBadges(config)}<div class="links">${links}</div>${operatorLine(config)}</footer>`
}

function storeBadges({ badges, play, appstore }: FooterConfig): Markup | undefined {
  // The pictures come from the badges folder, so ids without it show nothing; one id of the two is
  // enough.
  if (!badges || !(play || appstore)) return undefined
  const badge = (file: string, alt: string) => markup`<img src="${badges}/${file}" alt="${alt}" height="40">`
  const google = play && `https://play.google.com/store/apps/details?id=${encodeURIComponent(play)}`
  // The path already brings "id", so a leading one is cut: "id123" and "123" both end in "id123".
  const apple = appstore && `https://apps.apple.com/app/id${encodeURIComponent(appstore.replace(/^id/, ''))}`
  return markup`<div class="stores">${link(google, badge('google-play.png', 'Get it on Google Play'))}${link(
    apple,
    badge('app-store.svg', 'Download on the App Store'),
  )}</div>`
}

function operatorLine({ operator, operatorUrl, operatorUrlLocal }: FooterConfig): Markup | undefined {
  if (!operator) return undefined
  const { since, language } = deployment.operator ?? {}
  const year = new Date().getFullYear()
  // A prefix test, so "de" also matches "de-AT"; the browser's language counts only when the
  // document names none.
  const isLocal = language && (document.documentElement.lang || navigator.language).startsWith(language)
  const address = (isLocal && operatorUrlLocal) || operatorUrl || '#'
  // A since of 2019 gives "2019–2024" in 2024; an absent, current or later one leaves just the
  // year.
  return markup`<div>© ${since && since < year ? `${since}–${year}` : year} ${link(address, asWritten(operator))}</div>`
}
