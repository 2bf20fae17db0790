/** A command of the client: `type=sit item=game_31 focus=0`. */
export interface Command {
  type: string
  fields: Record<string, string>
}

const FIELD = /([a-z][a-z\d_]*)=(?:"([^"]*)"|'([^'"\s]*)'|([^"'`\s]*))(?: |$)/y

/**
 * Reads a command line: fields apart by one blank, each bare, single-quoted, or in double quotes as an encoded text.
 * The older form `register g=<game>` has the type "register". Throws with what is wrong.
 */
export function parseCommand(line: string): Command {
  const text = line.startsWith('register g=') ? `type=register ${line.slice(9)}` : line
  const fields: Record<string, string> = {}
  FIELD.lastIndex = 0
  while (FIELD.lastIndex < text.length) {
    const start = FIELD.lastIndex
    const match = FIELD.exec(text)
    if (!match) throw new Error(`no field can be read at "${text.slice(start)}"`)
    const [, name, encoded, quoted, bare] = match
    fields[name!] = encoded === undefined ? (quoted ?? bare ?? '') : decodeURIComponent(encoded)
  }
  const { type, ...rest } = fields
  if (!text.startsWith('type=')) throw new Error('the first field is not "type"')
  if (!type || !/^[a-z][a-z\d_/]*$/.test(type)) throw new Error(`"${type}" is no command`)
  return { type, fields: rest }
}
