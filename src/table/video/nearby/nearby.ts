import type { Clock, Random } from '../../../base/clock'
import { messageOf } from '../../../base/failure'
import { log } from '../../../base/log'
import { Scope } from '../../../base/scope'
import { slot } from '../../../base/slots'
import { isTestHost } from '../../../base/test-audience'
import { numberOf, readJson, recordOf } from '../../../gate/read'
import type { MediaRoom } from '../media-room'
import { type Check, compare, FRAME_MS, isHit, type Likeness, strongAlone } from './signal'
import { type Sound, WebSound } from './sound'
import { ME, Sources } from './sources'
import { Tones } from './tones'

/**
 * With one check about every second, three hits among the last six checks are needed before a
 * voice counts as heard.
 */
export const HITS_NEED = 3
export const HITS_OF = 6
export const ALONE_STREAK = 3
export const ALONE_WAIT_MS = 15_000
/**
 * Two different probes of one round must be confirmed, so a single chance detection does not mute
 * a device.
 */
const HEARD_NEED = 2
const HEAR_RESEND_MS = 5000
const HEAR_SENDS_MAX = 8
const STAT_EARLY_MS = 5000
const STAT_LATE_MS = 30_000
const STAT_EARLY_PHASE_MS = 120_000
const REPORT_MIN_MS = 60_000
const FRAMES_A_SECOND = 1000 / FRAME_MS

/**
 * `f` is a frequency in Hz, `p` a tone's prominence in dB and `lag` a time in milliseconds, not in
 * frames.
 */
type NearbyMessage =
  | { state: 'probe'; id: number; f: number }
  | { state: 'heard'; id: number; p: number }
  | { state: 'hear'; score: number; lag: number }
  | { state: 'near' | 'muted' | 'report' }

type Room = Pick<MediaRoom, 'client' | 'nearbyMuted' | 'nearbyMute'>

/** What is known of one other participant. */
class Peer {
  /**
   * The newest checks, at most HITS_OF of them. A second with too little speech adds nothing, so
   * these can span more than six seconds.
   */
  history: Check[] = []
  /** Since when I hear them. */
  heardSince: number | undefined
  hearsMe = false
  /**
   * Final for as long as the participant stays: checks, probes and confirmations then change
   * nothing. Only leaving drops the record.
   */
  isDecided = false
  /** Only then may they tell me that we are near: else one message would silence anybody. */
  hasHeardTheirTone = false
  /** My probes of this round that they heard. */
  readonly heardProbes = new Set<number>()
  /**
   * Together with `toldTimes` this limits how often "hear" is repeated: at most every 5 seconds
   * and 8 times in all.
   */
  toldAt = 0
  toldTimes = 0
  streak = 0
}

export function startNearby(room: Room, clock: Clock): Nearby {
  const nearby = new Nearby(room, new WebSound(), clock, Math.random)
  nearby.scope.listen<CustomEvent<{ text: string }>>(window, 'bugreportmanual', ({ detail }) => {
    if (isTestHost() && /livekit/i.test(detail.text)) nearby.send({ state: 'report' })
  })
  return nearby
}

/**
 * Finds participants who sit in the same room as this device, by their voices and by tones, and silences one device
 * of each pair, which would otherwise echo.
 */
export class Nearby {
  readonly scope = new Scope()
  readonly sources: Sources
  /**
   * Created before the constructor body has set `sources`, so the constructor of Tones may keep
   * the reference but not use it yet.
   */
  private readonly tones = new Tones(this)
  private readonly peers = new Map<string, Peer>()
  private readonly startedAt: number
  private statsAt: number
  /**
   * Minus infinity lets the first report pass the minimum interval.
   */
  private reportedAt = Number.NEGATIVE_INFINITY
  private frames = 0
  /**
   * Undefined until the first full second, so a microphone that is on from the beginning does not
   * count as just switched on.
   */
  private wasMicrophoneOn: boolean | undefined

  constructor(
    readonly room: Room,
    readonly sound: Sound,
    readonly clock: Clock,
    readonly random: Random,
  ) {
    const { scope, tones } = this
    const { client } = room
    this.sources = new Sources(client, sound)
    this.startedAt = this.statsAt = clock.now()
    scope.add(client.on('data', (sender, topic, text) => topic === 'nearby' && this.onData(sender, text)))
    scope.add(client.on('left', peer => this.onParticipantLeft(peer)))
    scope.add(
      client.on('joined', peer => scope.after(clock, 3000, () => tones.startRound(`${this.nameOf(peer)} joined`))),
    )
    scope.add(clock.every(FRAME_MS, () => this.tick()))
    scope.after(clock, 1200, () => tones.startRound('start'))
  }

  /**
   * The scope has to end first: releaseRaw then closes the raw microphone even if tone windows are
   * still open.
   */
  stop(): void {
    this.scope.end()
    this.sources.close()
    this.tones.releaseRaw()
    this.sound.close()
    log('nearby: stopped')
  }

  /** The peer is never examined again. */
  forget(identity: string): void {
    this.peer(identity).isDecided = true
  }

  /**
   * Creates the record when there is none, so callers need no check for a missing one.
   */
  peer(identity: string): Peer {
    const peer = this.peers.get(identity) ?? new Peer()
    this.peers.set(identity, peer)
    return peer
  }

  /**
   * Nobody waits for the result. A failure is only logged, and a lost "hear" is made up for by its
   * repetition.
   */
  send(message: NearbyMessage, to?: string): void {
    this.room.client
      .send('nearby', JSON.stringify({ type: 'nearby', ...message }), to)
      .catch(failure => log(`nearby: "${message.state}" not sent: ${messageOf(failure)}`))
  }

  private tick(): void {
    const now = this.clock.now()
    // A late timer yields several frames at once, about 3 after 60 ms, and one that comes too
    // early yields 0.
    const frames = this.sources.sample(now)
    if (frames === 0) return
    this.tones.check(now)
    this.frames += frames
    if (this.frames < FRAMES_A_SECOND) return
    this.frames = 0
    this.sound.resume()
    // Must come before the comparison: a replaced track starts with empty levels, so loudness from
    // the old one is not compared with the new.
    this.sources.refresh()
    const isMicrophoneOn = this.room.client.isSending('audio')
    if (isMicrophoneOn && this.wasMicrophoneOn === false) this.tones.startRound('microphone on')
    this.wasMicrophoneOn = isMicrophoneOn
    this.tones.releaseRaw()
    for (const identity of this.room.client.peers) this.checkLoudness(identity, now)
    this.logStats(now)
  }

  private checkLoudness(identity: string, now: number): void {
    const peer = this.peer(identity)
    const [mine, theirs] = [this.sources.get(ME), this.sources.get(identity)]
    // Falsy while this device is silenced, after a decision, without both sources or with too
    // little speech. History and streak then stay as they are.
    const result = !this.room.nearbyMuted && !peer.isDecided && mine && theirs && compare(mine.levels, theirs.levels)
    if (!result) return
    const [score, lag] = [result.score.toFixed(2), result.lag * FRAME_MS]
    if (result.score >= 0.4) log(`nearby: ${identity} score ${score}, back ${result.back.toFixed(2)}, lag ${lag}ms`)
    peer.history = [...peer.history, { hit: isHit(result), lag: result.lag, cover: result.cover }].slice(-HITS_OF)
    if (peer.heardSince === undefined) {
      // From the third hit within six checks on, `heardSince` is set and later misses do not take
      // it back.
      if (peer.history.filter(check => check.hit).length < HITS_NEED) return
      peer.heardSince = now
      // Sent before deciding, since the other device needs this word to reach the same decision
      // itself.
      this.tellHeard(identity, result)
      this.decide(identity, `loudness: score ${score}, lag ${lag}ms`)
      return
    }
    if (now - peer.toldAt >= HEAR_RESEND_MS && peer.toldTimes < HEAR_SENDS_MAX) this.tellHeard(identity, result)
    // The path without confirmation opens only after 15 seconds in which the other side has not
    // said that it hears me.
    if (peer.hearsMe || now - peer.heardSince < ALONE_WAIT_MS) return
    // One check that falls short starts the count again. Three in a row are needed, each with at
    // least five hits in the history.
    peer.streak = strongAlone(peer.history) ? peer.streak + 1 : 0
    if (peer.streak >= ALONE_STREAK)
      this.goSilent(identity, ' WITHOUT confirmation', `score ${score}, lag ${lag}, cover ${result.cover.toFixed(2)}`)
  }

  private tellHeard(identity: string, { score, lag }: Likeness): void {
    const peer = this.peer(identity)
    peer.toldAt = this.clock.now()
    peer.toldTimes++
    this.send({ state: 'hear', score: Number(score.toFixed(2)), lag: lag * FRAME_MS }, identity)
  }

  private onData(sender: string, text: string): void {
    const message = recordOf(readJson(text))
    if (message.type !== 'nearby') return
    const { room, tones } = this
    const peer = this.peer(sender)
    // A number that cannot be read becomes 0, which is outside the probe range and no valid probe
    // id, as ids start at 1.
    const number = (name: string) => numberOf(message[name]) ?? 0
    switch (message.state) {
      case 'probe': {
        const isListening = room.client.isSending('audio') && !room.nearbyMuted && !peer.isDecided
        if (isListening && number('f') >= 17_000 && number('f') <= 21_000)
          tones.listenFor(sender, number('id'), number('f'))
        return
      }
      case 'heard':
        // The id goes into a set, so the same answer arriving twice counts once. Stale ids are
        // turned away before they are added.
        if (!tones.isFresh(number('id')) || peer.heardProbes.add(number('id')).size < HEARD_NEED || peer.isDecided)
          return
        this.send({ state: 'near' }, sender)
        this.confirmBoth(sender, `tone: they heard ${peer.heardProbes.size} of my tones, ${number('p')}dB`)
        return
      case 'near':
        if (peer.hasHeardTheirTone) this.confirmBoth(sender, 'tone: I heard their tones')
        return
      case 'report':
        this.report(sender)
        return
      case 'muted':
        // The other device has gone silent, which settles the pair for this one too.
        peer.isDecided = true
        // Both went silent at once: one is enough.
        if (room.nearbyMuted?.peer === sender && room.client.identity < sender) room.nearbyMute(false, sender)
        return
      default:
        // This is the case for "hear". A new message state needs its own case above, or it would
        // be taken as word that they hear me.
        peer.hearsMe = true
        this.decide(sender, `loudness: their score ${number('score')}, lag ${number('lag')}ms`)
    }
  }

  /**
   * A tone confirmed between the two devices stands for both directions, so both conditions of
   * `decide` are met at once. An earlier `heardSince` is kept.
   */
  private confirmBoth(identity: string, reason: string): void {
    const peer = this.peer(identity)
    peer.heardSince ??= this.clock.now()
    peer.hearsMe = true
    this.decide(identity, reason)
  }

  /** Both devices come to the same end without a word: the identity that sorts later as a text goes silent. */
  private decide(identity: string, reason: string): void {
    const peer = this.peer(identity)
    // Called whenever either half of the evidence arrives; it acts once, when both are there.
    if (peer.heardSince === undefined || !peer.hearsMe || peer.isDecided) return
    peer.isDecided = true
    // With the identities "a1" and "b2", a1 only writes to the log and b2 goes silent.
    if (this.room.client.identity < identity) log(`nearby: ${identity} is next to me and goes silent; ${reason}`)
    else this.goSilent(identity, '', reason)
  }

  private goSilent(identity: string, how: string, reason: string): void {
    // Marked as decided first, so no later message or check mutes for the same participant again.
    this.forget(identity)
    slot('bugReport')?.(
      `nearby check: sound muted here${how}, next to ${this.nameOf(identity)} (${identity}), ${reason}`,
    )
    this.send({ state: 'muted' }, identity)
    this.room.nearbyMute(true, identity)
  }

  private onParticipantLeft(identity: string): void {
    // Sound comes back only if it was muted because of the one who left. Someone who returns gets
    // a fresh record and is examined anew.
    if (this.room.nearbyMuted?.peer === identity) this.room.nearbyMute(false, identity)
    this.peers.delete(identity)
    this.tones.forget(identity)
  }

  private report(asker: string): void {
    const now = this.clock.now()
    if (!isTestHost() || now - this.reportedAt < REPORT_MIN_MS) {
      log(`nearby: report for ${asker} ignored`)
      return
    }
    this.reportedAt = now
    slot('bugReport')?.(`livekit peer report: asked by ${this.nameOf(asker)} (${asker})`)
  }

  private logStats(now: number): void {
    // Every 5 seconds during the first two minutes, every 30 seconds after that.
    if (now - this.statsAt < (now - this.startedAt < STAT_EARLY_PHASE_MS ? STAT_EARLY_MS : STAT_LATE_MS)) return
    this.statsAt = now
    const who = (holds: (peer: Peer) => unknown) => [...this.peers].filter(([, peer]) => holds(peer)).map(([id]) => id)
    const facts = [
      `audio ${this.sound.state}${globalThis.document?.hidden ? ', hidden' : ''}`,
      this.sources.report(),
      this.tones.report(),
      `I hear [${who(peer => peer.heardSince)}], hear me [${who(peer => peer.hearsMe)}], decided [${who(peer => peer.isDecided)}]`,
      `silenced for ${this.room.nearbyMuted?.peer ?? 'nobody'}`,
    ]
    log(`nearby: ${facts.join('; ')}`)
  }

  private nameOf(identity: string): string {
    return this.room.client.nameOf(identity) || identity.slice(0, 8) || '?'
  }
}
