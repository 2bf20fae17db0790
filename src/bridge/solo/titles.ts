/*
 * Composes titles and goals as text with phrase names in braces. The event's own name goes first;
 * without one the deal decides, as a one-move question, then as a puzzle, then as a viewer. A deal
 * that is none of these adds no task, and only the flag and the club may remain.
 */
import { getFlagEmoji } from '../../base/text'
import { recordOf } from '../../gate/read'
import { kobrLang } from '../../lang/start'
import { blackSuitsAsText } from '../elements/common'
import type { Deal } from './deal'
import { type Fields, fieldText } from './start-data'

const contractText = ({ shorttext }: Deal['contract']): string => blackSuitsAsText(shorttext)

/** What a puzzle asks. */
export function goalText({ contract, declarerplay }: Deal): string {
  if (contract.levelname === 'all') return '{Takealltricks}'
  return `${declarerplay ? '{Dowincontract}' : '{Dobeatcontract}'} ${contractText(contract)}`
}

/** What a one-move question asks. */
function questionText({ contract, trick }: Deal, scoring = ''): string {
  const question = !contract.isvalid ? '{Yourbid}' : trick.cardsplayed > 0 ? '{Yourmove}' : '{Findthelead}'
  const kind = scoring.toLowerCase()
  return kobrLang.hasPhrase(`scoretype_${kind}`) ? `{Scoretype_${kind}}. ${question}` : question
}

/** The table's title, with the club and the country of the event that the board belongs to. */
export function titleOf(deal: Deal, event: Fields, scoring: string): string {
  const club = recordOf(event.club)
  const strid = fieldText(club, 'strid')
  // Only the first word is kept. Without a name, the strid "pl.krakow" gives "krakow"; one without
  // a dot stays whole, since indexOf gives -1 and the slice begins at 0.
  const [clubName] = (fieldText(club, 'name') || strid.slice(strid.indexOf('.') + 1)).split(' ')
  const flag = getFlagEmoji(fieldText(club, 'country') || fieldText(deal.board, 'country'))
  const name = fieldText(event, 'name') || taskOf(deal, scoring)
  return `${flag && `${flag} `}${clubName && `${clubName}. `}${name}`
}

function taskOf(deal: Deal, scoring: string): string {
  if (deal.isonemove) return questionText(deal, scoring)
  if (!deal.ispuzzle) return deal.isviewer ? '{Analysis}' : ''
  const isDefending = deal.contract.isvalid && !deal.declarerplay
  return isDefending ? `{Dodefeatcontract} ${contractText(deal.contract)}` : goalText(deal)
}
