import { type Markup, markup } from '../base/markup'

/** Markup is for texts that shall stand exactly as written: `asWritten`. */
export type AttributeValue = string | number | boolean | Markup | null | undefined

/** Attributes for a template: markup`<i${attributes({ title, class: 'on' })}>`; false and missing ones are left out. */
export function attributes(values: Readonly<Record<string, AttributeValue>>): Markup {
  const written = Object.entries(values).filter(([, value]) => value !== undefined && value !== null && value !== false)
  return markup`${written.map(([name, value]) => markup` ${name}="${value === true ? '' : value}"`)}`
}

/** The same for data attributes: { gameId: 5 } gives data-game-id="5". */
export function dataset(values: Readonly<Record<string, AttributeValue>>): Markup {
  const named = Object.entries(values).map(([name, value]) => [`data-${kebab(name)}`, value === true ? '1' : value])
  return attributes(Object.fromEntries(named))
}

const kebab = (name: string) => name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)
