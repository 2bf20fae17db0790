/*
 * Switches between sheets by an id that buttons and sheets share, with "0" as the first sheet when
 * a button names none. The buttons beside the pressed one are marked, then the nearest surrounding
 * element that holds a matching sheet is searched for and turned to it.
 */
import { setContent } from '../../lang/phrases'
import { makeVisible, setOnlyChildVisible } from '../kit/elements'

/** Turns to a sheet of a window made of sheets, and marks the button that leads there. */
export function goSheet(element: HTMLElement, id = element.dataset.gosheet || '0'): HTMLElement | undefined {
  const container = element instanceof HTMLButtonElement ? element.parentElement : element
  for (const button of container?.querySelectorAll<HTMLElement>('button[data-gosheet]') ?? []) {
    button.classList.toggle('selected', button.dataset.gosheet === id)
  }
  const name = CSS.escape(id)
  // Climbing outwards finds the closest sheet, so the same id may be used again in another window.
  for (let around: Element | null = container; around; around = around.parentElement) {
    const sheet = around.querySelector<HTMLElement>(`[data-sheet="${name}"], [data-sheetprefix="${name}"]`)
    if (sheet) {
      turnTo(sheet, around, id)
      return sheet
    }
  }
  return undefined
}

function turnTo(sheet: HTMLElement, around: Element, id: string): void {
  if (sheet.parentElement) setOnlyChildVisible(sheet.parentElement, sheet)
  around.querySelector('.slidesheets')?.scrollIntoView({ block: 'start', inline: 'nearest', behavior: 'instant' })
  const window = around.closest('.tabwindow') ?? around.parentElement
  const back = window?.querySelector('.back')
  // Sheet "0" is where one starts, so there is nothing to go back to.
  if (back) makeVisible(back, id !== '0')
  const title = sheet.title || sheet.dataset.title
  const line = window?.querySelector('.title')
  // A sheet without a title leaves the former one standing.
  if (title && line) setContent(line, title)
}
