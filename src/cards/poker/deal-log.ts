import { type Markup, markup } from '../../base/markup'
import { setContent } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import type { Money } from './money'
import type { PokerRoutes } from './records'

/** The log names players, so of its markup only bold, line breaks and spans with a class are kept. */
function keptOf(node: Node): Markup {
  if (!(node instanceof Element)) return markup`${node instanceof Text && node.data}`
  const inner = [...node.childNodes].map(keptOf)
  if (node.localName === 'br') return markup`<br>`
  if (node.localName === 'b') return markup`<b>${inner}</b>`
  return node.localName === 'span' ? markup`<span class="${node.className}">${inner}</span>` : markup`${inner}`
}

/** What has happened in this deal; a click on it opens the last deal. */
export class DealLog implements PokerRoutes {
  readonly logHolder: HTMLElement

  constructor(
    private readonly money: Money,
    onclick: () => void,
  ) {
    this.logHolder = construct('button.poker-log.clickable.hideempty[name=deallog][title={Poker_lastdeal}]', onclick)
  }

  route_deallog(text: string): void {
    this.logHolder.replaceChildren()
    this.route_adddeallog(text)
  }

  route_adddeallog(text: string): void {
    if (!text) return
    // The box is a reversed column, which keeps its last line in sight.
    const lines = construct('span')
    this.logHolder.prepend(lines)
    setContent(lines, keptOf(new DOMParser().parseFromString(text, 'text/html').body))
    for (const bold of lines.querySelectorAll('b')) {
      if (!Number(bold.textContent)) continue
      bold.classList.add('money')
      this.money.draw(bold, bold.textContent, true)
    }
  }
}
