/*
 * Lets a teacher pick deals from the library, a file, or conditions, and loads a stored set onto a
 * table. `selectTeaching` opens the window and hands its view to a `LibrarySearch`, which refills
 * the list whenever the text or the chips change. The fixed actions for a file and for conditions
 * lead on to further steps once the window has closed. A chosen set is passed on by its id;
 * `loadLibrarySet` later fetches its boards and turns them into commands.
 */
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { giveDeals } from '../../cards/tricks/bridge/deal-choice'
import type { DealChoice, DealCommand } from '../../cards/tricks/bridge/deal-commands'
import { listOf, textOf } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { SHORTEST_SEARCH } from '../../people/users/text-index'
import type { Usersview } from '../../people/users-view'
import { construct } from '../../runtime/kit/elements'
import { type BigWindow, toast } from '../../runtime/kit/windows'
import { importTry, loadModule } from '../../runtime/modules/loader'
import type { Game } from '../../table/game'
import type { PbnBoardRecord } from '../pbn/boards'
import { handsOfDeal, libraryRows, mktoserver, setTitleOf } from './boards'
import { choiceOf, prepareLib, prepareUnit } from './items'
import { open } from './new-deal'
import { callHosted, hostedRows, pickSource, rowsOf } from './picker'

/** The library's own scopes behind each chip; matches are no part of the library. */
const SCOPES: Readonly<Record<string, readonly string[]>> = {
  mine: ['mine'],
  teaching: ['teaching', 'public', 'club'],
  matches: [],
}
const TAG_GROUPS = ['play', 'bidding', 'level']
const TYPING_PAUSE = 300
const GENERATED_DEALS = 8
/**
 * Stands in for a search that isn't made. Having no `failure`, it doesn't count as a lost answer.
 */
const NOTHING: { data?: unknown; failure?: string } = {}

/** The teacher's choice: a set of the library, a file, or deals made to conditions. */
export async function selectTeaching(): Promise<DealChoice | undefined> {
  const fixed = [
    { action: 'file', caption: '{uploadpbn}' },
    { action: 'random', caption: '{Randomboards}' },
    { action: 'conditions', caption: '{Setconditions}' },
  ]
  const item = await pickSource({ id: 'selectteaching', fixed }, (view, window) =>
    new LibrarySearch(view, window).start(),
  )
  if (item?.id === 'file') return uploadFile()
  if (item?.id === 'conditions') return dealToConditions()
  // The fixed action "random" also ends here, since its line has the id that `choiceOf` knows. A
  // closed window gives undefined.
  return item && choiceOf(item)
}

/** Keeps the list in step with the typed text and the chips. */
class LibrarySearch {
  /**
   * The chips are drawn from these sets and each search reads them, so they decide both what is
   * pressed and what is asked. An empty tag set means no narrowing.
   */
  private readonly chosen = { scope: new Set(['mine', 'teaching']), tag: new Set<string>() }
  private readonly phrases = new Map<string, string>()
  /**
   * A click may land inside a button or between two; `closest` finds the button or gives null,
   * which `toggle` ignores.
   */
  private readonly chips = construct('.libfilters', ({ target }) => this.toggle((target as Element).closest('button')))
  private run = 0
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly view: Usersview,
    private readonly window: BigWindow,
  ) {}

  async start(): Promise<void> {
    this.window.querySelector('.filterline')?.after(this.chips)
    this.view.options.filterInput?.addEventListener('input', () => {
      // Each keystroke restarts the pause, so a search starts only once typing has rested for 300
      // ms.
      clearTimeout(this.timer)
      this.timer = setTimeout(() => this.search(), TYPING_PAUSE)
    })
    this.view.showLoading(true)
    const [tags, sets] = await Promise.all([
      hostedRows('library_tags'),
      hostedRows('library_search', { query: '', limit: 500 }),
    ])
    // The phrases must be in place before the chips are built and before the search below, because
    // both take their captions from this map.
    for (const { code, phrase } of tags) this.phrases.set(String(code), `{${phrase}}`)
    // Only tags found on the sets just loaded get a chip, so a tag unused among them isn't
    // offered.
    const used = new Set(sets.flatMap(set => listOf(set.tags)))
    const groups = TAG_GROUPS.map(group => {
      const codes = tags.filter(({ grp, code }) => grp === group && used.has(code)).map(({ code }) => String(code))
      const chips = codes.map(code => this.chip('tag', code, this.phrases.get(code)))
      return chips.length > 0 && markup`<div><span>${`{libgroup_${group}}`}</span>${chips}</div>`
    })
    const scopes = Object.keys(SCOPES).map(scope => this.chip('scope', scope, `{libscope_${scope}}`))
    setContent(this.chips, markup`<div>${scopes}</div>${groups}`)
    await this.search()
  }

  private chip(kind: 'scope' | 'tag', value: string, caption: string | undefined) {
    return markup`<button type="button" name="${kind}" value="${value}" aria-pressed="${String(this.chosen[kind].has(value))}">${caption}</button>`
  }

  private toggle(chip: HTMLButtonElement | null): void {
    if (!chip) return
    const chosen = this.chosen[chip.name as 'scope' | 'tag']
    // `delete` tells whether the value was there: if it was, the chip is now off; if not, it is
    // added.
    if (!chosen.delete(chip.value)) chosen.add(chip.value)
    chip.ariaPressed = String(chosen.has(chip.value))
    void this.search()
  }

  private async search(): Promise<void> {
    // Each search takes a new number. When its answers arrive after a later search has begun, the
    // numbers differ and they are dropped, so a slow answer can't replace a newer list.
    const run = ++this.run
    const query = this.view.options.filterInput?.value.trim() ?? ''
    const scope = [...this.chosen.scope].flatMap(name => SCOPES[name] ?? [])
    const tags = this.chosen.tag.size > 0 ? [...this.chosen.tag] : undefined
    // Matches are left out while a tag is chosen. An empty query is allowed, but one that is begun
    // must reach the shortest length.
    const wantsMatches = this.chosen.scope.has('matches') && !tags && (!query || query.length >= SHORTEST_SEARCH)
    const [sets, units] = await Promise.all([
      scope.length > 0 ? callHosted('library_search', { query, scope, tags, limit: 100 }) : NOTHING,
      wantsMatches ? callHosted('search_replayunits', { query }) : NOTHING,
    ])
    if (run !== this.run) return
    const found = [...rowsOf(sets).map(set => prepareLib(set, this.phrases)), ...rowsOf(units).map(prepareUnit)]
    this.view.setUsers(found, { clear: true })
    // An empty list would say that the teacher's own sets are gone.
    const isLost = [sets, units].some(({ failure }) => failure !== undefined)
    this.view.onEmpty(isLost ? '{Noanswertryagain}' : '')
    this.view.showLoading(false)
  }
}

/** A file's boards are kept in the library; when that fails they are played all the same. */
async function uploadFile(): Promise<DealChoice | undefined> {
  const read = await open({ edit: false })
  // Hands typed without a board have no `boards` and are returned as read, without an import.
  if (read === 'edit' || !read?.boards) return read === 'edit' ? undefined : read
  const lib = await importFile(read.boards, read.filename)
  const name = setTitleOf(read.filename)
  return lib ? { lib, ...(name && { name }) } : read
}

async function importFile(
  boards: readonly PbnBoardRecord[],
  filename: string | undefined,
): Promise<string | undefined> {
  // "Club.pbn" is titled "Club"; a pasted text has no filename and becomes "PBN".
  const set = { title: setTitleOf(filename) ?? 'PBN', tags: [], visibility: 'private', source_name: filename }
  const { data, failure } = await callHosted('library_import', { ...set, boards: libraryRows(boards) })
  // The answer's data is the new set's id. Without a readable one the import counts as failed, and
  // `uploadFile` falls back on the boards it has read.
  const id = textOf(data)
  if (!id) log(`selectboards: library_import failed — ${failure}`)
  toast(id ? '{libsaved}' : failure || '{Uploadfailed}')
  return id
}

/**
 * The solver is imported on demand, after the conditions have been set.
 */
const importSolver = () => import('../../dds/dds')

async function dealToConditions(): Promise<DealChoice | undefined> {
  const distribution = await (await loadModule('mods/simulations'))?.setupDistribution({}, { deal: true })
  if (!distribution) return undefined
  const { generate } = await importTry(importSolver, 'dds')
  const dealt = await generate({ distribution, count: GENERATED_DEALS })
  if (!('boards' in dealt) || dealt.boards.length === 0) {
    toast('{Nodealsmatch}')
    return undefined
  }
  const { boards, tries, exhausted } = dealt
  // Fewer deals than the 8 asked for are still played; the shortfall only goes to the log.
  if (exhausted)
    log(`selectboards: conditions too strict — ${boards.length} of ${GENERATED_DEALS} deals in ${tries} tries`)
  return { event: { data: { boards } } }
}

/** Adds the deals of a library set to the table; false unless the service took them all. */
export async function loadLibrarySet(game: Game, setId: string | number, within = game.scope): Promise<boolean> {
  const rows = await hostedRows('library_get', { dealset_id: setId })
  const commands = rows.map(({ deal, dealer, vul, dealno }): DealCommand => {
    const board = mktoserver({ ...handsOfDeal(textOf(deal) ?? ''), dealer, vulnerable: vul })
    // A board that `mktoserver` refuses keeps its place in the list, with undefined as its data. A
    // good one ends, for set 5 and deal 3, in "src=lib:5 no=3".
    return ['addboard', board && `${board} src=lib:${setId} no=${Number(dealno)}`]
  })
  return giveDeals(game, commands, within)
}
