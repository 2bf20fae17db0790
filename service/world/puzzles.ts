/**
 * Holds the sample bridge puzzles as plain data: records with a board string and texts in three
 * languages, and series that group them by id. Boards come in two kinds. Card puzzles give all
 * four hands, either as an ending of three or four cards each or as a full deal with its auction,
 * and are to be played out. Bidding puzzles give only South's hand and a `marks=` field, by which
 * the puzzle test tells them apart and skips them; their texts have a description but no hint or
 * solution.
 */
export interface SamplePuzzle {
  /**
   * Series refer to a puzzle by this number, so it must be unique here and change together with
   * the `list` that names it.
   */
  id: number
  /** The parameters of a link, parted by blanks. */
  board: string
  /** Description, hint and solution. */
  texts: Record<'en' | 'ru' | 'uk', readonly string[]>
}

/**
 * Each `list` is one string of puzzle ids joined by commas, and no type ties it to PUZZLES: a
 * mistyped id still compiles. Together the lists name every puzzle once, in the order of the
 * records below.
 */
export const SERIES = [
  { id: 1, game: 'bridge', title: '{Seria_endings}', list: '50001,50002,50003' },
  { id: 2, game: 'bridge', title: '{Seria_deals}', list: '50011,50012' },
  { id: 3, game: 'bridge', title: '{Seria_calls}', list: '50021,50022' },
]

/**
 * A hand gives its ranks by suit, in the order spades, hearts, diamonds, clubs, parted by dots,
 * with t for ten; a void leaves its place empty. So `s=2.2..a` is the spade two, the heart two, no
 * diamond and the club ace. The hands of one board must share no card. Calls in `a=` run together,
 * starting with the dealer from `d=`: with `d=s`, `1np3nppp` is 1NT by South, a pass, 3NT by North
 * and three passes.
 */
export const PUZZLES: readonly SamplePuzzle[] = [
  {
    id: 50001,
    board: 'n=aq.2.. e=54.3.. s=32.a.. w=kj.4.. contract=n declarer=s leader=s me=s',
    texts: {
      en: [
        'No trumps, South leads. Take all three tricks.',
        'West plays before North.',
        'Lead a spade and cover West’s card as cheaply as you can.',
      ],
      ru: [
        'Без козыря, ход Юга. Возьмите все три взятки.',
        'Запад кладёт карту раньше Севера.',
        'Сыграйте в пику и перебейте карту Запада как можно дешевле.',
      ],
      uk: [
        'Без козиря, хід Півдня. Візьміть усі три взятки.',
        'Захід кладе карту раніше за Північ.',
        'Зіграйте в піку й перебийте карту Заходу якнайдешевше.',
      ],
    },
  },
  {
    id: 50002,
    board: 'n=ak..32. e=..ak.ak s=qj.32.. w=32.ak.. contract=s declarer=s leader=s me=s',
    texts: {
      en: [
        'Spades are trumps, South leads.',
        'Trumps need not always be drawn.',
        'Ruff hearts in North and diamonds in South, by turns.',
      ],
      ru: [
        'Козырь — пики, ход Юга.',
        'Козырей не всегда нужно отбирать.',
        'По очереди бейте червы на Севере и бубны на Юге.',
      ],
      uk: [
        'Козир — піки, хід Півдня.',
        'Козирі не завжди треба відбирати.',
        'По черзі бийте чирви на Півночі й бубни на Півдні.',
      ],
    },
  },
  {
    id: 50003,
    board: 'n=aj.k.. e=43.3.. s=2.2..a w=kq.a.. contract=n declarer=s leader=s me=s',
    texts: {
      en: [
        'No trumps, South leads. West guards two suits.',
        'Make West discard first.',
        'Cash the club ace, and keep in North the suit that West gives up.',
      ],
      ru: [
        'Без козыря, ход Юга. Запад держит две масти.',
        'Пусть Запад сносит первым.',
        'Отберите туза треф и оставьте на Севере ту масть, которую снёс Запад.',
      ],
      uk: [
        'Без козиря, хід Півдня. Захід тримає дві масті.',
        'Хай Захід зносить першим.',
        'Відберіть туза треф і залиште на Півночі ту масть, яку зніс Захід.',
      ],
    },
  },
  {
    id: 50011,
    board: 'n=65.a72.a8762.k63 e=982.t864.k5.qt74 s=a74.kq3.qjt9.a52 w=kqjt3.j95.43.j98 d=s v=o a=1np3nppp p=sk me=s',
    texts: {
      en: [
        'West leads the spade king against 3NT.',
        'Who gets in if the diamond finesse fails?',
        'Take only the third spade. East then has none left when the diamond king wins.',
      ],
      ru: [
        'Против 3БК Запад атакует королём пик.',
        'Кто получит ход, если бубновый импас не пройдёт?',
        'Берите только третью пику: взяв на короля бубен, Восток уже не сможет сыграть в пику.',
      ],
      uk: [
        'Проти 3БК Захід атакує королем пік.',
        'Хто отримає хід, якщо бубновий імпас не пройде?',
        'Беріть лише третю піку: взявши на короля бубен, Схід уже не зможе зіграти в піку.',
      ],
    },
  },
  {
    id: 50012,
    board: 'n=t765.aj3.jt92.qj e=4.t42.a8765.a543 s=kqj98.kq5.kq4.k2 w=a32.9876.3.t9876 d=s v=n a=1sp3sp4sppp me=w',
    texts: {
      en: [
        'You are West and on lead against four spades.',
        'Your small trumps can take tricks too.',
        'Lead the singleton diamond: partner wins and gives you a ruff.',
      ],
      ru: [
        'Вы на Западе и атакуете против четырёх пик.',
        'Мелкие козыри тоже берут взятки.',
        'Атакуйте синглетной бубной: партнёр возьмёт и даст вам убитку.',
      ],
      uk: [
        'Ви на Заході й атакуєте проти чотирьох пік.',
        'Дрібні козирі теж беруть взятки.',
        'Атакуйте синглетною бубною: партнер візьме й дасть вам убитку.',
      ],
    },
  },
  {
    id: 50021,
    board: 's=aq5.kj4.kq72.j83 d=s v=o me=s marks=1n:10,1d:4,1c:1',
    texts: {
      en: ['You deal and hold sixteen points. What do you open?'],
      ru: ['Вы сдавали, у вас шестнадцать очков. Чем откроетесь?'],
      uk: ['Ви здавали, у вас шістнадцять очок. Чим відкриєтеся?'],
    },
  },
  {
    id: 50022,
    board: 's=kq8642.a5.j73.92 d=n v=b a=1np me=s marks=4s:10,2h:9,3n:3',
    texts: {
      en: ['Partner shows 15 to 17 points. What do you answer?'],
      ru: ['Партнёр показал 15–17 очков. Что ответите?'],
      uk: ['Партнер показав 15–17 очок. Що відповісте?'],
    },
  },
]
