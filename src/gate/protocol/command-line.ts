import { encodeText } from '../../base/text'

/** A value in the quotes that the service wants around it. */
class Quoted {
  constructor(readonly write: (isNested: boolean) => string) {}
}

/** Bare values are written as they are: ids, numbers, flags (1 and 0). An undefined one leaves its field out. */
export type FieldValue = string | number | boolean | undefined | Quoted
export type Fields = Readonly<Record<string, FieldValue>>

/**
 * A command as the game service reads it: `commandLine('reg', { reger: 5, on: true })` gives "type=reg reger=5 on=1".
 * No value can end its field and begin another: what would do that is left out of it.
 */
export const commandLine = (type: string, fields: Fields = {}): string => fieldLine({ type, ...fields })

/** The fields alone, for services that name the command in the method: "event=77 on=1". */
export const fieldLine = (fields: Fields): string => join(fields, false)

/** Fields that go as an encoded text, where quotes may hold blanks: `encoded(innerFields({ adj: quoted('A+ B-') }))`. */
export const innerFields = (fields: Fields): string => join(fields, true)

/** What people write, and whatever else may hold blanks and quotes: data="Good%20luck!" */
export const encoded = (text: string): Quoted => new Quoted(() => `"${encodeText(text)}"`)

/** An id in double quotes: recipient="17" */
export const quoted = (value: string | number): Quoted =>
  new Quoted(isNested => `"${isNested ? unquoted(value) : plain(value)}"`)

/** A short value in single quotes: seed='5f' */
export const single = (value: unknown): Quoted =>
  new Quoted(isNested => `'${isNested ? unquoted(value) : plain(value)}'`)

/** A structured value: prefs={"system":"sayc"} */
export const json = (value: unknown): Quoted =>
  new Quoted(() =>
    JSON.stringify(value).replace(/\s/g, blank => `\\u${blank.charCodeAt(0).toString(16).padStart(4, '0')}`),
  )

/** Fields inside a field, where single quotes hold blanks too: data="game=PREF title='Friday night'" */
export const nested = (...groups: readonly Fields[]): Quoted =>
  // The service decodes what stands in double quotes.
  new Quoted(
    () =>
      `"${groups
        .flatMap(fields => join(fields, true) || [])
        .join(' ')
        .replaceAll('%', '%25')}"`,
  )

/** The fields of a form, to be sent as an encoded text: " plno=`2` why=`tired`". */
export const formText = (values: Readonly<Record<string, unknown>>): string =>
  Object.entries(values)
    .map(([name, value]) => ` ${name}=\`${String(value).replaceAll('`', '')}\``)
    .join('')

const unquoted = (value: unknown) => String(value).replace(/["'`\p{Cc}]/gu, '')
/** A value without what could end it. */
export const plain = (value: unknown): string => unquoted(value).replace(/\s/g, '')

function join(fields: Fields, isNested: boolean): string {
  return Object.entries(fields)
    .flatMap(([name, value]) => {
      if (value === undefined) return []
      const text = value instanceof Quoted ? value.write(isNested) : plain(typeof value === 'boolean' ? +value : value)
      return `${name}=${text}`
    })
    .join(' ')
}
