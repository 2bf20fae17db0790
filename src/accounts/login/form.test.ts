import { expect, test } from 'vitest'
import { ManualClock } from '../../base/clock'
import { memoryStorage, type StoredKeys } from '../../base/storage'
import type { SignInReply } from '../../core/state'
import { LoginForm } from './form'
import { STEPS } from './steps'

function makeForm(stored = memoryStorage<StoredKeys>()) {
  const clock = new ManualClock()
  const asked: string[] = []
  const answers: SignInReply[] = []
  const told: string[] = []
  const drawnBusy: boolean[] = []
  const world = { isPlaying: false }
  const form: LoginForm = new LoginForm({
    clock,
    stored,
    async ask(request, action) {
      asked.push(`${action} ${Object.values(request).join(' ')}`)
      return answers.shift() ?? { ok: true }
    },
    changed: () => drawnBusy.push(form.isSending),
    done: () => told.push('done'),
    tell: text => told.push(text),
    isPlaying: () => world.isPlaying,
  })
  return { form, world, drawnBusy, stored, clock, answers, told, asked: () => asked.splice(0) }
}

test('what is missing or refused is said at its field, and the next letter takes it away', async () => {
  const { form, answers, asked, told } = makeForm()
  form.open()
  await form.submit({ userid: 'not an id', psw: '' })
  expect([form.faults, asked()]).toEqual([{ userid: '{Checkemail}', psw: '{Enterpassword}' }, []])
  const strange = ['neo+games@site.example', "o'neill@site.example"]
  expect(strange.map(id => STEPS.signin.fields[0]?.fault(id) ?? STEPS.selectid.fields[0]?.fault(id))).toEqual([
    undefined,
    undefined,
  ])
  form.edit('userid', 'anna')
  expect(form.faults).toEqual({})

  answers.push({ error: 'Wrong password' }, { error: 'Network error' }, { errors: { id: 'Nobody' } })
  answers.push({ errors: { password: 'Expired' } }, { ok: false })
  const [noAnswer, expired] = [{ psw: '{Noanswertryagain}' }, { psw: 'Expired' }]
  const refused = [{ psw: 'Wrong password' }, noAnswer, { userid: 'Nobody' }, expired, noAnswer]
  for (const faults of refused) {
    await form.submit({ userid: 'anna', psw: 'anna' })
    expect(form.faults).toEqual(faults)
  }
  await Promise.all([form.submit({ userid: 'anna', psw: 'anna' }), form.submit({ userid: 'anna', psw: 'anna' })])
  expect([asked(), told]).toEqual([Array(6).fill('signin anna anna'), ['done']])
})

test('an account of this device signs in by its number, and a refusal of that is told', async () => {
  const stored = memoryStorage<StoredKeys>()
  stored.setJson('allsigned', { 17: { subname: 'a...', lastlogin: 1 }, 19: { subname: 'b...', lastlogin: 2 } })
  const { form, answers, asked } = makeForm(stored)
  form.open()
  expect([form.step, form.accounts.map(({ uid }) => uid)]).toEqual(['choose', ['19', '17']])
  form.choose('17')
  answers.push({ errors: { id: 'This account is closed' } })
  await form.submit({ psw: 'anna' })
  expect([asked(), form.faults]).toEqual([['signin 17 anna'], { psw: 'This account is closed' }])
})

test('a sign-up goes on after a reload, sends a full code by itself, and watches for the link in the letter', async () => {
  const { form, world, stored, clock, answers, told, asked } = makeForm()
  form.open(true)
  await form.submit({ newemail: 'neo@site.example' })
  expect([form.step, asked()]).toEqual(['confirmcode', ['signup neo@site.example selectid']])

  const reloaded = makeForm(stored)
  reloaded.form.open()
  expect([reloaded.form.step, reloaded.form.email]).toEqual(['confirmcode', 'neo@site.example'])

  answers.push({ error: 'Wrong code' })
  form.edit('confirmcode', '123')
  form.edit('confirmcode', '1234')
  await clock.advance(0)
  form.edit('confirmcode', '1235')
  expect(asked()).toEqual(['signup neo@site.example confirmcode 1234'])

  form.closed()
  expect(stored.get('signingUP')).toBeUndefined()
  // A guest at a table keeps the seat until the game is over.
  world.isPlaying = true
  await clock.advance(60_000)
  expect(asked()).toEqual([])
  world.isPlaying = false
  answers.push({ ok: true }, { ok: true, long_token: 'l' })
  await clock.advance(60_000)
  expect(asked()).toEqual(Array(2).fill('signup neo@site.example confirmcode true'))
  expect([told, form.step]).toEqual([['done'], 'signin'])
})

test('a reminder leads back to signing in, and whoever signs in leaves no address behind', async () => {
  const { form, told } = makeForm()
  form.open()
  form.go('remind')
  await form.submit({ email: 'anna@site.example' })
  expect([form.step, form.email, told]).toEqual(['signin', 'anna@site.example', ['{Remindersentto} anna@site.example']])
  await form.submit({ userid: 'anna@site.example', psw: 'anna' })
  expect(form.email).toBe('')
})

test('the letter went to the address that was sent, not to what is typed until the answer', async () => {
  const { form } = makeForm()
  form.open(true)
  const sending = form.submit({ newemail: 'neo@site.exampl' })
  form.edit('newemail', 'neo@site.example')
  await sending
  expect([form.step, form.email]).toEqual(['confirmcode', 'neo@site.exampl'])
})

test('whoever goes to another step while a reply is under way can send that one', async () => {
  const { form, drawnBusy } = makeForm()
  form.open()
  const sending = form.submit({ userid: 'anna', psw: 'anna' })
  form.go('remind')
  await sending
  expect([form.step, drawnBusy.at(-1)]).toEqual(['remind', false])
})
