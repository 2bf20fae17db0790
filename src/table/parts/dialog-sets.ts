/** The buttons of a question by their actions, in the order in which they stand, with their captions. */
export type Buttons = Readonly<Record<string, string>>

/**
 * What Dialogs.fill needs to draw a question: its buttons, and how the caption and the banner are
 * to be treated.
 */
export interface DialogSet {
  buttons: Buttons
  title?: string | undefined
  /** Without a title the caption tells my score. */
  showsScore?: boolean
  hidesBanner?: boolean
}

const WHO_WHISTS = { doself: 'doself', dotrust: 'dotrust' }
const OPEN_OR_CLOSED = { whisto: 'whistopened', whistc: 'whistclosed' }
const POOL_OR_DUMP = { wrpool: '{incpool}', wrdump: '{decdump}' }

/**
 * Key order is button order, because Dialogs.fill walks the entries as they stand here.
 */
const SETS: Readonly<Record<string, Buttons>> = {
  start: { start: '{Startgame}' },
  replay: { replay: '{Replay}' },
  continuereplay: { continue: '{Continue}', replay: '{Replay}' },
  completereplay: { complete: '{Complete}', replay: '{Replay}' },
  onemore: { start: '{Playagain}', leave: '{Nothanx}' },
  continue: { start: '{Continue}' },
  continuecomplete: { complete: '{Complete}', start: '{Continue}' },
  waitmoreorcalc: { waitmore: '{Waitmore}', calcgame: '{Calculategame}' },
  whistpass: { whist: 'whist', pass: 'pass' },
  whisthalf: { whist: 'whist', half: 'halfwhist' },
  openclosedpass: { ...OPEN_OR_CLOSED, pass: 'pass' },
  openclosedhalf: { ...OPEN_OR_CLOSED, half: 'halfwhist' },
  keepordrop: { dokeep: '✅ {talon_take}', doface: '{talon_drop}' },
  confirmplay: { doreturn: '{widowback}', doplay: '{iplay}' },
  selectwhister: WHO_WHISTS,
  selectwhister0: { ...WHO_WHISTS, dotrust0: 'miser0tr' },
  selectwhisttype: { light: '{prefopened}', dark: '{prefclosed}' },
  selecttargetgame: POOL_OR_DUMP,
  selecttargetpass: POOL_OR_DUMP,
  belayesno: { belayes: '{bela}!', belano: '{nodeclare}' },
  beatortransfer: { beat: '🛡️ {durak_beat}', perevod: '🗡️ {durak_transfer}' },
}

/** What a dialog's code offers. A code that we do not know lists its actions itself: "take,pass". */
export function dialogSet(code: string, data: unknown): DialogSet {
  // The data names two seats: "1,3" gives the captions arrow_1 and arrow_3, which Dialogs.button
  // recognises by their pattern and writes as sides.
  if (code === 'selectwhisthand') {
    const [left, right] = String(data).split(',')
    const buttons = { lefthand: `arrow_${left}`, righthand: `arrow_${right}` }
    return { buttons, title: '{Whichhandtoopen}', hidesBanner: true }
  }
  // With the data "use0" the same question gets a third button, dotrust0.
  const name = code === 'selectwhister' && data === 'use0' ? 'selectwhister0' : code
  // The own-key test matters because the code comes from outside: "constructor" would otherwise
  // find something inherited from Object.
  if (Object.hasOwn(SETS, name)) return { buttons: SETS[name]!, showsScore: name === 'continuecomplete' }
  // "take,pass" becomes two buttons, each captioned with its own action. Empty parts are dropped,
  // so an empty code gives no buttons.
  const actions = code.split(',').filter(Boolean)
  return { buttons: Object.fromEntries(actions.map(action => [action, action])) }
}
