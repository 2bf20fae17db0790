/*
 * Opens a window with the money movements of a club, or of one account in it, and fetches them in
 * pages, each asked for by the id it continues from.
 */
import { markup } from '../../base/markup'
import { API } from '../../core/commands/api'
import { showRefusal } from '../../core/commands/asking'
import { User } from '../../core/users/user'
import { numberOf, textOf } from '../../gate/read'
import type { Content } from '../../lang/phrases'
import { makeSelectWindow } from '../../people/select-window'
import { localBrowser } from '../../runtime/client-pages'
import { nameOf } from './club'

export interface HistoryOptions {
  /** A person, or "rake" for the club's income. */
  user?: User | string
  title?: Content
  /** The manager's transactions. */
  withcap?: boolean
}

/** All movements of an account, page by page. */
export async function teamTransactions(club: User, { user, title, withcap }: HistoryOptions = {}): Promise<void> {
  // A User is sent as its number, while "rake" goes through as it is. Either one also ends the
  // window's id, so each account has its own.
  const user_id = user instanceof User ? user.numericid : user
  const [window, view] = makeSelectWindow({
    id: `transactions_${club.id}${user_id ? `_${user_id}` : ''}`,
    title: title ?? markup`${nameOf(club)}. {Transactions}`,
    picture: club.getPicture,
    filterplaceholder: '{Filter}',
    keep: true,
    usedaystring: true,
    independent: true,
    onclick: (_event, _card, row) => {
      const page = textOf(row.url) || textOf(row.url_game) || ''
      // Opens site paths such as "/game/5" and http or https addresses. "//host" and other schemes
      // are ignored.
      if (/^(?:\/(?![/\\])|https?:\/\/)/i.test(page)) localBrowser(page)
    },
  })
  let isAnswered = false
  const get = async (fromid?: string) => {
    const fields = { team_id: club.numericid, user_id, withcap, showmoreafterid: numberOf(fromid), fromid }
    const reply = await API('/team_gettransactions', fields, 'internal')
    if (!reply || reply.error) showRefusal(reply)
    else isAnswered = true
    return reply?.result
  }
  view.clear()
  view.showLoading(true)
  await Promise.all([window.show(), view.fillData({ get, mainvalue: 'amount' })])
  view.showLoading(false)
  // Set only if a page was answered, so a refused request is not presented as an empty history.
  if (isAnswered) view.onEmpty('{Notransactions}')
}
