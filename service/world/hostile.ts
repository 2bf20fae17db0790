import type { Person } from './people'
import { ROOMS } from './rooms'
import { seated, Table } from './table'
import type { World } from './world'

/** Titles as their owners may write them: none of it is anything but text. */
const TITLES = [
  '<img src=x onerror=alert(1)>',
  'Стол для тех, кто никуда не торопится, любит долгие партии и длинные разговоры о них до самого утра',
  'שולחן ערב פתוח לכולם',
  '{clubnoplayersyet,%3Cimg%20src%3Dx%20onerror%3Dalert(1)%3E}',
  '"Quotes" & <b>bold</b> {brace',
  '}Cup{yes,',
]

const NAMES = [
  '<b onclick=alert(1)>Bobby</b>',
  'Maximiliane-Wilhelmine von und zu Hohenschwangau-Rittersporn der Jüngeren',
  '{Home} & "Друзья"',
  '👩‍🚀🇫🇷',
  '@//other.host/x.png',
  '[17] $0',
]
const FIRST_ID = 901

/** Opens tables in the home room whose titles and people try what a client makes of odd and hostile texts. */
export function admitHostile(world: World): void {
  if (world.people.has(String(FIRST_ID))) return
  const home = ROOMS.find(({ location }) => location === 'home')!
  TITLES.forEach((title, at) => {
    const name = NAMES[at]!
    const person: Person = { id: String(FIRST_ID + at), name, fio: name, country: 'us', face: '' }
    world.people.set(person.id, person)
    const table = world.open(id => new Table(id, home, 'RB', title, { color: 0, flags: 'k' }, true))
    table.next = Number.POSITIVE_INFINITY
    world.sit(table, 0, seated(person))
  })
  world.publishCounts()
}
