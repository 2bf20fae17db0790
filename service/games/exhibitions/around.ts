import { chess } from '../chess'
import { exhibition, type Scene } from '../exhibition'
import type { HostedGame, Records } from '../referee'

/** The visitor sits at seat 0 and answers with any button. */
const ask = (question: Records, set: Records = {}): Scene => ({
  set,
  seats: { 0: { dialog: '', inquiry: '', ...question } },
  wait: { seat: 0, move: 'dialog agree' },
})

const standing = chess.referee.preview?.(undefined) ?? {}

/** A game that is all questions: each kind of them once, with the scores, the cube and the courtesies between. */
export const questions: HostedGame = {
  name: 'questions',
  code: 'XC',
  record: { ...chess.record, cube: true },
  isShow: true,
  isHidden: true,
  referee: exhibition(
    [
      { set: { ...standing, cube: '1:-1', matchscore: '0:0' }, send: [['saycode', { code: 'HELLO', plno: 1 }]] },
      ask({ inquiry: { code: 'acceptconventions' } }, { needsay: 'GLP,' }),
      ask({ dialog: { code: 'makecut', data: { max: 36, default: 'random' } } }, { needsay: '' }),
      ask({ dialog: 'openclosedpass' }, { titlescore: '0 : 0' }),
      { set: { score: '2,0', matchscore: '1:0' }, send: [['scoreupdate', '2,0']] },
      ask({ inquiry: { code: 'double', cube: 2 } }, { cube: '1:-1:?' }),
      ask({ inquiry: { caption: '{Undo}?', offerer: 1 } }, { cube: '2:0' }),
      ask({ dialog: 'continuecomplete' }, { score: '4,1' }),
      { set: { needsay: 'TFG,' }, seats: { 0: { dialog: '' } }, send: [['saycode', { code: 'TFG', plno: 1 }]] },
    ],
    { verbs: ['cube'], outcome: { winners: [0], details: { match: { score: [4, 1] }, baseno: 1 } } },
  ),
}

/** Two teams of four come together; nothing is played at this table itself. */
export const gathering: HostedGame = {
  name: 'gathering',
  code: 'RB',
  record: { group: 'match' },
  seats: 8,
  isHidden: true,
  standing: { team0: { name: 'Lions', tid: 1 }, team1: { name: 'Owls', tid: 2 } },
  referee: exhibition([{ set: { toast: '{Startgame}' }, pause: 3000 }], { outcome: { winners: [] } }),
}

export const AROUND_SHOWS = [questions, gathering]
