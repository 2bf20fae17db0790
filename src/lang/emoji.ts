/** Each emoji with the shortcuts that typing turns into it. "_" stands for a blank. */
const SHORTCUTS: Readonly<Record<string, string>> = {
  '🙂': ':) :-)',
  '😀': ':D =D',
  '😞': ':( :-(',
  '😮': ':-[]',
  '😕': ':/ :-/ :S',
  '🤐': ':X',
  '😐': ':-|',
  '😡': ':-*',
  '😉': ';v)',
  '♠': '!s !S',
  '❤️': '!H !h',
  '🔶': '!D !d',
  '♣': '!C !c',
  '🆚': '_vs_',
  '🐑': ':sheep:',
  '🐏': ':ram:',
}

/** The longest first, so that ":-)" wins over what it ends with. */
const byShortcut = Object.entries(SHORTCUTS)
  .flatMap(([emoji, shortcuts]) =>
    shortcuts.split(' ').map(written => {
      const before = written.startsWith('_') ? ' ' : ''
      const after = written.endsWith('_') ? ' ' : ''
      return { shortcut: written.replaceAll('_', ' '), emoji: before + emoji + after }
    }),
  )
  .sort((a, b) => b.shortcut.length - a.shortcut.length)

export const isEmoji = (text: string): boolean => Object.hasOwn(SHORTCUTS, text)

/** The typed text with a shortcut at its end turned into its emoji. */
export function withEmoji(typed: string): string {
  const found = byShortcut.find(({ shortcut }) => typed.endsWith(shortcut))
  // An address that is being typed is no wry face.
  if (!found || /https?:\/$/i.test(typed)) return typed
  return typed.slice(0, -found.shortcut.length) + found.emoji
}
