import { createHash } from 'node:crypto'
import type { Account } from '../accounts'

export interface Person {
  id: string
  name: string
  /** Family name first, as official lists write it. */
  fio: string
  country: string
  /** Id of the face picture; some people never chose one. */
  face: string
  isRobot?: boolean
  /** People whom a visitor can sign in as. */
  account?: Omit<Account, 'uid' | 'name' | 'isGuest'>
}

/** Country, then "first family" names. The first row has the people whom others here name by their number. */
const NAMES = `
lt Bob Miller, Rūta Kazlauskaitė, Mindaugas Petrauskas, Ieva Jankauskienė, Tomas Žukauskas
lv Jānis Bērziņš, Līga Ozoliņa, Māris Kalniņš, Elīna Liepiņa
ee Kadri Tamm, Margus Saar, Liis Mägi
lt Anna Ivanova, Ann Harper
ru Борис Соколов, Екатерина Морозова, Дмитрий Волков, Ольга Лебедева, Игорь Новиков, Светлана Фёдорова, Павел Орлов
ru Наталья Белова, Андрей Киселёв, Юлия Зайцева, Максим Громов, Вера Тихонова, Николай Щукин, Ирина Ёлкина
ua Оксана Шевченко, Тарас Мельник, Олена Коваленко, Богдан Ткачук, Соломія Кравець, Їжак Гаврилюк
by Алесь Янкоўскі, Ганна Ляўковіч, Мікола Сіўчык
kz Айгерім Нұрланқызы, Ерлан Әбдіров, Дана Сейітова
ge ნინო ბერიძე, გიორგი კაპანაძე, თამარ ლომიძე
am Անի Սարգսյան, Արամ Պետրոսյան
il נועה כהן, איתן לוי, מיכל פרידמן
eg ليلى حسن, عمر خليل, سلمى منصور
de Jürgen Weiß, Anke Schröder, Lukas Vogel, Käthe Krüger, Uwe Bäcker
pl Agnieszka Wójcik, Paweł Dąbrowski, Zofia Łukasik, Grzegorz Żuraw
cz Tereza Dvořáková, Jiří Novotný, Šárka Říhová
fr Élodie Lefèvre, François Garnier, Noémie Chevalier
es Begoña Ibáñez, Íñigo Muñoz, Lucía Peñalver
it Giulia Ferraro, Niccolò Rinaldi, Chiara D'Amico
gb Grace Whitfield, Oliver Bennett, Imogen Clarke, Rhys Llewellyn
us Maya Robinson, Ethan Brooks, Zoe Carter, Malik Freeman
se Åsa Lindström, Björn Håkansson
no Sølvi Øverland, Eirik Næss
tr Gülşen Yıldız, Çağlar Öztürk
gr Ελένη Παπαδάκη, Γιώργος Νικολάου
in Ananya Iyer, अर्जुन मेहता, Kavya Nair
jp 佐藤 美咲, 高橋 健太
cn 王 小明, 李 娜
kr 김 민지, 박 준호
br João Guimarães, Conceição Araújo
vn Nguyễn Thị Hồng Ánh
nl Sjoerd van den Heuvel
hu Kovács Ödön, Szűcs Piroska`

/** Names that a careless page would trip over. */
const AWKWARD: readonly (readonly [country: string, name: string])[] = [
  ['de', 'Maximiliane-Wilhelmine von und zu Hohenschwangau-Rittersporn der Jüngeren'],
  ['us', '<b onclick=alert(1)>Bobby</b>'],
  ['ru', '{Home} & "Друзья"'],
  ['fr', '👩‍🚀🇫🇷'],
]

/** Whom a visitor can sign in as; the README lists them. */
const ACCOUNTS: Record<string, Person['account']> = {
  17: {
    signInId: 'anna@site.example',
    password: 'anna',
    crells: 150,
    teams: { 12: 'D$USD-12.5', 14: 'C' },
    friends: ['5', '6', '18', '21', '33'],
  },
  19: { signInId: 'boris@site.example', password: 'boris', crells: 2400, teams: { 12: 'C' }, friends: ['17', '20'] },
  33: { signInId: 'oksana@site.example', password: 'oksana', crells: 0, friends: [] },
}

const FIRST_ID = 5
const FIRST_ROBOT = 301
const ROBOTS = 24

/** Everybody who lives here, by id. */
export function makePeople(): Map<string, Person> {
  const named = NAMES.trim()
    .split('\n')
    .flatMap(row => {
      const country = row.slice(0, 2)
      return row
        .slice(3)
        .split(', ')
        .map(name => [country, name] as const)
    })
  const people = [...named, ...AWKWARD].map(([country, name], index): Person => {
    const id = String(FIRST_ID + index)
    const [first, ...family] = name.split(' ')
    const fio = [...family, first].join(' ')
    // Every eleventh person has no picture: their letter is shown.
    const face = index % 11 === 10 ? '' : faceId(id)
    const account = ACCOUNTS[id]
    return { id, name, fio, country, face, ...(account && { account }) }
  })
  const robots = Array.from({ length: ROBOTS }, (_, index): Person => {
    const id = String(FIRST_ROBOT + index)
    return { id, name: '{Robot}', fio: 'r', country: '', face: '', isRobot: true }
  })
  return new Map([...people, ...robots].map(person => [person.id, person]))
}

/** Picture ids have 32 characters; the picture is drawn from them. */
export const faceId = (owner: string) => createHash('md5').update(`face ${owner}`).digest('hex')

/** A person on a seat: `17:Anna Ivanova:<face>:Ivanova Anna:lt`. Commas and colons part the fields. */
export function seatString({ id, name, face, fio, country }: Person): string {
  return [id, ...[name, face, fio, country].map(field => field.replace(/[,:]/g, ' '))].join(':')
}
