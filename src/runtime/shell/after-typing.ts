const FOCUS_PAUSE = 300

/** Puts work off until the user has left the field; however often it is asked for meanwhile, it runs once. */
export function afterTyping(run: () => void): () => void {
  let isWaiting = false
  const left = () =>
    setTimeout(() => {
      isWaiting = false
      run()
    }, FOCUS_PAUSE)
  return () => {
    if (!isWaiting) document.addEventListener('focusout', left, { capture: true, once: true })
    isWaiting = true
  }
}
