import type { Area, Calls } from '../area'
import type { Service } from '../service'

export const ASSISTANT = { id: '900', showname: 'Assistant' }
const NAMES: Record<string, string> = { ru: 'Помощник', uk: 'Помічник' }

/** A person's name is no phrase, so the service says this one in the language of whoever asks. */
export const assistantFor = (language: unknown) => ({
  ...ASSISTANT,
  showname: NAMES[String(language).slice(0, 2)] ?? ASSISTANT.showname,
})

type Texts = { en: string; ru: string }

/** A question that has these words gets this answer. */
const ANSWERS: readonly [RegExp, Texts][] = [
  [
    /table|sit|стол|сесть|стіл/i,
    {
      en: 'Open a hall and press a free seat at any table. Your own picture is [[here|header.avatar]].',
      ru: 'Откройте зал и нажмите на свободное место за любым столом. Ваш портрет — [[здесь|header.avatar]].',
    },
  ],
  [
    /partner|friend|партн|друз/i,
    {
      en: 'Ask in the room’s chat, or write to one of [[your friends|friends.list]]: choose [[whom to write to|chat.recipient]].',
      ru: 'Спросите в чате зала или напишите [[друзьям|friends.list]]: выберите, [[кому писать|chat.recipient]].',
    },
  ],
  [
    /new|start|нович|новач|нача/i,
    {
      en: 'Watch a table for a while, then sit down with robots: they are never in a hurry. Ask me more [[here|chat.input]].',
      ru: 'Посмотрите чужую игру, а потом садитесь с роботами: они никуда не спешат. Спрашивайте ещё [[здесь|chat.input]].',
    },
  ],
]

/** The help assistant, with a few fixed answers. For all else the client has words of its own. */
export class Assistant implements Area {
  constructor(private readonly service: Service) {}

  readonly calls: Calls = {
    'assist.ask': argument => {
      const { text, lang } = JSON.parse(argument)
      const texts = ANSWERS.find(([words]) => words.test(text))?.[1]
      if (!texts) return { text: 'unknown', verdict: 'unknown' }
      return { text: lang === 'ru' || lang === 'uk' ? texts.ru : texts.en, verdict: 'answer', suggestions: [] }
    },
    'assist.hint': () => ({ text: 'hello', verdict: 'greeting' }),
  }

  start(): void {
    const { topics } = this.service
    topics.set('gate', 'services', ['assist'])
    topics.set('assist', 'uid', ASSISTANT.id)
    topics.set('assist', 'state', 'on')
  }
}
