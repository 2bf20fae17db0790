/** What was said before the first visitor came: chat, writer, minutes ago, text. */
export const EARLIER: readonly [key: string, writer: string, minutes: number, text: string][] = [
  ['dm:5:17', '5', 1500, 'Thanks for the game yesterday!'],
  ['dm:5:17', '17', 1495, 'That slam was all yours 🙂'],
  ['dm:5:17', '5', 40, 'We need a fourth tonight. Will you come?'],
  ['team:12', '6', 14, 'Pairs start at eight'],
  ['room:9', '8', 9, 'Anyone for narde?'],
  ['room:9', '8', 8, 'I’ll keep a seat for you'],
  ['room:9', '21', 4, 'Всем добрый вечер!'],
]

/** What people say in a room now and then. */
export const REMARKS = [
  'Good evening, everybody',
  'One seat is free at our table',
  'Кто на короткую пулю?',
  'What a deal that was!',
  'Хто зіграє в шахи?',
  'Спасибо за игру',
  'Back in five minutes',
]

/** What they answer to a private line, in turn. */
export const ANSWERS = ['Hello! I’m in the middle of a game', 'Let’s play when it is over', '👍']
