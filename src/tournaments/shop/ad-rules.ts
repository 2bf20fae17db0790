/** When an advertisement may be shown, and which of our own. */
import { escapeMarkup, Markup } from '../../base/markup'
import { HOUR_MS } from '../../base/time'
import type { HouseAd } from '../../runtime/ads'

/** The table in front. */
export interface AdTable {
  /** A solo, teaching or broadcast table, a rented one, or one that asks for none. */
  isAdFree: boolean
  /** On the player's own clock in a running game without extra time, ms. */
  timeLeft: number | undefined
  chainid: string | undefined
}

export interface AdScene {
  /** A payer, the user without advertisements, or a developer. */
  isExempt: boolean
  isSignedIn: boolean
  paysKnown: boolean
  /** A static page, or one in a frame. */
  isEmbedded: boolean
  isPortrait: boolean
  hasWindow: boolean
  pageRefuses: boolean
  table: AdTable | undefined
}

const HURRY = 60_000

/** Why there is no banner now; nothing when there may be one. */
export function objection(scene: AdScene, isDue: boolean): string | undefined {
  const { table } = scene
  const checks: [boolean | undefined, string][] = [
    [scene.isExempt, 'exempt'],
    [!isDue || !scene.isSignedIn, 'not due'],
    [!scene.paysKnown, 'pays not delivered yet, payer status unknown'],
    [scene.isEmbedded, 'embedded page'],
    [scene.isPortrait, 'portrait screen'],
    [scene.hasWindow, 'a window is open'],
    [scene.pageRefuses, 'canceled by page'],
    [table?.isAdFree, 'canceled by game'],
    [(table?.timeLeft ?? HURRY) < HURRY, `time left ${table?.timeLeft}`],
  ]
  return checks.find(([objects]) => objects)?.[1]
}

const REFILL = 2 * HOUR_MS

/** Our own advertisements: each shows once, and the list is taken anew after two hours. */
export class OwnAds {
  private left: HouseAd[] = []
  private refillAt = 0

  constructor(private readonly all: HouseAd[]) {}

  next(now: number, language: string | undefined, country: string | undefined): Markup | undefined {
    if (this.left.length === 0 && now >= this.refillAt) {
      this.left = [...this.all]
      this.refillAt = now + REFILL
    }
    for (let ad = this.left.pop(); ad; ad = this.left.pop()) {
      const isOut = Date.parse(ad.tilldate ?? '') < now || Date.parse(ad.fromdate ?? '') > now
      if (isOut || (ad.language && ad.language !== language)) continue
      return ad.countries?.includes(country ?? '') === false ? undefined : (ad.html = withTexts(ad))
    }
    return undefined
  }
}

function withTexts({ html, random = {} }: HouseAd): Markup {
  const pick = (whole: string, name: string) => {
    const texts = Object.hasOwn(random, name) ? random[name] : undefined
    return escapeMarkup(texts?.[Math.floor(Math.random() * texts.length)] ?? whole)
  }
  return Markup.unchecked(html.html.replace(/\$(\w+)/g, pick))
}
