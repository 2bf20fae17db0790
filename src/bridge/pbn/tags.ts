/** A tag with the text that follows it up to the next one: [Auction "N"] and its lines of calls. */
export interface PbnTag {
  /** In lower case. */
  name: string
  value: string | undefined
  section: string
}

const TAG_LINE = /^\s*\[\s*(\w+)\s*(?:"((?:[^"]|"(?!\s*\]))*)"\s*)?\]\s*(?:;.*|(\{.*))?$/
/** Tags that follow each other at the start of a line: behind "%" or ";" they do not count. */
const TAGS_ON_LINE = /^(?:[^\S\n]*\[\s*\w+\s*"[^"\n]*"\s*\])+/gm
const TAG = /\[\s*\w+\s*"[^"\n]*"\s*\]/g
/** One board may have several of these. */
const LISTED = new Set(['note', 'variant'])
/** Quoted values and the rest of a line behind ";" or "%" are passed over: a brace in them opens no comment. */
const BRACED = /"[^"\n]*"|^%.*|;.*|(\{[^{}]*\})/gm

/** The blocks of a file, parted by empty lines; those inside a comment part nothing. */
export function pbnBlocks(text: string): string[] {
  return text
    .replace(/\r\n?/g, '\n')
    .replace(BRACED, (whole, comment?: string) => comment?.replace(/\n\s*\n/g, '\n') ?? whole)
    .replace(TAGS_ON_LINE, tags => tags.match(TAG)?.join('\n') ?? tags)
    .split(/\n(?:[^\S\n]*\n)+/)
    .flatMap(partBoards)
}

/** Some programs leave no empty line between boards. There a tag that comes again begins the next board. */
function partBoards(block: string): string[] {
  const lines = block.split('\n')
  const names = lines.map(line => TAG_LINE.exec(line)?.[1]?.toLowerCase())
  const lastDeal = names.lastIndexOf('deal')
  const starts = [0]
  let seen = new Set<string>()
  names.forEach((name, at) => {
    if (!name) return
    if (seen.has(name) && seen.has('deal') && at <= lastDeal && !LISTED.has(name)) {
      starts.push(at)
      seen = new Set()
    }
    seen.add(name)
  })
  return starts.map((start, index) => lines.slice(start, starts[index + 1]).join('\n'))
}

/** The calls or cards of a section without the words between them. */
export const withoutComments = (section: string): string => section.replace(/\{[^}]*\}?|;.*/g, ' ').trim()

/**
 * The tags of a block. The value "#" repeats that of the former block, and its section too when the tag has none.
 * Lines that begin with "%" are for other programs.
 */
export function pbnTags(block: string, former: readonly PbnTag[]): PbnTag[] {
  const tags: PbnTag[] = []
  const formerByName = new Map(former.map(tag => [tag.name, tag]))
  for (const line of block.split('\n')) {
    const [, name, value, comment] = TAG_LINE.exec(line) ?? []
    const last = tags.at(-1)
    if (name) tags.push({ name: name.toLowerCase(), value, section: comment ? `${comment}\n` : '' })
    else if (last && !line.startsWith('%')) last.section += `${line}\n`
  }
  return tags.map(({ name, value, section }) => {
    const text = section.trim()
    if (value !== '#') return { name, value, section: text }
    const repeated = formerByName.get(name)
    return { name, value: repeated?.value, section: text || (repeated?.section ?? '') }
  })
}
