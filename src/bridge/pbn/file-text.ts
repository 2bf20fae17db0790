/** Three accented letters in a row are a Cyrillic word that was read as Western European. */
const CYRILLIC = /[\u00C0-\u00FF]{3}/

/** The text of a file, also of the older programs that write their own country's letters; nothing when it cannot be read. */
export async function textOfFile(file: Blob): Promise<string> {
  const bytes = await file.arrayBuffer().catch(() => new ArrayBuffer())
  const [first, second] = new Uint8Array(bytes)
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    const text = new TextDecoder('windows-1252').decode(bytes)
    return CYRILLIC.test(text) ? new TextDecoder('windows-1251').decode(bytes) : text
  }
}
