/*
 * Turns a database row into a link card for a person or a club. Both renderers pick their columns
 * through one helper that takes the first one with text, and hand path, picture, name and facts to
 * a shared builder. A fact that is missing becomes an empty part, which the builder leaves out.
 */
import { asWritten, type Markup, markup } from '../../base/markup'
import { textOf } from '../../gate/read'
import { needTransliterate, setContent } from '../../lang/phrases'
import { avatar } from '../../runtime/badges/player'
import type { Row } from './rows'

const PICTURE = 48

const first = (row: Row, ...columns: string[]) => columns.map(column => textOf(row[column])).find(Boolean) ?? ''

export function renderPerson(row: Row): HTMLElement {
  const country = first(row, 'country')
  // Spelt in Latin afterwards, one initial could become four letters.
  const [first_name = '', last_name = ''] = ['first_name', 'last_name'].map(name => needTransliterate(first(row, name)))
  return card(
    `/p/${encodeURIComponent(first(row, 'slug', 'id', 'person_id'))}`,
    avatar({ picture_id: first(row, 'picture_id'), first_name, last_name }, PICTURE),
    first(row, 'display_name'),
    [country !== 'RUS' && countryOf(row), cityOf(row), codeOf(row)],
  )
}

export function renderClub(row: Row): HTMLElement {
  const name = first(row, 'name')
  return card(
    `/c/${encodeURIComponent(first(row, 'slug', 'id'))}`,
    avatar({ picture_id: first(row, 'picture_id'), first_name: needTransliterate(name) || '?' }, PICTURE),
    name,
    [cityOf(row), countryOf(row), codeOf(row)],
  )
}

/**
 * An empty string or false stands for a fact that the row does not have.
 */
type Part = Markup | '' | false

function countryOf(row: Row): Part {
  const country = first(row, 'country')
  return country && markup`<span data-country="${country}">${asWritten(country)}</span>`
}

function cityOf(row: Row): Part {
  const city = first(row, 'city_local', 'city')
  return city && asWritten(city)
}

function codeOf(row: Row): Part {
  const code = first(row, 'fed_code')
  return code && markup`<b>${asWritten(code)}</b>`
}

/**
 * Names and facts go through asWritten, so braces in a row's text are shown and not looked up as a
 * phrase.
 */
function card(path: string, picture: Markup, name: string, parts: Part[]): HTMLElement {
  const link = document.createElement('a')
  link.className = 'rowcard'
  link.href = path
  // Empty parts go before the dots are set, so no dot leads or doubles: false, city and code give
  // "city · code".
  const line = parts.filter(Boolean).flatMap((part, at) => (at > 0 ? [' · ', part] : [part]))
  setContent(link, markup`${picture}<span class="name">${asWritten(name)}</span><span class="facts">${line}</span>`)
  return link
}
