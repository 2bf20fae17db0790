import { commandLine, encoded } from '../../gate/protocol/command-line'
import { wsGate } from '../../gate/ws-gate'
import { tellRead } from './archive'
import type { Chat } from './chat'
import { windows } from './registry'

const PAUSE_MS = 500

/** Tells the service and the user's other pages how far a chat is read; a lively chat, twice a second at most. */
export class ReadReport {
  private told = 0
  private isPaused = false

  constructor(private readonly chat: Chat) {}

  tell(): void {
    const { id: chatid, head, isPrivateOrTeam } = this.chat
    const { lastreadno, messages } = head
    if (this.isPaused || lastreadno === this.told || windows.get(chatid) !== this.chat) return
    this.told = lastreadno
    this.isPaused = true
    setTimeout(() => {
      this.isPaused = false
      this.tell()
    }, PAUSE_MS)
    const name = chatid.replace(/['\\]/g, '')
    const report = `chat { type: 'read', chatid: '${name}', messages: ${lastreadno}, unread: ${messages - lastreadno} }`
    void wsGate.sendCommand(commandLine('sendme', { data: encoded(report) }), { shows: 'nothing' })
    if (isPrivateOrTeam) tellRead(head)
  }
}
