/*
 * Fills the people list of the invitation window with made-up names, types into its filter letter
 * by letter and reports the slowest letter. The section opens the window in a visited page, then
 * runs typeIntoList there twice, first without and then with a search text for each person. Each
 * run empties the list holder and builds its own view, so the two share no state.
 */
import { atMost, type Section } from './figure'

const PEOPLE = 5000

/** How long a typed letter takes to filter a long list of people. */
export const people: Section = async function* (open) {
  const house = await open()
  const page = await house.visit()
  await page.locator('ozu-tableitem').first().waitFor()
  await page.evaluate(`document.body.appendChild(Object.assign(document.createElement('i'), { id: 'open' })).dataset.execute = 'inv.invite'
      document.getElementById('open').click()`)
  await page.locator('.selectwindow .viewelement').first().waitFor()
  for (const indexed of [false, true]) {
    const slowest = await page.evaluate(typeIntoList, { count: PEOPLE, indexed })
    yield atMost(50, `The slowest letter filters ${PEOPLE} people${indexed ? ' by the text index' : ''}`, slowest, 'ms')
  }
}

/** From the input event until the list is laid out. */
async function typeIntoList({ count, indexed }: { count: number; indexed: boolean }): Promise<number> {
  // This function runs inside the page, where imports of this module do not exist, so the class
  // comes from a global of the page.
  const { usersview: View } = (
    window as unknown as { modules: { usersview: typeof import('../src/people/users-view').Usersview } }
  ).modules
  const parent = document.querySelector('.selectwindow .listholder')!
  const filterInput = document.createElement('input')
  parent.replaceChildren()
  const view = new View({ parent, filterInput, independent: true })
  const syllables = 'ан бор вер гал дим ев жан зо ир кир лен мар ник ол пав ром'.split(' ')
  // Number 17 becomes "борбор анзоова". Names repeat after 4096 people, while ids stay distinct.
  const nameOf = (n: number) =>
    `${syllables[n % 16]}${syllables[(n >> 4) % 16]} ${syllables[(n >> 8) % 16]}${syllables[(n * 7) % 16]}ова`
  view.setUsers(
    Array.from({ length: count }, (_, n) => ({
      id: `p${n}`,
      name: nameOf(n),
      search: indexed ? nameOf(n) : undefined,
    })),
  )
  await new Promise(resolve => setTimeout(resolve, 2000))
  let slowest = 0
  // An empty text brings everyone back and is timed like a letter.
  for (const text of ['о', 'ов', 'ова', '', 'м', 'ма', 'мар', 'марк', 'марки', '']) {
    const start = performance.now()
    filterInput.value = text
    filterInput.dispatchEvent(new Event('input'))
    // Reading the box forces the layout at once, so its cost falls within the measured time.
    view.holder.getBoundingClientRect()
    slowest = Math.max(slowest, performance.now() - start)
    await new Promise(requestAnimationFrame)
  }
  return slowest
}
