import { bench as board } from './board'
import { bench as cards } from './cards'
import { bench as chat } from './chat'
import { bench as dds } from './dds'
import { bench as domino } from './domino'
import { bench as editions } from './editions'
import { bench as gammon } from './gammon'
import { bench as gate } from './gate'
import { bench as hall } from './hall'
import { bench as lobby } from './lobby'
import { bench as people } from './people'
import { bench as phrases } from './phrases'
import { bench as poker } from './poker'
import { bench as preferans } from './preferans'
import { bench as simulation } from './simulation'
import { bench as size } from './size'
import { bench as solo } from './solo'
import { bench as standings } from './standings'
import { bench as table } from './table'

/** `npm run bench`: what is promised of speed, size and memory, one after the other so that none disturbs another. */
export async function bench(): Promise<string[]> {
  const lines: string[] = []
  for (const [title, run] of Object.entries({
    size,
    editions,
    gate,
    phrases,
    lobby,
    hall,
    chat,
    standings,
    people,
    table,
    cards,
    board,
    solo,
    dds,
    simulation,
    poker,
    preferans,
    gammon,
    domino,
  })) {
    lines.push('', `── ${title}`, ...(await run()))
  }
  return lines
}
