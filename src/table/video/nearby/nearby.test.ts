/*
 * Runs the nearby detector on two simulated devices with a manual clock, without real sound or
 * network. meet builds for each device a microphone, the sound of the call and a message channel,
 * all driven by that clock, and the tests advance it and ask which devices have silenced
 * themselves. Talk and tones heard directly by both must silence exactly one device; what arrives
 * only through the call must silence none.
 */
import { expect, test } from 'vitest'
import { ManualClock, seededRandom } from '../../../base/clock'
import { FakeRoom } from '../room.fixture'
import { Nearby } from './nearby'
import { FFT_SIZE, FRAME_MS } from './signal'
import { type Ear, type Sound, TONE_MS } from './sound'

const RATE = 48_000
const IDS = ['1234', '999']

/** Syllables of 160 ms, each with a loudness of its own. */
function voice(seed: number): (time: number) => number {
  const random = seededRandom(seed)
  // Loudness lies between -56 and -16. The 997 syllables last about 159 seconds, longer than any
  // test here, so the talk does not repeat itself.
  const syllables = Array.from({ length: 997 }, () => -56 + 40 * random())
  return time => syllables[Math.floor(time / (8 * FRAME_MS)) % syllables.length]!
}

interface Acoustics {
  /** Which devices' microphones hear the same talk. */
  talk?: 'shared' | 'apart' | 'loudspeaker'
  tones?: 'through the air' | 'through the call'
  /** The second device runs no detector. */
  isAlone?: boolean
}

/** Two devices in a call that delays sound by 200 ms. */
function meet({ talk, tones, isAlone }: Acoustics) {
  const clock = new ManualClock()
  const voices = [voice(1), talk === 'apart' ? voice(2) : voice(1)]
  // Shared by both devices, so that each can hear the other's tones.
  const played: { frequency: number; at: number }[] = []
  const clients = IDS.map(id => new FakeRoom(id))
  const devices = clients.map((client, index) => {
    const ear = (isCall: boolean): Ear => ({
      level() {
        // Normally the microphone hears talk at once and the call brings it 200 ms late. With a
        // loudspeaker it is the other way round: the microphone picks up what the call has already
        // played.
        const delay = talk === 'loudspeaker' ? (isCall ? 0 : 200) : isCall ? 200 : 0
        return talk ? voices[isCall ? 1 - index : index]!(clock.now() - delay) : -90
      },
      spectrum() {
        const spectrum = new Float32Array(FFT_SIZE / 2).fill(-100)
        // The microphone hears tones in both settings, the call only when it carries them.
        const isCarried = isCall ? tones === 'through the call' : Boolean(tones)
        for (const { frequency, at } of isCarried ? played : []) {
          // Puts the tone into its frequency bin, 40 above the background, for as long as it
          // sounds.
          if (clock.now() - at < TONE_MS) spectrum[Math.round((frequency * FFT_SIZE) / RATE)] = -60
        }
        return spectrum
      },
      close() {},
    })
    const sound: Sound = {
      sampleRate: RATE,
      state: 'running',
      // The published tracks carry the participant's identity as id, so another id means sound
      // from the call.
      listen: track => ear(track.id !== client.identity),
      listenRaw: async () => ear(false),
      playTone: frequency => void played.push({ frequency, at: clock.now() }),
      resume() {},
      close() {},
    }
    for (const id of IDS) client.publish(id, 'audio', { id, getSettings: () => ({}) } as MediaStreamTrack)
    // A message reaches the other device after 30 ms, even if no detector runs there.
    client.onSend = (topic, text) =>
      clock.after(30, () => clients[1 - index]!.emit('data', client.identity, topic, text))
    const room = {
      client,
      nearbyMuted: null as { peer: string; name: string } | null,
      nearbyMute(on: boolean, peer: string) {
        room.nearbyMuted = on ? { peer, name: '' } : null
      },
    }
    // Different seeds, 3 and 4, keep the two detectors from making the same random choices.
    if (!isAlone || index === 0) new Nearby(room, sound, clock, seededRandom(index + 3))
    return room
  })
  return { clock, clients, silenced: () => devices.filter(room => room.nearbyMuted).map(room => room.client.identity) }
}

test.each<[Acoustics, string[]]>([
  [{ talk: 'shared' }, ['999']],
  [{ tones: 'through the air' }, ['999']],
  [{ talk: 'apart' }, []],
  [{ talk: 'loudspeaker' }, []],
  [{ tones: 'through the call' }, []],
])('%j silences %j', async (acoustics, expected) => {
  const { clock, silenced } = meet(acoustics)
  await clock.advance(30_000)
  expect(silenced()).toEqual(expected)
})

test('without confirmation a device waits, silences itself, and sounds again when the other leaves', async () => {
  const { clock, clients, silenced } = meet({ talk: 'shared', isAlone: true })
  await clock.advance(20_000)
  // Nobody answers, so this device must still be waiting after 20 seconds and act within the next
  // 8.
  expect(silenced()).toEqual([])
  await clock.advance(8000)
  expect(silenced()).toEqual(['1234'])
  clients[0]!.emit('left', '999')
  expect(silenced()).toEqual([])
})

test('no message alone silences a device', () => {
  const { clients, silenced } = meet({})
  const messages = [{ state: 'near' }, { state: 'hear' }, { state: 'heard', id: 1 }, { state: 'heard', id: 2 }]
  for (const message of messages)
    clients[1]!.emit('data', '1234', 'nearby', JSON.stringify({ type: 'nearby', ...message }))
  // Broken JSON must neither throw nor silence.
  clients[1]!.emit('data', '1234', 'nearby', '{')
  expect(silenced()).toEqual([])
})
