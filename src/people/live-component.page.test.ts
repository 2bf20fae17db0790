/*
 * Checks in which order LiveComponent calls its hooks as elements enter, leave and go out of view.
 * `Probe` writes each hook into the shared `told`, which starts empty for every test, and
 * `Patient` adds a grace time before the release.
 */
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { sleep } from '../base/clock'
import { LiveComponent } from './live-component'

let told: string[]

class Probe extends LiveComponent {
  static override observeVisibility = true
  static override hiddenGraceMs = 60
  protected override build(): void {
    told.push('build')
  }
  protected override onLive(): void {
    told.push('live')
    this.sub('topic', () => ({ release: () => told.push('released') }))
  }
  protected override onDead(): void {
    told.push('dead')
  }
  protected override onVisible(): void {
    told.push('visible')
  }
  protected override onHidden(): void {
    told.push('hidden')
  }
}
class Patient extends Probe {
  static override observeVisibility = false
  static override deadGraceMs = 60
}

// A name can be defined only once in a page, so this must not run before each test.
beforeAll(() => {
  customElements.define('ozu-probe', Probe)
  customElements.define('ozu-patient', Patient)
})
beforeEach(() => {
  told = []
})
afterEach(() => document.body.replaceChildren())

test('is built once, and holds its things only while it stands in the page', () => {
  const element = document.createElement('ozu-probe')
  document.body.append(element)
  element.remove()
  expect(told).toEqual(['build', 'live', 'released', 'dead'])
  document.body.append(element)
  element.remove()
  expect(told.slice(4)).toEqual(['live', 'released', 'dead'])
})

test('one that may come back keeps its things for a while', async () => {
  const element = document.createElement('ozu-patient')
  document.body.append(element)
  element.remove()
  document.body.append(element)
  await sleep(100)
  // `onLive` runs at both entries, but the second finds 'topic' still held, so there is only one
  // release later.
  expect(told).toEqual(['build', 'live', 'live'])
  element.remove()
  await sleep(100)
  expect(told.slice(3)).toEqual(['released', 'dead'])
})

test('is hidden only after a while out of view', async () => {
  const element = document.createElement('ozu-probe') as Probe
  // An empty inline element has no area to be seen.
  element.style.cssText = 'display: block; height: 10px'
  document.body.append(element)
  await expect.poll(() => told).toContain('visible')
  told = []
  // This starts the wait of 60 ms, and the next line cancels it, so 'hidden' is missing after 100
  // ms.
  element.toggleVisibility(false)
  element.toggleVisibility(true)
  await sleep(100)
  expect(told).toEqual(['visible'])
  element.style.display = 'none'
  await expect.poll(() => told).toEqual(['visible', 'hidden'])
})
