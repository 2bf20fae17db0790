import { env } from '../base/env'
import { isTestAudience } from '../base/test-audience'
import type { PanelFrame } from './frame'
import { OnlineCount } from './online-count'
import type { PageChat } from './registration'

/** In a fuller hall the people are only listed: what each of them does would be hundreds of topics. */
const MANY = 60

/** Who else is in the hall in front. The list has a tab only while somebody is there. */
export class Lookers {
  readonly list = document.createElement('ozu-liveusers')
  private readonly online: OnlineCount
  private chat: PageChat = {}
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

  /** Follows the place in front: the hall on the page, else the room that the page's chat belongs to. */
  update(chat: PageChat = {}): void {
    this.chat = chat
    const { kind, recipient, title } = chat
    const { page, isPhone } = this.panel
    const room = kind === 'room' && recipient?.startsWith('room_') ? recipient : undefined
    const place = page?.querySelector<HTMLElement>('ozu-hall')?.dataset.id ?? room
    const hall = this.isAllowed && !isPhone ? place : undefined
    const key = hall && `${hall}.online`
    this.online.follow(key)
    if (key) this.list.dataset.key = key
    else delete this.list.dataset.key
    this.list.dataset.caption = title || '{Lookers}'
  }

  private async askAudience(): Promise<void> {
    this.isAllowed = await isTestAudience()
    this.update(this.chat)
  }
}
