/*
 * Turns spoken Russian calls into bids while the user's bidding box is open. One panel per game
 * follows the box through the `bidbox` event: an open box starts a recognizer, a closed one stops
 * it. A final transcript goes through `parsePhrase` to `dispatchAction`, which refuses it, only
 * shows it in test mode, or passes it to the box's `bid`. The `recognition` field is the shared
 * state: callbacks of a recognizer that no longer stands there have no effect on the panel.
 */
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { asWritten, markup } from '../../base/markup'
import { bridge } from '../../base/phone-app'
import type { End } from '../../base/scope'
import { stored } from '../../base/storage'
import { isTestHost } from '../../base/test-audience'
import type Bidbox from '../../cards/bidding/bidbox'
import { setContent } from '../../lang/phrases'
import { construct, html } from '../../runtime/kit/elements'
import { toast } from '../../runtime/kit/windows'
import { playSound } from '../../runtime/sounds'
import { cssInject } from '../../runtime/styles'
import { puff } from '../../table/effects/motion'
import type { Game } from '../../table/game'
import { parsePhrase } from './spoken-calls'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "1" while spoken bids are only shown. */
    voice_testmode: string
  }
}
declare module '../../base/phone-app' {
  interface PhoneBridge {
    /** The phone's own signal that something has gone well. */
    notifySuccess?(): void
  }
}

interface Heard {
  readonly resultIndex: number
  readonly results: ArrayLike<{ readonly isFinal: boolean; readonly 0: { readonly transcript: string } }>
}

/** The platform's speech recognition, as far as it is used. */
interface Recognizer {
  lang: string
  continuous: boolean
  interimResults: boolean
  onresult?: (event: Heard) => void
  onerror?: (event: { error: string }) => void
  onend?: () => void
  start(): void
  stop(): void
}

/**
 * Keyed by game, so that installing again reuses the panel instead of adding a second one with its
 * own listener. The weak keys let a finished game be collected.
 */
const panels = new WeakMap<Game, VoiceLittle>()

function recognizerClass(): (new () => Recognizer) | undefined {
  // Some browsers have the class under the webkit prefix only. It is looked up at each call, so
  // the answer follows what the platform has at that moment.
  const platform = globalThis as Partial<Record<'SpeechRecognition' | 'webkitSpeechRecognition', new () => Recognizer>>
  return platform.SpeechRecognition ?? platform.webkitSpeechRecognition
}

/**
 * The assertion holds only after `available` or `supported` has said yes; without the class this
 * throws.
 */
const makeRecognizer = (): Recognizer => Object.assign(new (recognizerClass()!)(), { lang: 'ru-RU' })
const isEnabled = () => stored.get('voice_enabled') === '1'

export const supported = (): boolean => recognizerClass() !== undefined
export const localeAllowed = (): boolean => navigator.language.toLowerCase().startsWith('ru')
export const available = (game: Game): boolean => supported() && localeAllowed() && isTestHost() && game.info.isbridge

function install(game: Game): void {
  if (!available(game)) return
  const panel = panels.get(game) ?? new VoiceLittle(game)
  panels.set(game, panel)
  // The box may have been open before the panel was made, and the watcher reports later changes
  // only.
  panel.checkTurn()
}

export function autoInstallIfEnabled(game: Game): void {
  if (isEnabled()) install(game)
}

/** Switches voice bidding on, and lets the platform ask for the microphone now instead of at the user's turn. */
export function offerActivation(game: Game): void {
  if (!available(game)) return
  stored.set('voice_enabled', '1')
  // Priming may fail without harm to the rest: voice bidding is already stored as enabled, and the
  // panel is installed in either case.
  try {
    const priming = makeRecognizer()
    priming.start()
    // The recognizer has no handlers, so whatever it hears in these 300 ms is dropped.
    game.clock.after(300, () => priming.stop())
  } catch (failure) {
    log(`voice: permission priming failed ${messageOf(failure)}`)
  }
  install(game)
}

export const stopListening = (game: Game): void => panels.get(game)?.stopListening()

/** The little panel that listens while the user's bidding box is open. */
class VoiceLittle {
  readonly icon = construct('button.voice_icon[type=button][title={Voicebidding}] 🦻')
  readonly holder =
    html(markup`<div class="voice_panel"><b>{Voicebidding}</b><p role="status"></p><p class="soft hideempty"></p>
    <label><input type="checkbox">{Testmode}</label></div>`)!
  private readonly elStatus = this.holder.querySelector<HTMLElement>('[role=status]')!
  private readonly elTranscript = this.holder.querySelector('.soft')!
  private readonly chkTest = this.holder.querySelector('input')!
  /** There is one exactly while the panel listens. */
  private recognition: Recognizer | undefined
  /**
   * Ends the timer that would replace the present status text; calling it after the timer has run
   * is part of the normal course.
   */
  private cancelStatus: End | undefined

  constructor(private readonly game: Game) {
    void cssInject('teaching')
    this.chkTest.checked = stored.get('voice_testmode') === '1'
    this.chkTest.onchange = () => stored.set('voice_testmode', this.chkTest.checked ? '1' : '0')
    game.panels.installLittle('voice', this, true)
    game.scope.add(game.watcher.watch('bidbox', () => this.checkTurn()))
    // Leaving the game must release the microphone, even if the box is still open.
    game.scope.add(() => this.stopListening())
    this.setStatus()
  }

  checkTurn(): void {
    if (this.game.extensions.isBidboxVisible) this.startListening()
    else this.stopListening()
  }

  stopListening(): void {
    const { recognition } = this
    if (!recognition) return
    // The field is emptied before `stop`, since the `onend` that follows would otherwise count as
    // current and start the recognizer again.
    this.use(undefined)
    recognition.stop()
  }

  private startListening(): void {
    // Repeated `showing` events must not start a second recognizer. The setting is read again
    // here, so switching voice off counts from the next opening.
    if (this.recognition || !isEnabled()) return
    const recognition = Object.assign(makeRecognizer(), { continuous: true, interimResults: true })
    // A recognizer that was stopped still delivers its last words, and they are no bid any more.
    const isCurrent = () => this.recognition === recognition
    recognition.onresult = event => isCurrent() && this.onResult(event)
    // Platforms end a session by themselves, for instance after silence, even with `continuous`
    // set. While the box is open the same recognizer is started again.
    recognition.onend = () => isCurrent() && this.start(recognition)
    recognition.onerror = ({ error }) => {
      log(`voice: recognition error ${error}`)
      // Only a refused permission ends the listening. Other errors, such as `no-speech`, are
      // logged, and the restart in `onend` carries on.
      if (!isCurrent() || !/^(service-)?not-allowed$/.test(error)) return
      toast('{Microphonedenied}')
      // Without this the `onend` after the refusal would start again and be refused again, in a
      // loop.
      this.use(undefined)
    }
    // The recognizer becomes current before it starts, so that its callbacks count from the
    // beginning and a failing start can clear it.
    this.use(recognition)
    this.start(recognition)
  }

  private start(recognition: Recognizer): void {
    try {
      recognition.start()
    } catch (failure) {
      log(`voice: start() failed ${messageOf(failure)}`)
      // With the field empty, the next `checkTurn` tries again with a new recognizer.
      this.use(undefined)
    }
  }

  private use(recognition: Recognizer | undefined): void {
    this.recognition = recognition
    this.icon.classList.toggle('listening', recognition !== undefined)
    this.elTranscript.textContent = ''
    this.setStatus()
  }

  private onResult({ results, resultIndex }: Heard): void {
    // Results before `resultIndex` were handled by earlier events. With three results and index 1,
    // the last two are looked at: the latest final one among them is taken as the call, and if
    // none is final their texts are joined as a preview.
    const fresh = Array.from(results).slice(resultIndex)
    const heard = fresh.findLast(({ isFinal }) => isFinal)?.[0].transcript
    this.elTranscript.textContent = heard ? '' : fresh.map(result => result[0].transcript).join('')
    if (!heard) return
    log(`voice: heard "${heard}"`)
    const code = parsePhrase(heard)
    if (code) this.dispatchAction(code)
    else this.refuse(heard, '{Notunderstood}', 'beep', 'light')
  }

  private dispatchAction(code: string): void {
    const { extensions, scope, clock } = this.game
    const box = extensions.bidbox as Bidbox | undefined
    if (!box) return
    // Codes have the strain first, people say the level first: "s2" is shown as "2s". "double"
    // does not match, leaves both parts undefined and is shown as it is.
    const [, strain, level] = /^(.)(\d)$/.exec(code) ?? []
    const said = strain ? level + strain : code
    // Legality is checked before test mode, so a test also shows which calls would be refused.
    if (!box.offers(code)) {
      this.refuse(said, '{Illegalbid}', 'lowtime', 'medium')
      puff(this.icon, { scale: 1.15 })
      scope.after(clock, 120, () => bridge()?.impact?.('medium'))
    } else if (this.chkTest.checked) {
      toast(`🦻 test: ${said}`)
      puff(this.icon, { scale: 1.3 })
    } else {
      void box.bid(code, 'voice')
      puff(this.icon, { scale: 1.6 })
      void playSound('notify1')
      bridge()?.notifySuccess?.()
      // This must follow `bid`, which closes the box: that can stop the listening and reset the
      // status line.
      this.setStatus('{Bidsent}')
    }
  }

  private refuse(said: string, why: string, sound: string, knock: 'light' | 'medium'): void {
    toast(markup`🦻 "${asWritten(said)}" — ${why}`)
    void playSound(sound)
    bridge()?.impact?.(knock)
    this.setStatus(why)
  }

  /** A text stands for two seconds; then the line says again whether the panel listens. */
  private setStatus(text?: string): void {
    const { scope, clock } = this.game
    // An older timer would otherwise cut the new text short.
    this.cancelStatus?.()
    setContent(this.elStatus, text ?? (this.recognition ? '{Listening}…' : '{Waitingforturn}'))
    // The plain status sets no timer, so the call from the timer ends the chain.
    if (text) this.cancelStatus = scope.after(clock, 2000, () => this.setStatus())
  }
}
