/** Requests for a transfer, as they reach the member who is to pay. */
import { Bus } from '../../base/bus'
import { asWritten, markup } from '../../base/markup'
import { Scope } from '../../base/scope'
import { answerRequest, outcomeOf, outcomeText, refreshRequest } from '../../core/transfer-requests'
import { User } from '../../core/users/user'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { hide } from '../../runtime/kit/elements'
import { toast } from '../../runtime/kit/windows'
import { front } from '../../runtime/shell/front'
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

/** Requests that wait until the user is free, by their message. */
const waiting = new Map<string, Scope>()

/** "delay": nobody has pressed for it, so it waits until the user is free. Tells whether it has come before them. */
export async function transferRequestReceived(data: TransferRequestData, mode?: string): Promise<boolean> {
  const { messagepath: path = '' } = data
  let isShown = false
  const open = () => {
    isShown = true
    return showTransferRequest(data)
  }
  if (mode !== 'delay') await open()
  if (mode !== 'delay' || (path && waiting.has(path))) return isShown
  Bus.on('requestsettled', forgetRequest)
  Bus.on('loggedout', forgetRequests)
  const within = new Scope()
  waiting.set(path, within)
  await front().open(open, { within })
  return isShown
}

const forgetRequests = () => [...waiting.keys()].forEach(forgetRequest)

function forgetRequest(path = ''): void {
  waiting.get(path)?.end()
  waiting.delete(path)
}

async function showTransferRequest(data: TransferRequestData): Promise<void> {
  const { amount, comment, messagepath: path = '' } = data
  const [club, initiator, receiver] = [User.setTeam(data.clubmoney), User.set(data.initiator), User.set(data.receiver)]
  if (!club || !receiver) return
  // Whoever opens it in the chat need not be asked again.
  forgetRequest(path)
  await styled()
  if (outcomeOf(path)) return tellOutcome(path)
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
  onActions(window, { reject: () => hide(window, 'reject'), accept: () => hide(window, 'accept') })
  const open = openRequest(path)
  const answer = await window.promiseShow(open)
  if (answer === 'accept' && !open.ended) {
    const onMoved = (isMoved: boolean) => {
      open.end()
      // The asker reads "done" only once the money has moved.
      answerRequest(path, isMoved ? 'accept' : 'reject')
    }
    return teamTransferTo({ user: receiver, team: club, amount, comment, onMoved, request: { path, open } })
  }
  open.end()
  if (answer === 'reject') answerRequest(path, 'reject')
}

/** Lasts until the request was settled elsewhere: in another tab, on another device or by who asked. */
function openRequest(path: string): Scope {
  const open = new Scope()
  const settled = (which: string) => {
    if (which !== path) return
    open.end()
    tellOutcome(path)
  }
  open.add(Bus.on('requestsettled', settled))
  // The line may have been down when that was told.
  void refreshRequest(path)
  return open
}

const tellOutcome = (path: string) => void toast(`{Transferrequest}: ${outcomeText(path)}`, 'long')
