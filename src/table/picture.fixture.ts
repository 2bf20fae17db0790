/** What a player sees: cards, figures and bones in their places, marks, buttons, and words. It runs in the page, and uses nothing else. */
export function picture(): string[] {
  const shown = [...document.querySelectorAll<HTMLElement & { str?: string }>('.playarea *, dialog[open] *')]
  return shown.flatMap(element => {
    const { width, height } = element.getBoundingClientRect()
    if (width < 2 || height < 2 || !element.checkVisibility({ opacityProperty: true, visibilityProperty: true }))
      return []
    const words = [...element.childNodes].flatMap(node => (node instanceof Text && node.data.trim()) || [])
    const { owner, premove, mistake, solution, notation, bone } = element.dataset
    const piece = element.matches('.solid_card, .fig, .dominobone, .cell.marked') && [
      element.className.match(/marked|unplayable/)?.[0],
      ...[owner, premove, mistake, solution, notation, bone ?? element.str],
    ]
    const button = element instanceof HTMLButtonElement &&
      !element.textContent && [
        `button ${element.title || element.ariaLabel || element.className}${element.disabled ? ' (off)' : ''}`,
      ]
    return [...(piece ? [piece.join()] : []), ...(button || []), ...words]
  })
}

/** The entries of the first list that the second has not, or not so often. */
export function without(list: readonly string[], other: readonly string[]): string[] {
  const rest = [...other]
  return list.filter(entry => !rest.includes(entry) || void rest.splice(rest.indexOf(entry), 1))
}
