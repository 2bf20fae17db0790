/*
 * Runs the window in which hands, ranges and contracts are set, either to hand them back as
 * conditions for dealing or to start a simulation on them. The form's fields and the list of
 * contracts are the state: collect() turns both into one record, and recompute() derives the main
 * button, the side buttons and the address from it after each change. Clicks and inputs arrive at
 * two delegated handlers. A run writes into the results sheet, and its events flow back into the
 * contracts and the compass.
 */
import { asWritten, type Markup, markup } from '../../base/markup'
import { siteLink } from '../../base/site-link'
import { stored } from '../../base/storage'
import { simulate } from '../../dds/dds'
import { type ResultsEvent, type ResultsHolder, strainSign } from '../../dds/task/results-view'
import { keepUntouched } from '../../forms/kept'
import { type Content, setContent } from '../../lang/phrases'
import { setHash } from '../../runtime/history'
import { hide } from '../../runtime/kit/elements'
import { type BigWindow, keepForm, makeBigWindow } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { shake } from '../../table/effects/motion'
import '../elements/compass'
import '../elements/contract-picker'
import '../elements/hand-editor'
import { prettyHand } from '../elements/hand-text'
import { zidir } from '../zidir'
import {
  type Conditions,
  collectMine,
  countCards,
  FULL_HAND,
  makeHash,
  type Params,
  SIDES,
  slamStrains,
  vulnerabilitiesFor,
} from './record'
import { contractButton, contractText, dialogBody, sideFace } from './sheets'

declare module '../../base/storage' {
  interface StoredKeys {
    /** On how many workers a simulation runs. */
    distribution_runners: string
  }
}

export interface DialogOptions {
  /** The main button starts a run. */
  simulation?: boolean
  /** The main button confirms conditions for dealing boards. */
  deal?: boolean
  /** The same for the field of a form. */
  changeonly?: boolean
  button?: string
}

const savedRuns = zidir<{ location: string; hash: string; text: string }>('simulations')

/** One opening of the window of conditions and simulations. */
export class ConditionsDialog {
  readonly window: BigWindow
  private readonly dealsOnly: boolean
  /**
   * One processor is left out, but at least one worker stays: 8 give 7, while 1 or an unknown
   * number gives 1.
   */
  private readonly mostRunners = Math.max(1, (navigator.hardwareConcurrency || 1) - 1)
  private readonly compass: HTMLElement
  private readonly results: ResultsHolder
  private contracts: string[]
  private sheet = 's'
  private sheetBeforePicker = 'contract'
  /** The contract of a lead problem as it was picked. */
  private picked: Markup | undefined
  private runners: number
  /**
   * The hash of the conditions last run, without the sheet, so that turning to another sheet still
   * offers a replay.
   */
  private lastRun: string | undefined
  /**
   * Set exactly while a simulation is under way; the main button, its caption and the escape lock
   * depend on it.
   */
  private run: AbortController | undefined
  /**
   * Once false, recompute() does nothing, so a run that ends late cannot write the address of a
   * closed window.
   */
  private isOpen = true
  private readonly opened: Conditions

  constructor(
    private readonly params: Params,
    private readonly options: DialogOptions,
  ) {
    this.dealsOnly = Boolean(options.deal || options.changeonly)
    this.window = makeBigWindow(
      { repeatid: 'distribution', title: this.title, simple: true },
      dialogBody(params, this.dealsOnly),
    )
    this.compass = this.part('ozu-compass')
    this.results = this.part('.sim_results')
    // An empty contract text must not be split, as that would give a list with one empty code.
    this.contracts = this.dealsOnly || !params.contract ? [] : params.contract.split(',')
    // A stored number is cut to what this machine offers: 12 becomes 7 where 7 is the most. A
    // missing or unreadable one means the most.
    this.runners = Math.min(
      Math.max(1, Number(stored.get('distribution_runners')) || this.mostRunners),
      this.mostRunners,
    )
    this.part('.sim').onclick = ({ target }) => this.onclick(target as Element)
    this.part('.sim').oninput = ({ target }) => this.oninput(target as HTMLElement)
    this.part('.sim_picker').hidden = this.contracts.length > 0
    this.checkRunners()
    this.checkContractValue()
    // Draws the whole window through recompute(), so contracts and controls must be set up before
    // it.
    this.checkSide(this.firstSheet)
    // Strict like the collection in show(), so that the two can be compared field by field.
    this.opened = this.collect(true)
  }

  /** Gives the conditions when the user confirms them. */
  async show(): Promise<Conditions | null> {
    const leave = keepForm(this.window, () => [this.collect(true), this.results.hasChildNodes()])
    const value = await this.window.promiseShow()
    leave()
    // After giveWay() the address belongs to the next opening and is left alone.
    if (this.isOpen && !this.dealsOnly) setHash()
    this.isOpen = false
    // Only mainClick() closes with 'ok'; a window for runs gives null however it is closed.
    if (!this.dealsOnly || value !== 'ok') return null
    // These entries served only to open the window and are not conditions to hand back.
    const { desc: _desc, sheet: _sheet, known: _known, contract: _contract, ...given } = this.params
    // What the form cannot show, such as a stored "s.losers" or a distribution missing from the
    // list, comes back as it was given.
    return keepUntouched<Conditions[string]>(this.collect(true), this.opened, given as Conditions)
  }

  /** The window is given to another opening: nobody would see this one's run any more. */
  giveWay(): void {
    // Comes before the abort and the hiding, since both lead to code that would otherwise still
    // touch the address.
    this.isOpen = false
    this.run?.abort('User break')
    void hide(this.window)
  }

  private get title(): Content {
    const { simulation, deal } = this.options
    if (this.params.desc) return asWritten(this.params.desc)
    return simulation ? '{Sim_title}' : deal ? '{Setconditions}' : '{Distribution}'
  }

  private get firstSheet(): string {
    const { params } = this
    const fixed = SIDES.find(side => params[side])
    // With a full hand fixed and no contract yet, a contract is the next thing a run needs, so its
    // sheet opens first.
    const isReady = fixed && countCards(params[fixed]) === FULL_HAND && this.contracts.length === 0 && !this.dealsOnly
    // The wish may come from a link, so it counts only if a sheet of that name exists.
    const asked = this.all('[data-sheet]').find(({ dataset }) => dataset.sheet === params.sheet)?.dataset.sheet
    return asked ?? (isReady ? 'contract' : (fixed ?? 's'))
  }

  private part<E extends HTMLElement = HTMLElement>(selector: string): E {
    return this.window.querySelector<E>(selector)!
  }

  private all<E extends HTMLElement = HTMLElement>(selector: string): E[] {
    return [...this.window.querySelectorAll<E>(selector)]
  }

  private collect(isStrict = false): Conditions {
    // An unticked box is left out, since its value would read "on" all the same.
    const fields = this.all<HTMLInputElement>('[name]').filter(({ type, checked }) => type !== 'checkbox' || checked)
    // Fields of hidden sheets are collected too. A `calculate` other than "chance" or "card" ends
    // up false or undefined and is dropped with the empty values.
    const values = Object.fromEntries([
      ...fields.map(({ name, value }) => [name, value]),
      ...this.all('[data-name]').map(({ dataset }) => [dataset.name, dataset.value]),
      ['calculate', !this.dealsOnly && /^(chance|card)$/.exec(this.params.calculate ?? '')?.[0]],
    ])
    return collectMine(values, this.contracts, isStrict)
  }

  private onclick(target: Element): void {
    // The nearest control wins: the add button lies inside the contracts' fieldset, which has a
    // `data-go` of its own, yet only its `data-do` is seen.
    const control = target.closest<HTMLElement>('[data-do], [data-go]')
    const code = target.closest<HTMLElement>('.sim_chip')?.dataset.code ?? ''
    const { do: action, go } = control?.dataset ?? {}
    if (go === 'contract') this.openContracts()
    else if (go) this.checkSide(go)
    else if (action === 'add') this.openPicker()
    else if (action === 'remove') this.setContracts(this.contracts.filter(each => each !== code))
    else if (action === 'double') this.stepModifier(code)
    else if (action === 'share') void this.share()
    else if (action === 'runners') this.stepRunners()
    else if (action === 'main') this.mainClick()
  }

  private oninput(target: HTMLElement): void {
    const value = target.dataset.value ?? ''
    if (target.localName === 'ozu-biddingbox') {
      // Emptied after it was read, so that the box holds no old choice; an empty value is then
      // ignored.
      target.dataset.value = ''
      if (value) this.contractSelected(value)
      return
    }
    // The compass says "all" where the results say "ns ew"; follow() translates the other way.
    if (target === this.compass) this.results._task?.applyVul(value === 'all' ? 'ns ew' : value)
    const isComplete = target.localName === 'ozu-handeditor' && countCards(value) === FULL_HAND
    if (isComplete && this.contracts.length === 0) shake(this.part('.sim_contracts'))
    this.recompute()
  }

  private mainClick(): void {
    // The 'ok' is what show() takes for a confirmation.
    if (this.dealsOnly) void hide(this.window, 'ok')
    else if (this.run) this.run.abort('User break')
    else if (this.options.simulation) void this.startSimulation()
  }

  // ---- Contracts

  private openContracts(): void {
    // With contracts but no slam of North or South, the sheet would be empty, so the click does
    // nothing.
    if (this.contracts.length === 0) this.openPicker()
    else if (slamStrains(this.contracts).length > 0) this.checkSide('contract')
  }

  private openPicker(): void {
    // Must be noted before checkSide() overwrites it; contractSelected() returns there.
    this.sheetBeforePicker = this.sheet
    this.part('.sim_picker').hidden = false
    this.checkSide('contract')
  }

  private contractSelected(picked: string): void {
    let code = picked
    const { known } = this.collect()
    if (this.params.calculate === 'card' && known !== undefined) {
      // In a lead problem the known hand leads, so the declarer is the seat before it: with South
      // known (2), (2 + 3) % 4 is 1, East, and a picked "4sN" becomes "4sE". A doubling is cut
      // from the code but stays in the text of `picked`.
      code = picked.slice(0, 2) + 'NESW'.charAt((Number(known) + 3) % 4)
      this.picked = markup`${picked.charAt(2)}:${contractText(picked)}`
      this.window.setWinBody({ title: markup`<span>🏹 {Sim_leadagainst} ${contractText(code)}</span>` })
    }
    this.part('.sim_picker').hidden = true
    // The prefix also matches a doubled contract: picking 4sN while 4sNX is listed adds nothing
    // and shakes that chip.
    if (this.contracts.some(each => each.startsWith(code))) this.shakeChip(code)
    else this.setContracts([...this.contracts, code])
    // Without the picker and the slam options the contract sheet is empty.
    const isEmpty = this.sheetBeforePicker === 'contract' && slamStrains(this.contracts).length === 0
    // From an empty contract sheet it goes on to the first side without a fixed hand.
    this.checkSide(isEmpty ? (SIDES.find(side => !this.params[side]) ?? 's') : this.sheetBeforePicker)
  }

  private stepModifier(code: string): void {
    // Steps from undoubled to X to XX and back: "4sNXX" has two, and (2 + 1) % 3 leaves none.
    const modifier = 'X'.repeat((code.slice(3).length + 1) % 3)
    this.applyModifier(code.slice(0, 3), modifier)
    this.results._task?.applyModifier(code.slice(0, 3), modifier)
  }

  private applyModifier(code: string, modifier: string): void {
    this.setContracts(this.contracts.map(each => (each.startsWith(code) ? code + modifier : each)))
    // Shaken only now, because setContracts() has just replaced the chips with new elements.
    this.shakeChip(code)
  }

  private shakeChip(code: string): void {
    for (const chip of this.all(`.sim_chip[data-code^="${code}"]`)) shake(chip)
  }

  private setContracts(contracts: string[]): void {
    this.contracts = contracts
    this.checkContractValue()
    this.recompute()
  }

  private checkContractValue(): void {
    const { contracts } = this
    const slams = slamStrains(contracts)
    setContent(this.part('.sim_chips'), markup`${contracts.map(contractButton)}`)
    const add = this.part('[data-do=add]')
    add.classList.toggle('primary', contracts.length === 0)
    // A lead problem takes a single contract.
    add.hidden = this.params.calculate === 'card' && contracts.length > 0
    if (!this.dealsOnly) this.compass.dataset.variants = vulnerabilitiesFor(contracts).join(' ')
    this.part('.sim_slam').hidden = slams.length === 0
    // With slams in two strains there is no one trump suit for the aces to refer to, so the option
    // is toned down.
    this.part('.sim_aces').classList.toggle('soft', slams.length > 1)
    setContent(this.part('.sim_slamtrump'), slams.length === 1 ? strainSign(slams[0]!) : '')
  }

  // ---- What depends on the conditions

  private checkSide(wish: string): void {
    // A link may ask for results that do not exist yet; South's sheet is shown instead.
    const sheet = (this.sheet = wish === 'results' && !this.results.hasChildNodes() ? 's' : wish)
    for (const each of this.all('[data-sheet]')) {
      each.hidden = each.dataset.sheet !== sheet
      if (!each.hidden) each.scrollIntoView({ block: 'nearest' })
    }
    // A suit's sheet such as "n_s" keeps its side's button "n" pressed.
    for (const each of this.all('button[data-go]')) each.ariaPressed = String(each.dataset.go === sheet.split('_')[0])
    this.recompute()
  }

  private recompute(): void {
    if (!this.isOpen) return
    const conditions = this.collect()
    const main = this.part<HTMLButtonElement>('[data-do=main]')
    // A run needs a contract and a full hand, but during one the button must stay usable, as it
    // then stops it.
    main.disabled = !this.dealsOnly && !this.run && (!conditions.contract || conditions.known === undefined)
    setContent(main, this.mainCaption(conditions))
    this.window.toggleAttribute('data-noescape', this.run !== undefined)
    this.checkButtons()
    if (this.dealsOnly) return
    // The sheet is part of the address, so that opening it again shows the same one.
    this.window.dataset.modalhash = makeHash({ ...conditions, sheet: this.sheet })
    setHash(this.window.dataset.modalhash)
  }

  private mainCaption(conditions: Conditions): string {
    if (this.dealsOnly) return this.options.button ?? 'OK'
    if (this.run) return '{Stop}'
    return makeHash(conditions) === this.lastRun ? '{Replay}' : '{Start}'
  }

  private checkButtons(): void {
    const conditions = this.collect(true)
    for (const [seat, button] of this.all('.sim_cross > button').entries()) {
      // `params.declarer` is a seat's index as text; only that seat shows the contract as it was
      // picked.
      const picked = this.params.declarer === String(seat) && this.contracts.length > 0 ? this.picked : undefined
      setContent(button, sideFace(seat, conditions, this.contracts, picked))
    }
    this.part<HTMLButtonElement>('[data-go=results]').disabled = !this.results.hasChildNodes()
  }

  private stepRunners(): void {
    // Counts up and wraps round: after 7 of 7 comes 1, and the shake marks it.
    this.runners = (this.runners % this.mostRunners) + 1
    stored.set('distribution_runners', String(this.runners))
    if (this.runners === 1) shake(this.part('[data-do=runners]'))
    this.checkRunners()
  }

  private checkRunners(): void {
    this.part('[data-do=runners]').textContent =
      '🏃'.repeat(this.runners) + '🧘'.repeat(this.mostRunners - this.runners)
  }

  // ---- Runs

  private async startSimulation(): Promise<void> {
    const conditions = this.collect()
    const hash = (this.lastRun = makeHash(conditions))
    // `known` is set here, since the main button is disabled without it.
    const hand = String(conditions[SIDES[Number(conditions.known)]!])
    // Each suit sign gets the selector for text form in place of one for emoji form.
    const desc = prettyHand(hand).replace(/([♠♥♦♣])\uFE0F*/gu, '$1\uFE0E')
    const progressHolder = this.part('[data-go=results]')
    void savedRuns.put({ location: `simulations#${hash}`, hash, text: desc }, hand)
    // Set before checkSide(), whose recompute() then shows the stop caption and locks escape.
    this.run = new AbortController()
    // Puts something into the results first; checkSide() would turn away from an empty sheet.
    setContent(this.results, '{Sim_starting}')
    this.checkSide('results')
    try {
      await simulate({
        distribution: { ...conditions, desc, runners: this.runners },
        holder: this.results,
        progressHolder,
        handler: event => this.follow(event),
        signal: this.run,
      })
    } finally {
      // Cleared before recompute(), on success, stop and failure alike, or the button would go on
      // offering to stop.
      this.run = undefined
      setContent(progressHolder, '✔ {Results}')
      this.recompute()
    }
  }

  private follow(event: ResultsEvent): void {
    // Goes to applyModifier(), not stepModifier(), so that the change is not sent back to the
    // results it came from.
    if (event.type === 'modifierchanged') this.applyModifier(event.contract, event.value)
    else this.compass.dataset.value = event.value === 'ns ew' ? 'all' : event.value
    this.recompute()
  }

  private async share(): Promise<void> {
    const url = siteLink(`/simulations#${makeHash(this.collect())}`)
    await (await loadModule('mods/inv'))?.shareUrl({ title: '{Sim_share}', url })
  }
}
