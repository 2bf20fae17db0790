/*
 * Checks how an account weighs what everybody is told of a hand against what one user is told, in
 * whatever order the two arrive. It also covers played cards and moves that were never answered.
 * The arrays list the strings to show after each telling, with undefined for a hand left as it is.
 */
import { expect, test, vi } from 'vitest'
import { handCodes } from '../deck/code'
import { Account } from './account'

function makeAccount() {
  const struckOut = vi.fn()
  const account = new Account(text => handCodes(text, 'card'), struckOut)
  // The user sits on seat 2 throughout, so a conditional hand for that seat alone is held back
  // even before a private one is known.
  const tell = (seat: number, value: string, view?: string, isOld = false) =>
    account.tellHand({ seat, value, view, isOld }, 2)
  return { account, tell, struckOut }
}

test('a conditional public hand gives way to the private one, an unconditional one does not', () => {
  const { account, tell } = makeAccount()
  // The last telling empties the private hand, so the public "?12" shows again, without its
  // question mark.
  expect([tell(2, '?13'), tell(2, 'sak', '2'), tell(2, '?12'), tell(2, '', '2')]).toEqual([
    undefined,
    'sak',
    undefined,
    '12',
  ])
  // View "s" counts as public. Its "hak" is unconditional and not empty, so the private "da" does
  // not replace it.
  expect([tell(0, 'hak', 's'), tell(0, 'da', 'kibi')]).toEqual(['hak', 'hak'])
  // After an outage the public record may come last, and stands for an empty hand until then.
  expect([tell(1, 'ca', 'kibi'), tell(1, ''), tell(1, '?1')]).toEqual(['ca', '', 'ca'])
  // A watcher who may no longer see the hand follows what everybody is told.
  expect([tell(1, '', 'kibi'), tell(1, '?2'), tell(1, 'ca', 'kibi')]).toEqual(['1', '2', 'ca'])
  account.newDeal()
  expect(tell(1, '?13')).toBe('13')
})

test('after an open end of the deal, the private hand of the next one may come before the public one', () => {
  const { account, tell } = makeAccount()
  // Unconditional, so if it outlived the deal it would hide the private "sak" told next.
  tell(2, 'h2')
  account.newDeal()
  expect([tell(2, 'sak', '2'), tell(2, '?2')]).toEqual(['sak', undefined])
})

test('cards that are drawn into an empty hand show, whoever is told first', () => {
  const { tell } = makeAccount()
  expect([tell(2, ''), tell(2, '', '2'), tell(2, 'sak', '2'), tell(2, '?2')]).toEqual(['', '', 'sak', 'sak'])
})

test('a played card stays out of its hand, whoever is told of it first and however often', () => {
  const { account, tell } = makeAccount()
  tell(0, 'sakh2')
  // Takes "sk" out of the stored "sakh2" and leaves "sah2". The old record is recognised by its
  // unchanged text and gets the reduced cards.
  account.tellPlayed(0, ['sk'], 'trick')
  expect([tell(0, 'sah2', 'kibi'), tell(0, 'sakh2', undefined, true), tell(0, 'sah2')]).toEqual([
    'sah2',
    'sah2',
    'sah2',
  ])
})

test('what is told of a battle says nothing of a trick', () => {
  const { account, struckOut } = makeAccount()
  // The move names no line, which marks it as part of a trick.
  account.put({ seat: 2, code: 'sk' })
  account.tellBattleLeft()
  expect(struckOut).not.toHaveBeenCalled()
})

test('a move that nobody has answered ends with its deal', () => {
  const { account, tell, struckOut } = makeAccount()
  const move = account.put({ seat: 2, code: 'sk' })
  // The end of the deal was told while there was no line.
  account.newDeal()
  // The ace and king both show: the forgotten move no longer holds "sk" back.
  expect(tell(2, 'sak', '2')).toBe('sak')
  expect([account.strikeOut(move), struckOut.mock.calls]).toEqual([false, []])
})
