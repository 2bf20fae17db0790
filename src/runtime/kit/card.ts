import { Markup, markup } from '../../base/markup'
import { type Content, insertContent, setContent } from '../../lang/phrases'
import { icon } from '../icons'
import { fillMagicIMG } from '../pictures/images'
import type { BigWindowOptions } from './bigwindow'
import { construct } from './construct'
import { checkValidity } from './fields'
import type { BigWindow } from './stack'

/** Where markup wants the close control, "<-close->"; the cleaner of outside markup writes it as a text. */
const CLOSE_MARK = /<-close->|&lt;-close-&gt;/

let titles = 0

const closeControl = (): Markup =>
  markup`<button type="button" class="closebutton righttop" data-closeselect="close" aria-label="{Close}">${icon('close')}</button>`

/** Puts the content into the window, in a card when the options ask for one. Without content what is there stays. */
export function fillWindow(window: BigWindow, options: BigWindowOptions, content: Content): void {
  // A card has its control already.
  if (options.head === 'standard' || options.title || options.picture) fillCard(window, options, withClose(content, ''))
  else if (content) {
    // A bare text needs an element to stand in.
    const body = content instanceof Markup ? withClose(content, closeControl()) : markup`<p>${content}</p>`
    setContent(window, markup`${body}${options.closebutton && closeControl()}`)
  } else if (options.closebutton && !window.querySelector('.closebutton')) {
    insertContent(window, 'beforeend', closeControl())
  }
  if (window.querySelector('.closebutton, [data-closeselect="cancel"]')) window.classList.add('closeable')
  markBody(window)
  if (window.querySelector('[data-checkvalidity], button[default]')) {
    window.dataset.validityform = '1'
    checkValidity(window)
  }
}

/** The card: close control, title line, body. */
function fillCard(window: BigWindow, { title, picture, simple, fullsize }: BigWindowOptions, content: Content): void {
  const card = construct('.stdcard.column')
  card.classList.toggle('leftedit', !simple)
  card.classList.toggle('editform', !simple)
  card.classList.toggle('fullsize', fullsize === true)
  setContent(card, markup`${closeControl()}<div class="title flexline" role="heading" aria-level="2"></div>`)
  construct('.winbody.column', card)
  window.replaceChildren(card)
  setTitle(window, title, picture)
  setBody(window, content)
}

export function setTitle(window: BigWindow, title: Content, picture: string | undefined): void {
  const line = window.querySelector('.stdcard > .title')
  if (!line) return
  setContent(line, picture ? fillMagicIMG(picture, { size: 24, nozoom: true }) : '')
  const text = construct(`#window-title-${++titles}`, line)
  setContent(text, title || '\u00A0')
  window.setAttribute('aria-labelledby', text.id)
}

const WORDS = 'h1, h2, h3, [role="heading"], .speech, p'

/** Whoever listens hears first what a window is called: one without a title, by its first words. */
export function nameWindow(window: BigWindow): void {
  const name = window.getAttribute('aria-labelledby')
  if (window.ariaLabel || (name && window.querySelector(`#${name}`))) return
  const words = [...window.querySelectorAll(WORDS)].find(({ textContent }) => textContent.trim())
  if (!words) {
    window.removeAttribute('aria-labelledby')
    return
  }
  words.id ||= `window-title-${++titles}`
  window.setAttribute('aria-labelledby', words.id)
}

export function setBody(window: BigWindow, content: Content): void {
  const body = window.querySelector('.winbody')
  if (body) setContent(body, content)
}

/** The replacement is a function, since "$" means something in a replacement text. */
const withClose = (content: Content, control: Markup | ''): Content =>
  content instanceof Markup ? Markup.unchecked(content.html.replace(CLOSE_MARK, () => String(control))) : content

const CONTENT = ':scope > :not(button, .righttop, .closebutton, .announcer)'

/** The window's sizes act on its first child that is no control; one that comes later is marked when it comes. */
function markBody(window: BigWindow): void {
  if (window.querySelector(':scope > [data-role="body"]')) return
  const body = window.querySelector<HTMLElement>(CONTENT)
  if (body) {
    body.dataset.role = 'body'
    return
  }
  const watcher = new MutationObserver(() => {
    if (!window.querySelector(CONTENT)) return
    watcher.disconnect()
    markBody(window)
  })
  watcher.observe(window, { childList: true })
}
