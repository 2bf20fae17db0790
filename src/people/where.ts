import { type Markup, markup } from '../base/markup'
import { mapTitle } from '../base/titles'
import { numberOf, recordOf, textOf } from '../gate/read'
import { embedded } from '../runtime/pictures/addresses'

/** Where a person is, ready to show. */
export interface Whereabouts {
  html: Markup
  /** The way there inside the site; empty when there is none. */
  href: string
  playing: boolean
}

/**
 * Reads the service's record of where a person is: {"text":"{Bridge}","icon":"bridge","score":{"a":3,"b":1},
 * "mood":-1,"location":"g/101"}. A score stands there while the person plays. Texts may hold what users wrote.
 */
export function whereSubtitle(where: unknown): Whereabouts | undefined {
  const { text, icon, mood, location } = recordOf(where)
  const score = scoreOf(where)
  const playing = score !== ''
  const name = textOf(icon) ?? ''
  const picture =
    playing &&
    /^[\w-]+$/.test(name) &&
    markup`<img src="${embedded(`icons/64/${name}.png`)}" width="16" height="16" alt="">`
  const title = mapTitle(textOf(text) ?? textOf(where) ?? '')
  const result = (numberOf(mood) ?? 0) < 0 ? markup`<span class="losing">${score}</span>` : score
  const parts = [picture, title, playing && result].filter(Boolean)
  if (parts.length === 0) return undefined
  const html = markup`${parts.map((part, index) => markup`${index > 0 && ' · '}${part}`)}`
  return { html, href: pathOf(textOf(location)), playing }
}

/** "3:1" of the values {"a":3,"b":1}; empty when the person does not play. */
export function scoreOf(where: unknown): string {
  const { score } = recordOf(where)
  const values =
    score instanceof Map ? [...score.values()] : Array.isArray(score) ? score : Object.values(recordOf(score))
  return textOf(score) ?? values.map(value => textOf(value) ?? '').join(':')
}

/** A path of this site, whatever stands in front: "//host" would lead away from it. */
const pathOf = (location = '') => (location ? `/${location.replace(/^[\\/\s]+/, '')}` : '')
