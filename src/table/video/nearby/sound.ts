/*
 * Wraps the Web Audio API for the detector: it measures loudness and spectrum of a track, opens a
 * second, unprocessed microphone capture and plays short tones. All of it runs through one
 * AudioContext, which browsers may keep suspended until the user acts, so the first gestures try
 * to resume it. An ear must be closed by whoever asked for it, and closing the whole sound ends
 * the context for good.
 */
import { messageOf } from '../../../base/failure'
import { log } from '../../../base/log'
import { Scope } from '../../../base/scope'
import { FFT_SIZE, levelOf } from './signal'

export const TONE_MS = 300
const TONE_GAIN = 0.2
/**
 * Seconds of fading in and out; a tone that starts or stops abruptly makes an audible click.
 */
const RAMP = 0.02

/** Listens to one track. */
export interface Ear {
  level(): number
  spectrum(): Float32Array
  close(): void
}

/** The device's sound, as far as the detector needs it. */
export interface Sound {
  readonly sampleRate: number
  readonly state: string
  listen(track: MediaStreamTrack): Ear
  /** The microphone without the processing that would take a tone out; rejects where that cannot be had. */
  listenRaw(device: string | undefined): Promise<Ear>
  playTone(frequency: number): void
  resume(): void
  close(): void
}

/** There a second capture would change or end the call's own. */
const lacksRawCapture = (agent: string): boolean =>
  /Firefox|iPhone|iPad|iPod/.test(agent) || (/WebKit/.test(agent) && !/Chrome|Chromium|Edg|OPR|CriOS/.test(agent))

export class WebSound implements Sound {
  private readonly context = new AudioContext()
  private readonly untilRunning = new Scope()

  constructor() {
    const { context, untilRunning } = this
    if (context.state === 'running') return
    for (const type of ['pointerdown', 'touchstart', 'keydown']) {
      untilRunning.listen(window, type, () => this.resume(), { capture: true })
    }
    // Once the context runs, the gesture listeners are no longer needed and remove themselves.
    untilRunning.listen(context, 'statechange', () => context.state === 'running' && untilRunning.end())
  }

  get sampleRate(): number {
    return this.context.sampleRate
  }

  get state(): string {
    return this.context.state
  }

  listen(track: MediaStreamTrack): Ear {
    const source = this.context.createMediaStreamSource(new MediaStream([track]))
    // Without smoothing each spectrum stands for its own moment, so a tone that has ended does not
    // linger in later frames.
    const analyser = new AnalyserNode(this.context, { fftSize: FFT_SIZE, smoothingTimeConstant: 0 })
    // Shared by both methods and overwritten by each call: use a returned spectrum before asking
    // this ear again.
    const values = new Float32Array(FFT_SIZE / 2)
    source.connect(analyser)
    return {
      level() {
        analyser.getFloatTimeDomainData(values)
        return levelOf(values)
      },
      spectrum() {
        analyser.getFloatFrequencyData(values)
        return values
      },
      // The track is left running, because it belongs to the caller.
      close: () => source.disconnect(),
    }
  }

  async listenRaw(device: string | undefined): Promise<Ear> {
    if (lacksRawCapture(navigator.userAgent)) throw new Error('not on this platform')
    const plain = { echoCancellation: false, noiseSuppression: false, autoGainControl: false, voiceIsolation: false }
    const stream = await navigator.mediaDevices.getUserMedia({
      audio: { ...plain, ...(device && { deviceId: { ideal: device } }) },
    })
    const track = stream.getAudioTracks()[0]!
    // Opening the microphone can take a while. If the context was closed meanwhile, the new track
    // must be stopped here, or the capture would stay on.
    if (this.context.state === 'closed') {
      track.stop()
      throw new Error('stopped meanwhile')
    }
    const { echoCancellation, noiseSuppression, autoGainControl } = track.getSettings()
    log(`nearby: raw microphone ${JSON.stringify({ echoCancellation, noiseSuppression, autoGainControl })}`)
    const ear = this.listen(track)
    return {
      ...ear,
      // This capture was opened here, so closing the ear has to stop its track as well.
      close() {
        ear.close()
        track.stop()
      },
    }
  }

  playTone(frequency: number): void {
    const { context } = this
    try {
      const [start, end] = [context.currentTime, context.currentTime + TONE_MS / 1000]
      const oscillator = new OscillatorNode(context, { frequency })
      const volume = new GainNode(context, { gain: 0 })
      // The gain rises from 0 to 0.2 in 20 ms, holds until 280 ms and is back at 0 at 300 ms.
      volume.gain
        .setValueAtTime(0, start)
        .linearRampToValueAtTime(TONE_GAIN, start + RAMP)
        .setValueAtTime(TONE_GAIN, end - RAMP)
        .linearRampToValueAtTime(0, end)
      oscillator.connect(volume).connect(context.destination)
      oscillator.onended = () => {
        oscillator.disconnect()
        volume.disconnect()
      }
      oscillator.start(start)
      oscillator.stop(end + RAMP)
    } catch (failure) {
      log(`nearby: no tone: ${messageOf(failure)}`)
    }
  }

  resume(): void {
    // A refusal is ignored, since the detector asks again about every second.
    if (this.context.state === 'suspended') this.context.resume().catch(() => {})
  }

  close(): void {
    this.untilRunning.end()
    void this.context.close()
  }
}
