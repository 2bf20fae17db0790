import { listOf, numberOf, recordOf, textOf } from '../../gate/read'
import type { Change } from '../../gate/types'
import { localizePlain } from '../../lang/phrases'
import type { Game } from '../../table/game'

export type NoteList = readonly (readonly [bidno: number, text: string])[]

/** `[2, "!5+ spades", 4, "weak"]` */
function readNoteList(raw: unknown): NoteList {
  const flat = listOf(raw)
  return flat.flatMap((bidno, at) => (at % 2 ? [] : [[Number(bidno), localizePlain(textOf(flat[at + 1]))] as const]))
}

function readOneNote(raw: unknown): { bidno: number; text: string } | undefined {
  const { bidno: given, explanation } = recordOf(raw)
  const bidno = numberOf(given)
  return bidno === undefined ? undefined : { bidno, text: textOf(explanation)?.replaceAll('//', '\n') ?? '' }
}

export const NOTE_RECORDS = { bidexplain: readNoteList, onebidexplain: readOneNote }

/** "!forcing" is an alert with a text, "!" one without. */
export const splitNote = (note = ''): { isAlert: boolean; text: string } => ({
  isAlert: note.startsWith('!'),
  text: note.replace(/^!/, ''),
})

export function isPartner({ seats }: Pick<Game, 'seats'>, seat: number | undefined): boolean {
  return seats.myPlace >= 0 && (seats.myPlace + 2) % 4 === seat
}

/** The list of explanations that counts: the public one, until the service has sent one for the user's seat. */
export class Notes {
  list: NoteList = []
  isPrivate = false

  constructor(private readonly game: Pick<Game, 'seats'>) {}

  /** The user's seat is another one: the lists are told again. */
  forget(): void {
    this.isPrivate = false
    this.list = []
  }

  /** Whether the list was taken. */
  take(list: NoteList, { secret }: Change): boolean {
    const isSecret = secret !== undefined && secret !== ''
    if (isSecret ? String(secret) !== String(this.game.seats.getMyPlace()) : this.isPrivate) return false
    this.isPrivate = isSecret
    this.list = list
    return true
  }
}
