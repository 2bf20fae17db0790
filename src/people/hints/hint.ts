/*
 * Collects hints from the features, lets the queue choose one, and draws it as a line in the
 * `hints` area or opens it in a window. Each refill clears the queue, fires `fillhints` so that
 * listeners add their records again, and shows the winner. The user's answers become marks in the
 * queue, which the next refill respects. Kept marks are loaded once at the start, and until they
 * are in, `update` only notes that a refill is wanted.
 */
import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { fillSlot } from '../../base/slots'
import { session } from '../../gate/session'
import { dataset } from '../../runtime/attributes'
import { icon } from '../../runtime/icons'
import { html } from '../../runtime/kit/elements'
import { getTopBigWindow, makeBigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import { HintQueue, type HintRecord, type KnownHint } from './queue'
import { loadMarks, storeMark } from './store'

export type { HintRecord }

declare module '../../base/bus' {
  interface BusEvents {
    /** Whoever has hints for the present place adds them now. */
    fillhints: typeof Hint
    hintsloaded: undefined
  }
}
declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/hints': typeof import('./hint')
  }
}

const queue = new HintQueue({ now: Date.now, user: () => session.uid, keep: storeMark })
let isLoaded = false
let isWanted = false
let lastKey: string | undefined

/** The site's hints: features add theirs on `fillhints`, and the most urgent one is shown above the room. */
export const Hint = {
  add: (record: HintRecord): void => queue.add(record),
  clear: (): void => queue.clear(),
  done: (id: string): void => queue.done(id),
  isDone: (id: string): boolean => queue.isDone(id),

  /** Adds the hint unless it is known. */
  check(record: HintRecord): void {
    if (!queue.known.has(record.id)) queue.add(record)
  },

  /** Asks for the hints anew, unless the key is that of the last time. */
  update(key?: string): void {
    // Without the kept marks a hint done earlier would look new. The key is dropped here: the
    // refill after loading runs without one, so a later call with a key refills again.
    if (!isLoaded) {
      if (!isWanted) log('hints: update before db completed')
      isWanted = true
    } else if (key !== lastKey) refill(key)
  },

  show(): void {
    const big = queue.candidates.get('big')
    // While another big window is on top the hint is not opened, but it can still stand as the
    // line, since `queue.line` looks at `big` first.
    if (big && !big.showed && !getTopBigWindow() && Hint.showBig(big)) return
    const area = document.getElementById('hints')
    const hint = queue.line ?? queue.fallback
    // The styles may arrive after another refill, so the choice is compared once more before
    // drawing. Identity is enough, because the queue reuses one object for each known id.
    if (area && hint)
      void cssInject('hint').then(
        () => hint === (queue.line ?? queue.fallback) && area.replaceChildren(makeLine(hint, hint === queue.line)),
      )
    else area?.replaceChildren()
  },

  /** Opens the hint's window; false when there is none to open. */
  showBig(given: KnownHint | string, onlyOnce = false): boolean {
    const hint = typeof given === 'string' ? queue.known.get(given) : given
    if (!hint || (onlyOnce && (hint.showed || (hint.type === 'click' && queue.isDone(hint.id))))) return false
    log(`hint: show big ${hint.biginfo}`)
    // Set before the window is awaited, so that a second `show` in the meantime does not open it
    // again.
    hint.showed = true
    void explain(hint)
    return true
  },

  /** The user has taken note. */
  gotit({ id }: HintRecord): void {
    // The mark must come before the refill, or `add` would take the hint in again.
    queue.done(id)
    refill()
  },
}

function refill(key?: string): void {
  // Stored before the event, so a listener that calls `update` with the same key starts no second
  // refill.
  lastKey = key
  queue.clear()
  Bus.fire('fillhints', Hint)
  Hint.show()
}

function makeLine(hint: KnownHint, isClosable: boolean): HTMLElement {
  const { id, text, title, biginfo, details, button } = hint
  const line = markup`<div id="hint_${id}" class="hintline" data-hint="${id}"><span class="hinttext">${!button && '💡 '}${text || title}</span>${
    biginfo && markup`<button type="button" class="control blue" name="details">${details || '{Details}'}</button>`
  }${button && markup`<button type="button" class="default" name="act"${dataset(button.data ?? {})}>${button.text}</button>`}${
    button &&
    isClosable &&
    markup`<button type="button" class="control" name="snooze" aria-label="{Close}">${icon('close')}</button>`
  }${!button && !biginfo && markup`<button type="button" name="gotit">{Gotit}</button>`}</div>`
  return html(line, ({ target }) => {
    const name = (target as Element).closest('button')?.name
    if (name === 'details') Hint.showBig(hint)
    else if (name === 'act') button?.action?.()
    else if (name === 'gotit') Hint.gotit(hint)
    else if (name === 'snooze') {
      // A snoozed hint with `keeplast` may come back at once as the fallback, then without the
      // close button.
      queue.snooze(hint)
      refill()
    }
  })!
}

async function explain(hint: KnownHint): Promise<void> {
  const { text, title, biginfo, button, type, id } = hint
  const window = makeBigWindow(
    { repeatid: 'bighint', title: markup`💡 ${text || title || '{Information}'}`, compact: true },
    markup`<div class="hintinfo hideempty">${biginfo}</div>
      <div class="buttons"><button type="button" class="default" data-closeselect="gotit">${button?.text ?? '{Gotit}'}</button></div>`,
  )
  // Opening the window is enough to finish a click hint. As `wasDone` is read afterwards, closing
  // the window then does nothing more.
  if (type === 'click') Hint.gotit(hint)
  const wasDone = queue.isDone(id)
  await cssInject('hint')
  if ((await window.promiseShow()) !== 'gotit' || wasDone) return
  if (button?.action) button.action()
  else Hint.gotit(hint)
}

Object.assign(globalThis, { hint: Hint })
fillSlot('showHint', Hint.showBig)
// The known hints carry `showed`, which would otherwise keep windows closed for the next user.
Bus.on('loggedout', () => queue.known.clear())
void loadMarks().then(marks => {
  // A mark already made on this page is newer than the stored one and wins.
  for (const { id, next } of marks) if (!queue.marks.has(id)) queue.marks.set(id, next)
  isLoaded = true
  Bus.fire('hintsloaded')
  if (isWanted) Bus.delay(() => refill())
})
