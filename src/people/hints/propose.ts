/** At a quiet moment, once a page, a bubble proposes something that the user has not tried. Loading starts it. */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { type Markup, markup } from '../../base/markup'
import { clamp } from '../../base/numbers'
import { stored } from '../../base/storage'
import { recordOf } from '../../gate/read'
import { wsGate } from '../../gate/ws-gate'
import { gameOnTop } from '../../runtime/actions/info'
import { goLocation } from '../../runtime/history'
import { icon } from '../../runtime/icons'
import { html } from '../../runtime/kit/elements'
import { loadModule } from '../../runtime/modules/loader'
import { embedded } from '../../runtime/pictures/addresses'
import { fillMagicIMG } from '../../runtime/pictures/images'
import { kobrSettings } from '../../runtime/settings'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../../table/game'
import { isDue, type Proposal, type ProposalButton, type ProposalState } from './proposals'

declare module '../../base/storage' {
  interface StoredKeys {
    /** The answers to proposals, by their ids. */
    proposeState: string
  }
}

const CHECK_EVERY = 25_000
/**
 * Compared with `performance.now()`, so the three minutes count from the start of the page.
 */
const QUIET_START = 180_000
const BUBBLE_MS = 60_000
const DWELL_MS = 30_000
const JUST_FINISHED = 20_000
const MARGIN = 8

/** The double six of the classic set, upright. */
function classicTile(): Markup {
  const half = markup`<img alt="" src="${embedded('svg/domino/classic.svg#dom6')}">`
  return markup`<span class="sampletile">${half}${half}</span>`
}

const PROPOSALS: readonly Proposal[] = [
  {
    id: 'domino_classic',
    // Someone playing in a running game is left alone; an onlooker may get the proposal while
    // others play.
    when: table => {
      const game = table as Game | undefined
      return !!game?.info.isdomino && !(game.isPlayer && game.phase.inprogress) && hasDwelt(game)
    },
    // Read at each check, so the proposal stops being due as soon as the setting has another
    // value.
    condition: () => kobrSettings.attrs.domino_deck === 'domino_simple',
    pichtml: classicTile(),
    text: '{Propose_dominoclassic}',
    buttons: [
      {
        caption: '{Tryit}',
        local() {
          kobrSettings.setAttr('domino_deck', 'domino_classic')
          void loadModule('cards/deckchoice').then(decks => decks?.setDefaultDeck('domino', 'domino_classic'))
        },
      },
      { caption: '{Later}', later: true },
    ],
  },
]

let bubble: HTMLElement | undefined
let wasShown = false
let hall = ''
let opened: { game: unknown; time: number } | undefined
let finished: typeof opened
let tested = 0

/**
 * Either the game ended less than 20 s ago or it was opened at least 30 s ago. A game opened at 0
 * s and finished at 10 s thus qualifies at 10.8 s, long before the second rule would allow it.
 */
function hasDwelt(game: unknown): boolean {
  if (finished && finished.game === game && Date.now() - finished.time < JUST_FINISHED) return true
  return opened !== undefined && opened.game === game && Date.now() - opened.time >= DWELL_MS
}

const states = () => recordOf(stored.json('proposeState')) as Record<string, ProposalState | undefined>

function note({ id }: Proposal, status: ProposalState['status']): void {
  // Only a showing raises the count; an answer keeps it, but replaces the status and restarts the
  // week. The limit on showings applies to the status `seen` alone, so "later" after the third
  // showing still lets a fourth come a week on.
  const count = (states()[id]?.count ?? 0) + Number(status === 'seen')
  stored.setJson('proposeState', { ...states(), [id]: { status, ts: Date.now(), count } })
  log(`propose: ${id} -> ${status}`)
}

const isOk = (proposal: Proposal) =>
  isDue(proposal, states()[proposal.id], {
    now: Date.now(),
    game: gameOnTop(),
    hall,
    lastClick: env.lastInteractTime ?? 0,
  })

/**
 * A bubble opened by `testPropose` blocks too while it stands, though it does not set `wasShown`.
 */
const canShowNow = () =>
  !bubble?.isConnected &&
  !wasShown &&
  (env.LOCALTEST || performance.now() >= QUIET_START) &&
  !document.querySelector('.bigwindow[open]:not(.protocol)')

function check(): void {
  // The higher number goes first, the reverse of the hint queue. Equal priorities keep the order
  // of the list, as the sort is stable.
  const [first] = canShowNow() ? PROPOSALS.filter(isOk).sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0)) : []
  if (!first) return
  // Set and noted before the bubble is awaited, so that overlapping timers cannot show two, and a
  // bubble that nobody answers still counts as a showing.
  wasShown = true
  note(first, 'seen')
  void showBubble(first, status => note(first, status))
}

async function showBubble(proposal: Proposal, answered?: (status: ProposalState['status']) => void): Promise<void> {
  // The styles must be there before `putAt` measures the bubble.
  await cssInject('hint')
  bubble?.remove()
  const { pichtml, picture, text, buttons, anchor } = proposal
  const shown = html(
    markup`<div class="proposal appear" role="status"><div class="flexline">${pichtml ?? (picture && fillMagicIMG(picture, { size: 40, nozoom: true }))}<p>${text}</p>
      <button type="button" class="control" aria-label="{Close}">${icon('close')}</button></div>
      <div class="flexline answers">${buttons.map(({ caption, later }, index) => markup`<button type="button" class="${!later && 'default'}" value="${index}">${caption}</button>`)}</div></div>`,
    ({ target }) => {
      const pressed = (target as Element).closest('button')
      if (!pressed) return
      // The close button has no value and so means `dismissed`. The first answer has the value
      // "0", which as a non-empty string still passes the test.
      const button = pressed.value ? buttons[Number(pressed.value)] : undefined
      // The bubble goes and the answer is noted before the action runs, since the action may lead
      // elsewhere. A "later" button has no action, so `run` does nothing for it.
      shown.remove()
      answered?.(button ? (button.later ? 'later' : 'accepted') : 'dismissed')
      if (button) run(button)
    },
    document.body,
  )!
  bubble = shown
  const around = anchor && document.querySelector(anchor)
  if (around) putAt(shown, around.getBoundingClientRect())
  // Running out of time reports no answer, so the status stays `seen`. The timer holds this very
  // element and cannot remove a later bubble.
  setTimeout(() => shown.remove(), BUBBLE_MS)
}

function run({ local, action }: ProposalButton): void {
  if (local) local()
  else if (action?.startsWith('golocation:')) goLocation(action.slice('golocation:'.length))
  else if (action) void wsGate.sendCommand(action)
}

function putAt({ style, offsetWidth, offsetHeight }: HTMLElement, { left, width, top, bottom }: DOMRect): void {
  // Centred on the anchor, then kept inside the window: with left 100, width 40 and a bubble 200
  // wide, x is 100 - 80 = 20.
  const x = clamp(left + (width - offsetWidth) / 2, MARGIN, innerWidth - offsetWidth - MARGIN)
  const above = top - 10 - offsetHeight
  // With top 50 and height 80 the place above would be -40, less than the margin, so the bubble
  // goes 10 px below the anchor.
  style.inset = `${above < MARGIN ? bottom + 10 : above}px auto auto ${x}px`
}

/** Shows a proposal at once, and notes nothing. */
export function testPropose(id: string): void {
  const proposal = PROPOSALS.find(each => each.id === id)
  if (proposal) void showBubble(proposal)
  else log(`propose: unknown id ${id}, have: ${PROPOSALS.map(each => each.id).join(', ')}`)
}

function cycleByKey({ ctrlKey, altKey, shiftKey, code }: KeyboardEvent): void {
  if (!env.DEBUG || !ctrlKey || !altKey || code !== 'KeyP') return
  // Shift adds a report to the log; the cycle goes on either way.
  if (shiftKey) {
    const game = (gameOnTop() as Game | undefined)?.info.gameInfo?.group ?? 'none'
    log(
      `propose: canShowNow=${canShowNow()} (bubble=${bubble?.isConnected === true} shown=${wasShown}) game=${game} hall=${hall}`,
    )
    for (const proposal of PROPOSALS) log(`propose:   ${proposal.id}: ok=${isOk(proposal)}`)
  }
  const { id } = PROPOSALS[tested++ % PROPOSALS.length]!
  log(`propose: debug cycle -> ${id}`)
  testPropose(id)
}

Bus.on('hallchanged', id => {
  hall = id ?? ''
  setTimeout(check, 5000)
})
Bus.on('gameopen', ({ game }) => {
  // A repeated event for the same game keeps the first time, so the dwell does not start over.
  if (opened?.game !== game) opened = { game, time: Date.now() }
  // Half a second beyond the dwell, so that `hasDwelt` already holds when the check runs.
  setTimeout(check, DWELL_MS + 500)
})
Bus.on('gamestate', ({ game, state, oldstate }) => {
  // Only a change into `finished` counts, not a game that is first reported in that state.
  if (state !== 'finished' || !oldstate || oldstate === 'finished') return
  finished = { game, time: Date.now() }
  setTimeout(check, 800)
})
// The checks above may come too early in the life of the page; this one keeps trying.
setInterval(check, CHECK_EVERY)
document.addEventListener('keydown', cycleByKey)
Object.assign(globalThis, { testPropose })
log(`propose: engine loaded, ${PROPOSALS.length} candidate(s) — Ctrl+Alt+P cycles them`)
