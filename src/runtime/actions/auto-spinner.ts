/*
 * Marks a pressed button as busy while the page shows no reaction, and swallows further presses as
 * long as the mark is visible. A capture listener on the document picks the button and opens its
 * record in `watched`. From then on a mutation observer, a short delay and a time limit share that
 * record, and whichever finds the wait over goes through autoSpinEnd, which drops the record and
 * the other two with it.
 */
import { Scope } from '../../base/scope'
import { isTestAudience } from '../../base/test-audience'
import { cssInject } from '../styles'

/** Places whose buttons answer in their own way. */
const QUIET = '.bidbox, ozu-chat, .chat_area, .mediacontrols, [data-nospinner]'
const SHOW_AFTER = 120
const END_AFTER = 5000

const watched = new WeakMap<Element, { scope: Scope; isShown: boolean }>()

/** Shows that a pressed button is busy when nothing on the page has changed a moment later. */
export function startAutoSpinner(): void {
  // Undefined until the first click, which asks the question; presses before the answer count as
  // off and get no spinner.
  let isOn: boolean | undefined
  document.addEventListener(
    'click',
    event => {
      if (isOn === undefined) {
        isOn = false
        void isTestAudience(0).then(answer => {
          isOn = answer
        })
      }
      const button = event.target instanceof Element ? event.target.closest('button') : null
      if (!button) return
      const record = watched.get(button)
      if (record?.isShown) {
        // The capture phase comes before handlers further in, so a repeated press on a spinning
        // button does not reach them.
        event.stopImmediatePropagation()
        event.preventDefault()
      } else if (!record && isOn && !button.disabled && !('spinner' in button.dataset) && !button.closest(QUIET)) {
        watch(button)
      }
    },
    { capture: true },
  )
}

/** Ends the spinner that a press started. */
export function autoSpinEnd(button: Element): void {
  const record = watched.get(button)
  if (!record) return
  watched.delete(button)
  record.scope.end()
  // A press that ended before the delay put no class on, so none is taken off.
  if (record.isShown) button.classList.remove('spinner')
}

function watch(button: HTMLButtonElement): void {
  const record = { scope: new Scope(), isShown: false }
  watched.set(button, record)
  const changes = new MutationObserver(records => {
    // Changes within the button, the spinner class itself included, do not count as an answer; a
    // change elsewhere does.
    if (!button.isConnected || records.some(({ target }) => !button.contains(target))) autoSpinEnd(button)
  })
  changes.observe(document, {
    childList: true,
    subtree: true,
    attributes: true,
    attributeFilter: ['class', 'style', 'hidden'],
  })
  const showing = setTimeout(() => {
    if (!button.isConnected) return autoSpinEnd(button)
    record.isShown = true
    void cssInject('spinner')
    button.classList.add('spinner')
  }, SHOW_AFTER)
  // Both timers start at the press: shown after 120 ms and ended after 5000, a spinner lasts about
  // 4880 ms at most.
  const ending = setTimeout(() => autoSpinEnd(button), END_AFTER)
  record.scope.add(() => changes.disconnect())
  record.scope.add(() => clearTimeout(showing))
  record.scope.add(() => clearTimeout(ending))
}
