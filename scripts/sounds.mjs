// Makes the sounds of public/sounds from nothing but arithmetic: node scripts/sounds.mjs
import { writeFileSync } from 'node:fs'
import { createMp3Encoder, createOggEncoder } from 'wasm-media-encoders'

const RATE = 44_100
const TURN = 2 * Math.PI

/** The same noise in every run, so that the files change only when a sound does. */
let seed = 7
function noise() {
  seed = (seed * 16_807) % 2_147_483_647
  return seed / 2 ** 30 - 1
}

// A voice is a function from the seconds since its start to a level.

/** Something struck: partials of [hertz, loudness, seconds to fade to a third]. */
const struck = partials => time =>
  Math.min(1, time / 0.002) *
  partials.reduce(
    (sum, [hertz, level, fade]) => sum + level * Math.exp(-time / fade) * Math.sin(TURN * hertz * time),
    0,
  )

/** A burst of noise; `smooth` from 0 (a hiss) towards 1 (a thud). */
function rustle(level, fade, smooth) {
  let last = 0
  return time => {
    last = last * smooth + noise() * (1 - smooth)
    return level * Math.exp(-time / fade) * last
  }
}

const knock = (start, hertz, level) => [
  [
    start,
    struck([
      [hertz, level, 0.022],
      [hertz * 2.3, level * 0.5, 0.014],
      [hertz * 4.1, level * 0.25, 0.008],
    ]),
  ],
  [start, rustle(level, 0.006, 0.6)],
]
const bell = (start, hertz, fade) => [
  start,
  struck([
    [hertz, 1, fade],
    [hertz * 2, 0.25, fade / 2],
    [hertz * 3, 0.08, fade / 4],
  ]),
]
const coin = (start, hertz) => [
  start,
  struck([
    [hertz, 1, 0.09],
    [hertz * 1.51, 0.6, 0.06],
    [hertz * 2.37, 0.3, 0.04],
  ]),
]

function applause() {
  return Array.from({ length: 170 }, () => {
    const start = (noise() + 1) * 0.95
    const swell = Math.min(1, start / 0.2 + 0.3, (2 - start) / 0.9)
    return [start, rustle(swell * (0.7 + 0.3 * noise()), 0.011, 0.62 + 0.2 * noise())]
  })
}

/** The pitch rises and falls while the mouth opens and closes. */
function cat() {
  let phase = 0
  return time => {
    const arch = Math.sin(Math.PI * Math.min(1, time / 0.7))
    const hertz = 520 + 260 * arch - 120 * time
    phase += (TURN * hertz) / RATE
    const vowel = 900 + 1500 * arch * (1 - time)
    const partial = n => (Math.exp(-(((n * hertz - vowel) / 800) ** 2)) + 0.3 / n) * Math.sin(n * phase)
    return arch ** 0.7 * [1, 2, 3, 4, 5, 6].reduce((sum, n) => sum + partial(n), 0)
  }
}

/** Name: seconds, peak level, and the voices with their starts. */
const SOUNDS = {
  move: [0.18, 0.6, knock(0, 310, 1)],
  capture: [0.26, 0.7, [...knock(0, 520, 0.7), ...knock(0.065, 270, 1)]],
  beep: [0.3, 0.35, [bell(0, 880, 0.06)]],
  notify: [0.9, 0.4, [bell(0, 659, 0.13), bell(0.13, 988, 0.17)]],
  notify1: [0.5, 0.35, [bell(0, 988, 0.1)]],
  lowtime: [0.5, 0.35, [bell(0, 330, 0.06), bell(0.14, 262, 0.08)]],
  cash: [0.7, 0.35, [coin(0, 2350), coin(0.07, 2790), coin(0.16, 3140)]],
  appl: [2.1, 0.5, applause()],
  meou: [0.72, 0.35, [[0, cat()]]],
  roll: [0.45, 0.5, [0, 0.06, 0.15, 0.21, 0.3].flatMap(start => knock(start, 900 + 700 * start, 1 - 2 * start))],
  roll1: [
    0.8,
    0.5,
    [...[0, 0.06, 0.15, 0.21].flatMap(start => knock(start, 950, 1 - 2 * start)), bell(0.3, 1320, 0.1)],
  ],
}

function mix(seconds, peak, voices) {
  const samples = new Float32Array(Math.round(seconds * RATE))
  for (const [start, voice] of voices) {
    const first = Math.round(start * RATE)
    for (let at = first; at < samples.length; at++) samples[at] += voice((at - first) / RATE)
  }
  const loudest = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
  return samples.map((sample, at) => (sample / loudest) * peak * Math.min(1, (samples.length - at) / 900))
}

const encoders = { ogg: await createOggEncoder(), mp3: await createMp3Encoder() }
for (const [name, sound] of Object.entries(SOUNDS)) {
  const samples = mix(...sound)
  for (const [type, encoder] of Object.entries(encoders)) {
    encoder.configure({ sampleRate: RATE, channels: 1, vbrQuality: type === 'ogg' ? 2 : 6, oggSerialNo: 1 })
    // The encoder reuses its buffer, so each piece is copied at once.
    const pieces = [Buffer.from(encoder.encode([samples])), Buffer.from(encoder.finalize())]
    writeFileSync(`public/sounds/${name}.${type}`, Buffer.concat(pieces))
  }
}
