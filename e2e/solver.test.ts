import { expect, test } from 'vitest'
import { houseOfTests } from './house'

const house = houseOfTests()

test('the solver’s worker lies beside the entry module and answers by itself', async () => {
  const page = await house.visit()
  const answer = await page.evaluate(() => {
    const entry = document.querySelector<HTMLScriptElement>('script[src$="/js/main.js"]')!.src
    const worker = new Worker(new URL('dds_worker.js', entry), { type: 'module' })
    worker.postMessage({ action: 'engine', engine: 'solver' })
    worker.postMessage({ uniq: 'request_1', board: 'N:AK.AK.. QJ.QJ.. 32.32.. 54.54..' })
    return new Promise(resolve => {
      worker.onmessage = ({ data }) => resolve(data)
      worker.onerror = event => resolve(event.message)
    })
  })
  expect(answer).toMatchObject({ uniq: 'request_1', N: { N: 4, E: 0, S: 4, W: 0 } })
})
