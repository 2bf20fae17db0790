/*
 * Drives the conditions window in a live page: opens it with stored conditions, writes into its
 * boxes, then confirms or closes it and checks what the promise gives.
 */
import { expect, test } from 'vitest'
import { closeBigWindows } from '../../runtime/kit/windows'
import { setupDistribution } from './simulations'

/**
 * Finds nothing unless the dialog is open, which is why the tests poll for the first box.
 */
const part = <E extends HTMLElement = HTMLInputElement>(selector: string) =>
  document.querySelector<E>(`#distribution[open] ${selector}`)

test("a form's stored conditions show again and come back changed, in the strict form; closing gives nothing", async () => {
  const unknown = { 's.distribution': 'freak', 's.losers': '7-8' }
  const changed = setupDistribution(
    { 'n.hcp': '12+', 'n.s': '=5', vul: 'ew', ...unknown },
    { changeonly: true, button: '{Change}' },
  )
  await expect.poll(() => part('[name="n.hcp.min"]')?.value).toBe('12')
  // A value set by script fires no input event; it still counts, because confirming collects the
  // fields anew. The empty lower box makes it "0-2".
  part('[name="e.h.max"]')!.value = '2'
  part('[data-do=main]')!.click()
  expect(await changed).toEqual({ 'n.hcp': '12+', 'n.s': '=5', 'e.h': '0-2', vul: 'ew', ...unknown })
  const dropped = setupDistribution({}, { deal: true })
  await expect.poll(() => part('[name="n.hcp.min"]')?.value).toBe('')
  closeBigWindows()
  expect(await dropped).toBeNull()
})

test('conditions that were entered go only with a press that means it', async () => {
  const dropped = setupDistribution({ 'n.hcp': '12+' }, { simulation: true })
  await expect.poll(() => part('[name="n.hcp.min"]')?.value).toBe('12')
  part('[name="e.hcp.min"]')!.value = '15'
  // This close is refused because a box was changed; closing the dialog element itself then gets
  // through.
  closeBigWindows()
  expect(part('.sim')).not.toBeNull()
  part('.sim')!.closest('dialog')!.close()
  expect(await dropped).toBeNull()
})
