import { log } from '../../base/log'
import { resetTransformed, restoreTransformed } from './transformed'

declare global {
  interface WindowEventMap {
    /** The page has a new size and has come to rest: whoever lays out by measure does it again. */
    winresize: Event
  }
  interface DocumentEventMap {
    /** The shell has changed its columns. */
    widechange: Event
  }
}

const REST = 300

/** Follows the size of the page: `winresize` for features, `--vmin100` for style sheets. */
export function startResize(): void {
  let restoring: ReturnType<typeof setTimeout> | undefined
  const onResize = (pause: number) => {
    const { clientWidth, clientHeight } = document.documentElement
    log(`RESIZE: ${clientWidth}x${clientHeight}`)
    checkVmin()
    resetTransformed()
    clearTimeout(restoring)
    restoring = setTimeout(restoreTransformed, REST)
    if (pause) setTimeout(tell, pause)
    else tell()
  }
  window.addEventListener('resize', () => onResize(REST))
  document.addEventListener('widechange', checkVmin)
  if (document.readyState === 'complete') onResize(0)
  else checkVmin()
}

const tell = () => window.dispatchEvent(new Event('winresize'))

/** The smaller side of the area that the pages share. */
function checkVmin(): void {
  const area = document.querySelector('.swipeholder') ?? document.body
  if (!area?.clientHeight) return
  const smaller = Math.min(area.clientHeight, area.clientWidth)
  log(`vmin100: ${smaller}px`)
  document.documentElement.style.setProperty('--vmin100', `${smaller}px`)
}
