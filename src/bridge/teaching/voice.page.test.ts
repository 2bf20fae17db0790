import { expect, onTestFinished, test, vi } from 'vitest'
import { env } from '../../base/env'
import { stored } from '../../base/storage'
import { offersCall, readOffer } from '../../cards/bidding/offer'
import { makeCards } from '../../cards/tricks/cards.fixture'
import { autoInstallIfEnabled } from './voice'

test('the panel listens while the box is open, also after a failed start, and bids what it hears', async () => {
  const made: Recognizer[] = []
  class Recognizer {
    isOn = false
    onresult?: (event: object) => void
    start() {
      // The first start fails as a busy microphone would, so `isOn` stays false for that instance.
      if (made.push(this) === 1) throw new Error('busy')
      this.isOn = true
    }
    stop() {
      this.isOn = false
    }
  }
  const say = (transcript: string) =>
    made.at(-1)?.onresult?.({ resultIndex: 0, results: [{ isFinal: true, 0: { transcript } }] })
  const t = await makeCards('bridge', 4, {})
  const { LOCALTEST } = env
  vi.stubGlobal('SpeechRecognition', Recognizer)
  const language = vi.spyOn(navigator, 'language', 'get').mockReturnValue('ru-RU')
  env.LOCALTEST = true
  stored.set('voice_enabled', '1')
  onTestFinished(() => {
    vi.unstubAllGlobals()
    language.mockRestore()
    env.LOCALTEST = LOCALTEST
    stored.remove('voice_enabled')
  })
  autoInstallIfEnabled(t.game)
  // The panel exists by now, but without an open box it must not create a recognizer.
  expect(made).toEqual([])
  const bid = vi.fn()
  const offer = readOffer({ type: 'bridge', first: 'd2', spec: 'pass,*', disable: 'h' })!
  const offers = (code: string) => offersCall(offer, code)
  const box = { container: document.createElement('div'), offers, bid, parse() {}, hide() {} }
  const open = (on: boolean) => {
    box.container.classList.toggle('visible', on)
    t.game.watcher.call('bidbox', 'showing')
  }
  t.game.extensions.bidbox = box
  open(true)
  open(true)
  // The second opening makes a fresh recognizer, because the failed one was dropped.
  expect(made.map(({ isOn }) => isOn)).toEqual([false, true])
  for (const phrase of ['что-то', 'две черви', 'две трефы', 'редубль', 'контра', 'две пики']) say(phrase)
  open(false)
  // Spoken after the box closed, so this pass must not appear among the bids.
  say('пас')
  expect([bid.mock.calls.map(String), made[1]?.isOn]).toEqual([['double,voice', 's2,voice'], false])
})
