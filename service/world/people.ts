import { createHash } from 'node:crypto'
import { toLatin } from '../../src/lang/transliterate'
import type { Account } from '../accounts'

export interface Person {
  id: string
  name: string
  /** First and family name, which official lists shorten to "A. Ivanova". */
  fio: string
  country: string
  /** Id of the face picture; some people never chose one. */
  face: string
  isRobot?: boolean
  /** People whom a visitor can sign in as. */
  account?: Omit<Account, 'uid' | 'name' | 'isGuest'>
}

/** A row for each country: its women, then its men. */
const NAMES = `
gb | | Bob Miller
lt | Rūta Kazlauskaitė, Ieva Jankauskienė | Mindaugas Petrauskas, Tomas Žukauskas
lv | Līga Ozoliņa, Elīna Liepiņa | Jānis Bērziņš, Māris Kalniņš
ee | Kadri Tamm, Liis Mägi | Margus Saar
lt | Anna Ivanova, Ann Harper |
ru | | Борис Соколов, Дмитрий Волков, Игорь Новиков, Павел Орлов, Андрей Киселёв, Максим Громов, Николай Щукин
ru | Екатерина Морозова, Ольга Лебедева, Светлана Фёдорова, Наталья Белова, Юлия Зайцева, Ирина Ёлкина |
ua | Оксана Шевченко, Олена Коваленко, Соломія Кравець | Тарас Мельник, Богдан Ткачук, Їжак Гаврилюк
by | Ганна Ляўковіч | Алесь Янкоўскі, Мікола Сіўчык
kz | Айгерім Нұрланқызы, Дана Сейітова | Ерлан Әбдіров
ge | ნინო ბერიძე, თამარ ლომიძე | გიორგი კაპანაძე
am | Անի Սարգսյան | Արամ Պետրոսյան
il | נועה כהן, מיכל פרידמן | איתן לוי
eg | ليلى حسن, سلمى منصور | عمر خليل
de | Anke Schröder, Käthe Krüger | Jürgen Weiß, Lukas Vogel, Uwe Bäcker
pl | Agnieszka Wójcik, Zofia Łukasik | Paweł Dąbrowski, Grzegorz Żuraw
cz | Tereza Dvořáková, Šárka Říhová | Jiří Novotný
fr | Élodie Lefèvre, Noémie Chevalier | François Garnier
es | Begoña Ibáñez, Lucía Peñalver | Íñigo Muñoz
it | Giulia Ferraro, Chiara D'Amico | Niccolò Rinaldi
gb | Grace Whitfield, Imogen Clarke | Oliver Bennett, Rhys Llewellyn
us | Maya Robinson, Zoe Carter | Ethan Brooks, Malik Freeman
se | Åsa Lindström | Björn Håkansson
no | Sølvi Øverland | Eirik Næss
tr | Gülşen Yıldız | Çağlar Öztürk
gr | Ελένη Παπαδάκη | Γιώργος Νικολάου
in | Ananya Iyer, Kavya Nair | अर्जुन मेहता
jp | 佐藤 美咲 | 高橋 健太
cn | 李 娜 | 王 小明
kr | 김 민지 | 박 준호
br | Conceição Araújo | João Guimarães
vn | Nguyễn Thị Hồng Ánh |
nl | | Sjoerd van den Heuvel
hu | Szűcs Piroska | Kovács Ödön
at | Hanna Gruber |
ie | | Liam Byrne
bg | Мария Петрова |
fi | Aino Virtanen |`

/** Whom a visitor can sign in as; the README lists them. */
const ACCOUNTS: Record<string, Person['account']> = {
  'Anna Ivanova': {
    signInId: 'anna@site.example',
    password: 'anna',
    crells: 150,
    hasPremium: true,
    teams: { 12: 'cD$USD-12.5', 14: 'cC' },
    friends: ['5', '6', '18', '19', '33'],
  },
  'Борис Соколов': {
    signInId: 'boris@site.example',
    password: 'boris',
    crells: 2400,
    teams: { 12: 'cC' },
    friends: ['5', '17'],
  },
  'Оксана Шевченко': { signInId: 'oksana@site.example', password: 'oksana', crells: 0 },
}

const FIRST_ID = 5
const FIRST_ROBOT = 301
const ROBOTS = 24

/** Everybody who lives here, by id: people from 5 on, robots from 301. */
export function makePeople(): Map<string, Person> {
  const rows = NAMES.trim().split('\n').map(readRow)
  const people = [...rows.flat(), ...rows.flatMap(relatives)].map(makePerson)
  const robots = Array.from({ length: ROBOTS }, (_, index): Person => {
    const id = String(FIRST_ROBOT + index)
    return { id, name: '{Robot}', fio: 'r', country: '', face: '', isRobot: true }
  })
  return new Map([...people, ...robots].map(person => [person.id, person]))
}

interface Named {
  name: string
  country: string
  isMan: boolean
}

function readRow(row: string): Named[] {
  const [country = '', women = '', men = ''] = row.split('|').map(part => part.trim())
  const named = (names: string, isMan: boolean) =>
    names
      .split(', ')
      .filter(Boolean)
      .map(name => ({ name, country, isMan }))
  return [...named(women, false), ...named(men, true)]
}

/** More people of a country: each first name with the family names of the next two who share the grammar of theirs. */
function relatives(row: readonly Named[]): Named[] {
  return [true, false].flatMap(isMan => {
    const kin = row.filter(person => person.isMan === isMan)
    return kin.slice(1, 3).flatMap((_, shift) =>
      kin.map((person, at) => {
        const [, ...family] = kin[(at + shift + 1) % kin.length]!.name.split(' ')
        return { ...person, name: [person.name.split(' ')[0], ...family].join(' ') }
      }),
    )
  })
}

function makePerson({ name, country, isMan }: Named, index: number): Person {
  const id = String(FIRST_ID + index)
  const account = ACCOUNTS[name]
  // Every eleventh person has no picture: their letter is shown.
  const face = index % 11 === 10 ? '' : faceId(id, isMan)
  return { id, name, fio: name, country, face, ...(account && { account }) }
}

/** Picture ids have 32 characters; the portrait is drawn from them, a man's from an odd first digit. */
function faceId(owner: string, isMan: boolean): string {
  return (isMan ? 'd' : '6') + createHash('md5').update(`face ${owner}`).digest('hex').slice(1)
}

/** What a name is found by: who reads Latin letters sees it in theirs. */
export const spellings = (name: string): string => `${name} ${toLatin(name)}`.toLowerCase()

/** A person on a seat: `17:Anna Ivanova:<face>::lt`, a robot `301:{Robot}::r`. Commas and colons part the fields. */
export function seatString({ id, name, face, country, isRobot }: Person): string {
  return [id, name.replace(/[,:]/g, ' '), face, ...(isRobot ? ['r'] : ['', country])].join(':')
}
