import { stored } from '../../base/storage'
import type { Game } from '../../table/game'
import { markHandled } from '../../table/handled'
import { getShow, type Scale } from './amounts'
import type { PokerRoutes } from './records'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "BB": amounts are shown in big blinds. */
    pokershowingmode: string
  }
}

declare module '../../table/watcher' {
  interface TableEvents {
    /** Amounts are shown in another unit now. */
    moneyscale: undefined
  }
}

/** Draws the amounts of a poker table, in its currency or in big blinds. */
export class Money implements Scale, PokerRoutes {
  big: number | undefined
  private showingMode = stored.get('pokershowingmode') ?? ''

  constructor(private readonly game: Pick<Game, 'areas' | 'scope' | 'watcher'>) {}

  start(): void {
    this.game.scope.listen<MouseEvent>(this.game.areas.playZone, 'click', event => {
      if (!(event.target as Element).closest('.play_cash, .play_bet, .poker-pot')) return
      markHandled(event)
      this.showingMode = this.showingMode ? '' : 'BB'
      stored.set('pokershowingmode', this.showingMode)
      this.refreshValues()
    })
  }

  get blindScale(): boolean {
    return this.showingMode === 'BB' && this.big !== undefined
  }

  /** The element shows the amount from now on, whatever the unit. */
  draw(element: HTMLElement, value: string | number, numeric = false): void {
    element.setAttribute('scalablevalue', String(value))
    element.toggleAttribute('data-numeric', numeric)
    element.title = String(value)
    element.textContent = getShow(value, this, numeric)
  }

  /** Also in the currency: amounts that came before the first blinds were drawn as they came. */
  route_blinds(big: number | undefined): void {
    if (big === this.big) return
    this.big = big
    this.refreshValues()
  }

  private refreshValues(): void {
    for (const element of this.game.areas.playZone.querySelectorAll<HTMLElement>('[scalablevalue]')) {
      this.draw(element, element.getAttribute('scalablevalue')!, element.hasAttribute('data-numeric'))
    }
    this.game.watcher.call('moneyscale')
  }
}
