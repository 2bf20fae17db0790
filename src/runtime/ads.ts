import { type AdNetwork, deployment } from '../base/deployment'
import { env } from '../base/env'
import { type Markup, markup } from '../base/markup'
import { bridge } from '../base/phone-app'
import { loadModule } from './modules/loader'

declare module './modules/loader' {
  interface LazyModules {
    /** Full-screen advertisements. */
    'mods/yandex_ad': { start(network: AdNetwork): void }
  }
}

export interface HouseAd {
  id: string
  /** What it shows; "$name" stands for one of the texts that `random` has under that name. */
  html: Markup
  random?: Readonly<Record<string, readonly string[]>>
  fromdate?: string
  tilldate?: string
  language?: string
  countries?: readonly string[]
}

/** Our own advertisements. */
export const allAds: HouseAd[] = [
  {
    id: 'nomoreads',
    random: { buybutton: ['{Youveconvincedme}', '{Removeads}', '{Disableads}', '{Buynow}'] },
    html: markup`<h2>{Annoying_ads}</h2>
      <p>{Any_subscription_disables_ads_fulltext}</p>
      <button class="default" data-buy="disableads;premium;club" data-closeselect="shopping">$buybutton</button>`,
  },
]

/** Advertisements come once the page has loaded, and never where they would stand in the way. */
export function startAds(): void {
  const { ads, domains } = deployment
  if (!ads || env.DOMAIN !== domains.main || env.INFRAME || env.ADMIN || bridge() || env.LOCALTEST) return
  void loadModule('mods/yandex_ad').then(banners => banners?.start(ads))
}
