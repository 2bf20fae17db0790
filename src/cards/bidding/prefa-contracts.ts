/*
 * Converts Greek contracts to step numbers and back, and writes contracts and other actions as
 * markup. Text that fits no pattern gives -1 or undefined, and `actionHtml` then falls back to the
 * text as written.
 */
import { asWritten, type Markup, markup } from '../../base/markup'

/**
 * The position is the rank within a level, and both conversions count on it.
 */
const STRAINS = 'SCDHN'
export const STEPS = 25
const ACTIONS = new Map([
  ['pass', '{pass}'],
  ['tg', '{Prefa_tg}'],
  ['play', '{iplay}'],
  ['mazi', '{Prefa_mazi}'],
  ['monos', '{Prefa_monos}'],
])

/** "6S" is step 0 and "10N" step 24; -1 for what is no contract. */
export function stepIndex(contract: string): number {
  // "7H" gives (7 - 6) * 5 + 3 = 8, and `stepCode(8)` leads back: level 6 + 1, strain 3.
  const [, level, strain = ''] = /^([6-9]|10)([SCDHN])$/.exec(contract) ?? []
  return level ? (Number(level) - 6) * 5 + STRAINS.indexOf(strain) : -1
}

export const stepCode = (step: number): string => `${6 + Math.floor(step / 5)}${STRAINS[step % 5]}`

export function bidHtml(contract: string): Markup | undefined {
  const [, level, strain] = /^(\d{1,2})([SCDHN])$/.exec(contract) ?? []
  if (!strain) return undefined
  return markup`<span class="suitcode" data-suit="${strain.toLowerCase()}">${level}${strain === 'N' && '{NT}'}</span>`
}

/** "exo:8D", "{Prefa_solo} 8d", or "SA9N": solo, with the aces said. The markup draws the strain's sign itself. */
export function contractHtml(given: string): { html: Markup; strain: string } | undefined {
  const text = given.trim()
  // Only the form with a word in front ignores case: "exo:8d" is read, a bare "9n" is not.
  const [, word, named] = /^(exo:|\{Prefa_exo\}\s*|\{Prefa_solo\}\s*)(\d{1,2}[scdhn])$/i.exec(text) ?? []
  const [, solo, asoi, plain] = /^(S?)(A?)(\d{1,2}[SCDHN])$/.exec(text) ?? []
  const contract = named?.toUpperCase() ?? plain
  if (!contract) return undefined
  const before = word && (/solo/i.test(word) ? '{Prefa_solo} ' : '{Prefa_exo} ')
  return {
    html: markup`<span>${before}${bidHtml(contract)}${solo && ' {Prefa_solo}'}${asoi && ' {Prefa_asoi_said}'}</span>`,
    strain: contract.slice(-1).toLowerCase(),
  }
}

export const actionHtml = (action: string): string | Markup =>
  ACTIONS.get(action) ?? contractHtml(action)?.html ?? asWritten(action)
