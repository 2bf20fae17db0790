import { isTestAudience } from '../base/audience'
import { env } from '../base/env'
import type { PanelFrame } from './frame'
import { OnlineCount } from './online-count'

/** In a fuller hall the people are only listed: what each of them does would be hundreds of topics. */
const MANY = 60

/** Who else is in the hall in front. The list has a tab only while somebody is there. */
export class Lookers {
  readonly list = document.createElement('ozu-liveusers')
  private readonly online: OnlineCount
  private isAllowed = !env.OZVENA

  constructor(
    private readonly panel: PanelFrame,
    changed: () => void,
  ) {
    this.online = new OnlineCount(() => {
      const { count } = this.online
      this.list.dataset.tabhidden = count > 0 ? '' : '1'
      this.list.dataset.count = String(count || '')
      if (count > MANY) delete this.list.dataset.detailsub
      else this.list.dataset.detailsub = '1'
      changed()
    })
    Object.assign(this.list.dataset, {
      caption: '{Lookers}',
      icon: 'eye',
      hideself: '1',
      onclick: 'showchatnotempty',
      tabhidden: '1',
    })
    this.list.style.order = '100'
    if (!this.isAllowed) void this.askAudience()
  }

  get count(): number {
    return this.online.count
  }

  /** Follows the hall of the page in front; `title` is what the place is called. */
  update(title: string | undefined): void {
    const { page, isPhone } = this.panel
    const hall = this.isAllowed && !isPhone ? page?.querySelector<HTMLElement>('ozu-hall')?.dataset.id : undefined
    const key = hall && `${hall}.online`
    this.online.follow(key)
    if (key) this.list.dataset.key = key
    else delete this.list.dataset.key
    if (hall) this.list.dataset.caption = title || '{Lookers}'
  }

  private async askAudience(): Promise<void> {
    this.isAllowed = await isTestAudience()
    this.update(undefined)
  }
}
