import type { DOMPurify } from 'dompurify'

/** A web address somewhere in the label, or a label that is nothing but "site.example/page". */
const WRITTEN = /(?:https?:\/\/|www\.)[^\s"'<>)\]]+|^(?:[\p{L}\d-]+\.)+\p{L}{2,}(?:[/?#]\S*)?$/iu

/** "Rules.pdf" is a file. */
const FILE = /^[^/]*\.(?:pdf|docx?|xlsx?|txt|png|jpe?g)$/i

function addressOf(text: string): URL | undefined {
  return URL.parse(/^https?:/i.test(text) ? text : `https://${text}`) ?? undefined
}

const bare = ({ host, pathname, search }: URL) =>
  [host.replace(/^www\./, ''), `${pathname}${search}`.replace(/\/$/, '')] as const

/** What a link may be called: a label that reads as an address must be the one that it opens, or the beginning of it. */
export function trueLabel(label: string, address: string): string {
  // Characters that nobody sees must not hide it.
  const written = WRITTEN.exec(label.replace(/\p{Cf}/gu, '').trim())?.[0].replace(/(?:…|\.{3})$/, '')
  const [claimed, real] = [written && addressOf(written), addressOf(address)]
  if (!written || !real || FILE.test(written)) return label
  const [host, path] = claimed ? bare(claimed) : []
  const [ownHost, ownPath] = bare(real)
  return host === ownHost && ownPath.startsWith(path ?? '') ? label : address
}

/** Lets no link of outside markup read as another address. */
export function guardLabels(purifier: DOMPurify): void {
  purifier.addHook('afterSanitizeAttributes', element => {
    const address = element.localName === 'a' && element.getAttribute('href')
    if (!address) return
    const label = element.textContent ?? ''
    const shown = trueLabel(label, URL.parse(address, location.href)?.href ?? address)
    if (shown !== label) element.textContent = shown
  })
}
