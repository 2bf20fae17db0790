import type { Clock } from '../../base/clock'
import type { End } from '../../base/scope'

const SAMPLE_MS = 200
const SPEECH_VOLUME = 0.12

/** Tells again and again while somebody speaks into the microphone, even a muted one. */
export function watchSpeech(microphone: MediaStreamTrack, clock: Clock, onSpeech: () => void): End {
  // A muted track is silent; its copy never leaves the page.
  const copy = Object.assign(microphone.clone(), { enabled: true })
  const context = new AudioContext()
  const analyser = new AnalyserNode(context, { minDecibels: -100, maxDecibels: -30 })
  context.createMediaStreamSource(new MediaStream([copy])).connect(analyser)
  const bins = new Uint8Array(analyser.frequencyBinCount)
  const stop = clock.every(SAMPLE_MS, () => {
    analyser.getByteFrequencyData(bins)
    const power = bins.reduce((sum, bin) => sum + (bin / 255) ** 2, 0) / bins.length
    if (Math.sqrt(power) > SPEECH_VOLUME) onSpeech()
  })
  return () => {
    stop()
    copy.stop()
    void context.close()
  }
}
