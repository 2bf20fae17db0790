/** The window in which the user chooses how tables look and behave on this device. */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { type Markup, markup } from '../../base/markup'
import { coreParams } from '../../base/params'
import { stored } from '../../base/storage'
import { languageEmo } from '../../lang/languages'
import { setContent } from '../../lang/phrases'
import { kobrLang } from '../../lang/start'
import { construct, hide } from '../../runtime/kit/elements'
import { type BigWindow, makeBigWindow } from '../../runtime/kit/windows'
import { chooseLanguage } from '../../runtime/language-picker'
import { type LazyModules, loadModule } from '../../runtime/modules/loader'
import { kobrSettings, setAttr } from '../../runtime/settings'
import { playSound } from '../../runtime/sounds'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../game'
import { loadOptional } from '../optional'

declare module '../../runtime/settings' {
  interface DeviceSettings {
    /** Unset counts as true. */
    askpromote?: boolean
    /**
     * Negative: the {Automove} box is checked while this is unset or false.
     */
    noboardautomove?: boolean
    confirmcardmove?: boolean
    trumpleft?: boolean
    figset?: string
  }
}
declare module '../../base/storage' {
  interface StoredKeys {
    /** "1" while bids may be spoken. */
    voice_enabled: string
  }
}

type VoiceBidding = LazyModules['mods/voice']

/**
 * `isOn` is the first state of the box, which for an inverse option is the opposite of the stored
 * value. `set` receives the new state of the box, and whoever makes the Switch translates it.
 */
interface Switch {
  caption: string
  isOn: boolean
  set(on: boolean): void
}

/**
 * The settings that option() can handle: plain booleans whose change is announced on the Bus.
 */
type Option = 'askpromote' | 'noboardautomove' | 'confirmcardmove' | 'premove' | 'trumpleft'

const THEMES = { light: '☀️ {Day}', dark: '🌚 {Night}', auto: '🌓 {Day}/{night}: {auto}' }
const NEXT_THEME = { light: 'dark', dark: 'auto', auto: 'light' } as const
const DECK_SAMPLES = { card: 'dk', domino: '24' }

/**
 * Collects the lines that suit the game and opens the window once they are all built. Without a
 * game, the parts that depend on one are left out: decks, background, men and voice.
 */
export default async function show(game?: Game): Promise<void> {
  const info = game?.info
  const deckType = info?.iscards ? 'card' : info?.gameInfo.group === 'domino' ? 'domino' : undefined
  const hasMen = info?.isDraughts || info?.isCorners
  // Only the styles that the chosen lines need are loaded: a card game takes "customize" and
  // "cards", draughts or corners "customize" and "fig_simple".
  const sheets = ['customize', ...(deckType ? ['cards'] : []), ...(hasMen ? ['fig_simple'] : [])]
  // The voice module and the styles load side by side, and all must be there before the window is
  // built. Voice stands first in the list so that it can be picked out of the results.
  const [voice] = await Promise.all([info?.isbridge ? loadOptional('mods/voice') : undefined, ...sheets.map(cssInject)])
  const window = makeBigWindow(
    { repeatid: 'customize', title: '{Settings}', simple: true },
    markup`<div class="customize_window column"></div>`,
  )
  const body = window.querySelector<HTMLElement>('.customize_window')!
  // The order here is the order on the screen. deckLine is awaited in its place, so a slow card
  // module holds up the window but can't move its line.
  const lines = [
    deckType && (await deckLine(window, deckType)),
    game && backgroundLine(window),
    hasMen && menLine(window),
    ...switchesFor(game, voice).map(switchLine),
    footLine(),
    kobrSettings.readFailure && construct('p.warning {Localstorageunavailable}'),
  ]
  // Lines that don't apply have come out as false, undefined or another empty value, and are
  // dropped here.
  body.append(...lines.filter(line => line instanceof HTMLElement))
  await window.show()
}

// ---- Samples

/** A row of samples, of which one is chosen. `choose` tells whether that changed anything. */
function sampleLine(
  window: BigWindow,
  caption: string,
  samples: readonly (readonly [value: string, picture: Element])[],
  current: string | undefined,
  choose: (value: string) => boolean,
): HTMLElement {
  const line = construct('section.sampleline')
  setContent(construct('h3.soft.small', line), caption)
  const row = construct('.samples', line)
  samples.forEach(([value, picture], at) => {
    // The window closes only when `choose` reports a change; otherwise it stays open.
    const button = construct('button.sample[type=button]', row, () => choose(value) && void hide(window))
    button.dataset.value = value
    // The pictures carry no text, so each button is named by the heading and its number, counted
    // from 1. The heading must be filled before this, as its shown text is read back.
    button.ariaLabel = `${line.firstElementChild?.textContent} ${at + 1}`
    button.ariaPressed = String(value === current)
    button.append(picture)
  })
  return line
}

/**
 * Builds one real card for each deck of this type as its sample. If the card module can't be had,
 * there is no line and the rest of the window still opens.
 */
async function deckLine(window: BigWindow, type: keyof typeof DECK_SAMPLES): Promise<HTMLElement | undefined> {
  const factory = (await loadModule('mods/card'))?.default
  if (!factory) return undefined
  // flatMap lets a deck for which no card could be made vanish from the row instead of leaving a
  // gap.
  const samples = factory.decks[type].flatMap(deck => {
    const card = factory.makeCard(DECK_SAMPLES[type], { type, deck, visible: true })
    if (!card) return []
    factory.setFixedHeight(card, 100)
    card.classList.replace('fade', 'visible')
    return [[deck, card] as const]
  })
  return sampleLine(window, '{Table_deck}', samples, factory.deck[type], deck => {
    // The setting is called "card_deck" or "domino_deck". The factory is told of the new deck only
    // if the stored value really changed.
    const isNew = setAttr(`${type}_deck`, deck)
    if (isNew) factory.setDefaultDeck(type, deck)
    return isNew
  })
}

function backgroundLine(window: BigWindow): HTMLElement | undefined {
  if (env.KOBRINA) return undefined
  const names =
    coreParams().id === 'ludr'
      ? ['canva', 'gray', 'billiard', 'default77', 'galaxy', 'aqua']
      : ['felt', 'gray', 'billiard', 'default77', 'canva', 'galaxy', 'aqua']
  const samples = names.map(name => [name, construct(`span.background_demo[data-bg=${name}]`)] as const)
  return sampleLine(window, '{Table_background}', samples, kobrSettings.attrs.bg, name => setAttr('bg', name))
}

function menLine(window: BigWindow): HTMLElement {
  const samples = ['default', 'simple'].map(
    name => [name, construct(`span.men_demo[data-figset=${name}][data-figcode=ws]`)] as const,
  )
  // An unset figset counts as "default", so that one sample is marked as pressed from the start.
  return sampleLine(window, '{Table_men}', samples, kobrSettings.attrs.figset ?? 'default', name =>
    setAttr('figset', name),
  )
}

// ---- Switches

/** A box that is checked while its setting is off, when `isInverse`. */
function option(caption: string, name: Option, isInverse = false): Switch {
  // Unset means true for askpromote and false for the others. With askpromote unset, {Autoqueen}
  // has value true and isInverse true, so its box starts unchecked.
  const value = kobrSettings.attrs[name] ?? name === 'askpromote'
  return {
    caption,
    isOn: value !== isInverse,
    set(on) {
      // Turns the box's state back into the stored value: checking an inverse box gives true !==
      // true, which is false. The setting is written before the event goes out, so listeners that
      // read it find the new value.
      const change = { name, value: on !== isInverse }
      setAttr(name, change.value)
      Bus.fire('optionchanged', change)
    },
  }
}

/**
 * Chooses the switches by what the game is. Sounds is offered in every case, while the voice
 * switch needs a game, the loaded module and that module's word that it is available there.
 */
function switchesFor(game: Game | undefined, voice: VoiceBidding | undefined): Switch[] {
  // Without a game the board switches are offered too, unless one of the two env flags is set;
  // with one, it must be a board game.
  const hasBoard = !env.OZVENA && !env.ZENTOLA && (!game || game.info.isboard)
  const hasCards = game?.info.gameInfo.group === 'cards'
  const sounds = (on: boolean) => {
    setAttr('sounds', on)
    void playSound('move')
  }
  const listen = (on: boolean) => {
    stored.set('voice_enabled', on ? '1' : '0')
    // The choice takes effect at this table at once, besides being stored for later.
    if (game) voice?.[on ? 'offerActivation' : 'stopListening'](game)
  }
  return [
    { caption: '{Sounds}', isOn: kobrSettings.attrs.sounds, set: sounds },
    ...(hasBoard ? [option('{Autoqueen}', 'askpromote', true), option('{Automove}', 'noboardautomove', true)] : []),
    ...(hasCards ? [option('{Confirmcardmove}', 'confirmcardmove'), option('{Premove}', 'premove')] : []),
    ...(game?.info.isbridge ? [option('{Trumponleft}', 'trumpleft')] : []),
    ...(game && voice?.available(game)
      ? [{ caption: '🦻 {Voice}', isOn: stored.get('voice_enabled') === '1', set: listen }]
      : []),
  ]
}

/**
 * The label encloses the box, so a click on the caption turns the switch as well.
 */
function switchLine({ caption, isOn, set }: Switch): HTMLElement {
  const line = construct('label.switchline')
  setContent(construct('span', line), caption)
  const box = construct('input[type=checkbox][role=switch]', line)
  box.checked = isOn
  box.onchange = () => set(box.checked)
  return line
}

// ---- Day and night, and the language

function footLine(): HTMLElement {
  const line = construct('.flexline.foot')
  // Read from storage at each call, so a click goes on from the theme stored last. A missing or
  // unknown value counts as "auto".
  const theme = (): keyof typeof THEMES => {
    const name = stored.get('screentheme')
    return name === 'light' || name === 'dark' ? name : 'auto'
  }
  const themeButton = construct('button.theme[type=button]', line, () => {
    const next = NEXT_THEME[theme()]
    // Sets the theme on the body and stores the same value in one step. Clicks go round from light
    // to dark to auto and back to light.
    stored.set('screentheme', (document.body.dataset.theme = next))
    setContent(themeButton, THEMES[next])
  })
  setContent(themeButton, THEMES[theme()])
  const code = kobrLang.language ?? 'en'
  const label: Markup = markup`${languageEmo[code]} ${code}`
  setContent(
    construct('button.language[type=button][title={Language}]', line, () => void chooseLanguage()),
    label,
  )
  return line
}
