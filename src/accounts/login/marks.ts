/*
 * Inline SVG marks kept as ready markup, 20 pixels square and hidden from screen readers, so the
 * control that holds one needs words of its own.
 */
import { markup } from '../../base/markup'

/** The provider's mark: four arcs of its colours, and the bar. */
export const GOOGLE = markup`<svg viewBox="0 0 24 24" width="20" height="20" fill="none" stroke-width="4" aria-hidden="true">
  <path stroke="#ea4335" d="M18.4 6.6A9 9 0 0 0 4.2 7.5"/><path stroke="#fbbc05" d="M4.2 7.5a9 9 0 0 0 0 9"/>
  <path stroke="#34a853" d="M4.2 16.5a9 9 0 0 0 13.6 2.4"/><path stroke="#4285f4" d="M17.8 18.9A9 9 0 0 0 21 12h-9"/>
</svg>`

/**
 * Filled with currentColor, so it follows the text colour around it.
 */
export const APPLE = markup`<svg viewBox="0 0 24 24" width="20" height="20" fill="currentColor" aria-hidden="true">
  <path d="M12 7.5C9 5.5 4 6.5 4 13c0 4 2.8 9 5.3 9 1.2 0 1.6-.7 2.9-.7s1.6.7 2.9.7c2 0 4-3 4.7-5a4.4 4.4 0 0 1-.6-8C17.5 5.8 14.5 6 12 7.5Z"/>
  <path d="M12 6c0-2.3 1.7-4.3 4-4.5 0 2.4-1.7 4.4-4 4.5Z"/>
</svg>`
