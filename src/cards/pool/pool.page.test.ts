/*
 * Checks the score sheet as it is drawn on a real page: the arrows beside the whists, and the
 * marks left by the latest deal. Each test feeds a `pool` record to a three-player table and reads
 * the elements back.
 */
import { expect, test } from 'vitest'
import { makeCards } from '../tricks/cards.fixture'

/**
 * The trim removes the space left by an empty label and the one drawn after each entry.
 */
const recordsOf = (position: string) =>
  [...document.querySelectorAll<HTMLElement>(`.pool_plr[data-position="${position}"] .pool_record`)].map(
    ({ dataset, textContent }) => `${dataset.label} ${textContent}`.trim(),
  )
const marks = () =>
  [...document.querySelectorAll('.pool_record[marked]')].map(
    record => record.textContent + record.getAttribute('marked'),
  )

test('whists point at the player whom they are written against, from wherever the table is seen', async () => {
  // By seat: the result, the pool, the dump, the whists on the next player and on the one after.
  const pool = "pref3;0,0,0,1'1,2'1;0,0,0,3'1,4'1;0,0,0,5'1,6'1;0/20"
  const table = await makeCards('pref', 3, { records: { pool } })
  const whists = () => Object.fromEntries(['bottom', 'left', 'right'].map(side => [side, recordsOf(side).slice(3)]))
  // The user is on seat 1.
  await expect.poll(whists).toEqual({
    bottom: ['{Whists} ← 3', '{Whists} → 4'],
    left: ['{Whists} → 5', '{Whists} ↓ 6'],
    right: ['{Whists} ↓ 1', '{Whists} ← 2'],
  })
  // Only the point of view changes. Seat 2 now sits at the bottom, so its whists 5 and 6 appear
  // there with fresh arrows.
  table.game.view.setpov(2)
  await expect.poll(whists).toEqual({
    bottom: ['{Whists} ← 5', '{Whists} → 6'],
    left: ['{Whists} → 1', '{Whists} ↓ 2'],
    right: ['{Whists} ↓ 3', '{Whists} ← 4'],
  })
})

test('the sheet of a next game begins without the marks of the last deal', async () => {
  const table = await makeCards('pref', 3, { records: { pool: "pref3;0,4'7,0,0,0;0,0,2'7,0,0;0,0,0,0,0;4/20" } })
  // Both entries name deal 7: the 4 stands in the pool, where growth is good, the 2 in the dump,
  // where it is bad.
  await expect.poll(marks).toEqual(['4 good', '2 bad'])
  await table.feed({ pool: 'pref3;0,0,0,0,0;0,0,0,0,0;0,0,0,0,0;0/20' })
  expect(marks()).toEqual([])
})
