/*
 * Runs rounds of up to three probes, each announced by message and then played as a high tone, and
 * listens for the tones others announce. Every probe opens a time window, also for my own tones;
 * `check` measures the windows on each tick and concludes them when their time is up. A foreign
 * tone that was heard in the room is answered with "heard", from which the other device draws its
 * conclusion. The raw microphone is opened on demand and shared by all windows.
 */
import { messageOf } from '../../../base/failure'
import { log } from '../../../base/log'
import type { Nearby } from './nearby'
import { prominence } from './signal'
import { type Ear, TONE_MS } from './sound'
import { ME } from './sources'

export const TONE_PROM_DB = 12
/**
 * A check adds at most one frame to a window, however late the tick. A 300 ms tone spans about 15
 * ticks, of which 6 must show it.
 */
export const TONE_FRAMES = 6
export const TONE_INCALL_FRAMES = 3
const TONE_FREQS = [18_000, 18_500, 19_000, 19_500]
const TONE_DELAY_MS = 600
/**
 * The tone starts 600 ms after its announcement and ends at 900 ms, which leaves some 400 ms for
 * delays.
 */
const LISTEN_MS = 1300
const PROBES_PER_ROUND = 3
const PROBE_GAP_MS = 1500
const ANSWER_MS = 5000
const RAW_HOLD_MS = 12_000
const LEAST_SAMPLE_RATE = 40_000

/** A time in which somebody's announced tone is listened for. */
interface ToneWindow {
  readonly sender: string
  readonly id: number
  readonly frequency: number
  readonly start: number
  frames: number
  max: number
  /** Frames in which the tone came through the sender's own call stream: that proves nothing about the room. */
  inCall: number
}

/** Plays tones too high to notice, and listens for those of the others. */
export class Tones {
  private readonly counts = { sent: 0, heardMine: 0, heardTheirs: 0, missed: 0 }
  /** Mine of this round and the one before, by id. */
  private readonly probes = new Map<number, { frequency: number; at: number; round: number }>()
  private windows: ToneWindow[] = []
  private round = 0
  private isRoundRunning = false
  /**
   * "failed" stays for good: the raw microphone is not tried again, and the call's own microphone
   * is measured instead.
   */
  private raw: Ear | 'opening' | 'failed' | undefined
  private holdRawUntil = 0

  constructor(private readonly nearby: Nearby) {}

  startRound(name: string): void {
    const { room, sound, scope, clock, random } = this.nearby
    if (this.isRoundRunning || room.nearbyMuted) return
    // The first reason that applies is logged. An empty call also counts as having nobody to
    // examine.
    const obstacle =
      (!room.client.isSending('audio') && 'microphone off') ||
      (room.client.peers.every(peer => this.nearby.peer(peer).isDecided) && 'nobody to examine') ||
      (sound.sampleRate < LEAST_SAMPLE_RATE && 'low sample rate')
    log(`nearby: tone round "${name}"${obstacle ? ` skipped: ${obstacle}` : ''}`)
    if (obstacle) return
    this.isRoundRunning = true
    // Runs before the round number goes up: on the way from round 2 to 3 it drops round 1 and
    // keeps 2, whose tones may still matter in `conclude`.
    for (const [id, probe] of this.probes) if (probe.round < this.round) this.probes.delete(id)
    this.round++
    // Confirmations must come from the same round, so those of the last one are cleared.
    for (const peer of room.client.peers) this.nearby.peer(peer).heardProbes.clear()
    const step = (left: number) => {
      // Called with 3, 2, 1 and 0: the last call sends nothing and only ends the round, after the
      // gap that follows the last probe. Being silenced ends it early.
      this.isRoundRunning = left > 0 && !room.nearbyMuted
      if (!this.isRoundRunning) return
      this.sendProbe()
      scope.after(clock, PROBE_GAP_MS + random() * 400, () => step(left - 1))
    }
    // The random delays keep devices that begin together from playing at the same moments.
    scope.after(clock, random() * 500, () => step(PROBES_PER_ROUND))
  }

  /** Whether an answer to this probe still counts. */
  isFresh(id: number): boolean {
    const probe = this.probes.get(id)
    return probe?.round === this.round && this.nearby.clock.now() - probe.at <= ANSWER_MS
  }

  listenFor(sender: string, id: number, frequency: number): void {
    const start = this.nearby.clock.now()
    // Each probe extends the hold by 12 seconds, so the microphone is not reopened for every probe
    // of a round.
    this.holdRawUntil = start + RAW_HOLD_MS
    void this.openRaw()
    this.windows.push({ sender, id, frequency, start, frames: 0, max: -99, inCall: 0 })
  }

  check(now: number): void {
    if (this.windows.length === 0) return
    const { sources, sound } = this.nearby
    // While the raw microphone is still opening there is no ear; the window runs on, but nothing
    // is counted as heard.
    const ear = this.raw === 'failed' ? sources.get(ME)?.ear : typeof this.raw === 'object' ? this.raw : undefined
    const spectrum = ear?.spectrum()
    for (const each of this.windows) {
      const measure = (values: Float32Array | undefined) =>
        values ? prominence(values, each.frequency, sound.sampleRate) : -99
      const here = measure(spectrum)
      each.max = Math.max(each.max, here)
      if (here >= TONE_PROM_DB) each.frames++
      if (each.sender !== ME && measure(sources.get(each.sender)?.ear.spectrum()) >= TONE_PROM_DB) each.inCall++
      if (now - each.start >= LISTEN_MS) this.conclude(each)
    }
    // The same limit as in the loop, so a window is concluded exactly once.
    this.windows = this.windows.filter(({ start }) => now - start < LISTEN_MS)
  }

  forget(peer: string): void {
    this.windows = this.windows.filter(({ sender }) => sender !== peer)
  }

  /** The raw microphone is held no longer than it is needed, and never while mine is off. */
  releaseRaw(): void {
    const { room, clock, scope } = this.nearby
    const isNeeded = this.windows.length > 0 || clock.now() < this.holdRawUntil
    // Only an open ear can be closed. One still opening is dealt with by `openRaw`, which calls
    // this again when it is ready.
    if (typeof this.raw !== 'object' || (isNeeded && room.client.isSending('audio') && !scope.ended)) return
    this.raw.close()
    this.raw = undefined
  }

  report(): string {
    return `${JSON.stringify(this.counts)}; raw ${typeof this.raw === 'object' ? 'open' : (this.raw ?? 'closed')}`
  }

  private sendProbe(): void {
    const { room, clock, scope, sound } = this.nearby
    const { identity } = room.client
    const id = ++this.counts.sent
    // Identity and probe number choose where to begin: for "a1" and id 1 it is 97 + 49 + 1 = 147,
    // remainder 3, so 19500 Hz, and id 2 begins at 18000 Hz.
    const first = identity.charCodeAt(0) + identity.charCodeAt(identity.length - 1) + id
    const inOrder = TONE_FREQS.map((_, step) => TONE_FREQS[(first + step) % TONE_FREQS.length]!)
    // Avoids a frequency on which another device's tone is being awaited. If all are taken, the
    // first choice is used anyway.
    const isFree = (frequency: number) => !this.windows.some(each => each.sender !== ME && each.frequency === frequency)
    const frequency = inOrder.find(isFree) ?? inOrder[0]!
    this.probes.set(id, { frequency, at: clock.now(), round: this.round })
    this.nearby.send({ state: 'probe', id, f: frequency })
    this.listenFor(ME, id, frequency)
    scope.after(clock, TONE_DELAY_MS, () => sound.playTone(frequency))
  }

  private conclude({ sender, id, frequency, start, frames, max, inCall }: ToneWindow): void {
    const isHeard = frames >= TONE_FRAMES && inCall < TONE_INCALL_FRAMES
    log(`nearby: tone ${id} of ${sender || 'mine'}: ${frames} frames, ${Math.round(max)}dB, ${inCall} in the call`)
    // My own tone on the same frequency could pass for theirs. A probe sent at 1000 sounds from
    // 1600 to 1900, which overlaps a window from 1200 to 2500, so that window proves nothing.
    const mayBeMine = [...this.probes.values()].some(probe => {
      const toneStart = probe.at + TONE_DELAY_MS
      return probe.frequency === frequency && toneStart < start + LISTEN_MS && toneStart + TONE_MS > start
    })
    // Hearing my own tone only goes into the statistics.
    if (sender === ME) this.counts.heardMine += Number(isHeard)
    else if (!isHeard || mayBeMine) this.counts.missed++
    else {
      this.counts.heardTheirs++
      // Set before answering, because their "near" in reply is accepted only with this flag.
      this.nearby.peer(sender).hasHeardTheirTone = true
      this.nearby.send({ state: 'heard', id, p: Math.round(max) }, sender)
    }
  }

  private async openRaw(): Promise<void> {
    const { room, sound, sources } = this.nearby
    // Also true while "opening", so no second capture is started alongside the first.
    if (this.raw || !room.client.isSending('audio')) return
    this.raw = 'opening'
    try {
      this.raw = await sound.listenRaw(sources.get(ME)?.track.getSettings().deviceId)
      // The need may have passed while the microphone was opening; then it is closed at once.
      this.releaseRaw()
    } catch (failure) {
      log(`nearby: no raw microphone: ${messageOf(failure)}`)
      this.raw = 'failed'
    }
  }
}
