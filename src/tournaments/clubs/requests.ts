/** Requests for a transfer, as they reach the member who is to pay. */
import { Bus } from '../../base/bus'
import { asWritten, markup } from '../../base/markup'
import { User } from '../../core/users/user'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { hide } from '../../runtime/kit/elements'
import { getTopBigWindow } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { actionButton, clubMoney, clubWindow, onActions, styled } from './club'
import { teamTransferTo } from './transfer'

export interface TransferRequestData {
  clubmoney?: string | undefined
  initiator?: string
  receiver?: string | undefined
  amount?: string | undefined
  comment?: string | undefined
  /** "<chat id>/<message number>" */
  messagepath?: string
}

const waiting: TransferRequestData[] = []
let isOpening = false

/** "delay": the request waits until no window is in its way. */
export async function transferRequestReceived(data: TransferRequestData, mode?: string): Promise<void> {
  if (mode !== 'delay') return showTransferRequest(data)
  if (!data.messagepath || !waiting.some(({ messagepath }) => messagepath === data.messagepath)) waiting.push(data)
  Bus.on('bigwindowclose', checkTransferRequests)
  Bus.on('loggedout', forgetRequests)
  await checkTransferRequests()
}

const forgetRequests = () => void waiting.splice(0)

async function checkTransferRequests(): Promise<void> {
  const next = !isOpening && !getTopBigWindow() && waiting.shift()
  if (next) await whileOpening(showTransferRequest(next))
}

/** A window that is on its way counts as open. */
async function whileOpening(opening: Promise<void>): Promise<void> {
  isOpening = true
  await opening.finally(() => (isOpening = false))
}

async function showTransferRequest(data: TransferRequestData): Promise<void> {
  const { amount, comment } = data
  const [club, initiator, receiver] = [User.setTeam(data.clubmoney), User.set(data.initiator), User.set(data.receiver)]
  if (!club || !receiver) return
  await styled()
  const badge = (user: User | null, undername: string) => fillPlayerHTML(user, { undername, noinfo: true, nofio: true })
  const window = clubWindow(
    'transferrequestconirm',
    '{Transferrequest}',
    club,
    markup`${badge(initiator, '{askstomakeatransfer}')}${badge(club, '{Club}')}${badge(receiver, '{Recipient}')}
      <div class="balancecard"><div class="sum">${clubMoney(amount, club)}</div></div>
      ${comment && markup`<p>{Comment}: <i>${asWritten(comment)}</i></p>`}
      <p class="soft small">{Asksyoutotransferclubmoney}</p>
      <div class="buttons">${actionButton('reject', '{Cancel}')}${actionButton('accept', '{Send}', 'primary')}</div>`,
  )
  const mark = async (newstate: string) => {
    const [chat_id, messageno] = data.messagepath?.split('/') ?? []
    ;(await loadModule('mods/chat'))?.changeMessageState({ chat_id, messageno, newstate })
  }
  onActions(window, {
    reject: () => Promise.all([hide(window), mark('reject')]),
    accept() {
      void hide(window)
      // The asker reads "done" only once the money has moved.
      const onMoved = (isMoved: boolean) => void mark(isMoved ? 'accept' : 'reject')
      return whileOpening(teamTransferTo({ user: receiver, team: club, amount, comment, onMoved }))
    },
  })
  await window.show()
}
