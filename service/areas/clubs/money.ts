/*
 * Answers the requests that move club money: transfers between members and their cancelling,
 * deposits paid in crells, and the withdrawal of the club's rake. A question first goes through
 * forMembers, which hands the club, the fields and the caller's uid to a handler that checks
 * rights and amounts. Member balances change only in book, which also writes the history line and
 * tells the club area. Balances are held in whole cents, while requests and histories carry units.
 * Remembered answers and transfers live in this object's memory and are gone with it.
 */
import { type Answers, type Area, DENIED, NOT_FOUND } from '../../area'
import type { Service } from '../../service'
import type { Club } from '../../world/clubs'
import { Chats } from '../chats'
import { Tournaments } from '../tournaments/tournaments'
import { type Asked, Clubs, manages, mayLook, runs } from './clubs'

/**
 * Here `by` is the one who asked, which can be a manager moving another member's money, and only
 * that person can cancel. `time` is in milliseconds, unlike the seconds written to histories.
 */
interface Transfer {
  club: Club
  from: string
  to: string
  cents: number
  by: string
  time: number
}

/** Club money for one crell. */
const RATE = 20
const PAGE = 20
const CANCEL_MS = 15_000

/** The clubs' money: transfers, deposits, income. */
export class ClubMoney implements Area {
  /** The answers to requests with a key, which are given again instead of doing it again. */
  private readonly answered = new Map<string, object>()
  /**
   * By transaction id. A cancelled transfer is taken out, so a second cancel finds nothing and the
   * money can't go back twice.
   */
  private readonly transfers = new Map<string, Transfer>()
  private count = 0

  constructor(private readonly service: Service) {}

  private get clubs(): Clubs {
    return this.service.area(Clubs)
  }

  /**
   * The club area is looked up when a question comes, not while the table of answers is being
   * built, so building it needs no other area.
   */
  private forMembers(answer: Parameters<Clubs['forMembers']>[0], may?: typeof runs): Answers[string] {
    return question => this.clubs.forMembers(answer, may)(question)
  }

  readonly answers: Answers = {
    '/moneytransfer': this.forMembers((club, fields, uid) =>
      this.once(fields, uid, () => this.transfer(club, fields, uid)),
    ),
    '/moneytransfer_cancel': ({ fields, uid }) => {
      const id = String(fields.transaction_id)
      // An unknown id, another person's transfer and a late request all get the same NOT_FOUND. A
      // transfer made at 100 000 ms can be cancelled up to and including 115 000 ms.
      const done = this.transfers.get(id)
      if (done?.by !== uid || this.service.clock.now() - done.time > CANCEL_MS) return NOT_FOUND
      this.transfers.delete(id)
      // With the ends swapped, the return is booked like any transfer: both histories gain a
      // second line and the first ones stay.
      this.move({ ...done, from: done.to, to: done.from }, '↩')
      return { ok: true }
    },
    '/club_transferrequest': this.forMembers(
      (club, fields, uid) =>
        this.once(fields, uid, () => {
          // No money moves here: the sender gets a chat message whose data describes the wished
          // transfer.
          const { sender, receiver, amount, comment } = fields
          const data = { type: 'transferrequest', clubmoney: `team_${club.id}`, receiver, amount, comment }
          this.service.area(Chats).write(uid, String(sender), '', { data })
          return { ok: true }
        }),
      runs,
    ),
    '/team_gettransactions': this.forMembers((club, { user_id, fromid }, uid) => {
      // The account 'rake' is never equal to a uid, so it too needs the right that runs checks.
      if (String(user_id) !== uid && !runs(club, uid)) return DENIED
      const account = user_id === 'rake' ? this.clubs.booksOf(club) : this.clubs.memberOf(club, String(user_id))
      const rows = account?.history ?? []
      // `fromid` is an offset into a newest-first history. With 45 rows the pages start at 0, 20
      // and 40, and the last one answers an empty `__nextid`.
      const end = Number(fromid ?? 0) + PAGE
      return {
        result: {
          __type: 'datalist',
          __data: rows.slice(end - PAGE, end),
          __nextid: end < rows.length ? `${end}` : '',
        },
      }
    }),
    '/team_getchargeoptions': this.forMembers(club => ({
      allowed: true,
      default: 50,
      min: 1,
      max: 1000,
      capuin: club.admins[0],
      exchange: { rate: RATE, crell_min: 0.5, crell_max: 100, crell_default: 10 },
    })),
    '/team_askdeposit': this.forMembers((club, { amount }, uid) =>
      this.service.area(Chats).write(uid, String(club.admins[0]), `${club.name}: ${Number(amount)} ${club.currency}?`),
    ),
    '/team_deposit': this.forMembers((club, { amount, exchange }, uid) => {
      const crells = Number(amount)
      // Written as a negation so that NaN, from a missing or unreadable amount, is refused along
      // with zero and negatives.
      if (!(crells > 0)) return DENIED
      // A truthy result of charge is a refusal. The crells must be taken before the club is
      // credited, or a refused buyer would still have paid in.
      if (this.service.area(Tournaments).charge(uid, crells)) return { ok: false, error: '{Notenoughcrells}' }
      return this.deposit(club, crells, exchange ? uid : undefined)
    }),
    '/teamadmin_rakestat': this.forMembers(club => {
      const month = {
        pref: { rake: 10, fee: 2 },
        bridge: { rake: 2.5, fee_prognosis: 1 },
        total: { rake: 12.5, fee: 2 },
      }
      const past = club.id === 12 && { total: 12.5, periods: { month, prev_month: {}, alltime: month } }
      // Spreading `false` adds nothing, so a club without past figures answers with its balance
      // alone.
      return { balance: this.clubs.booksOf(club).rake, ...past }
    }, mayLook),
    '/team_withdrawrake': this.forMembers((club, _fields, uid) => {
      const books = this.clubs.booksOf(club)
      this.book(club, uid, Math.round(books.rake * 100), { type: 'rakewithdraw' })
      books.history.unshift({
        type: 'rakewithdraw',
        amount: -books.rake,
        time: Math.floor(this.service.clock.now() / 1000),
      })
      // Zeroed last, because both steps above still read the sum. The value of the assignment, 0,
      // is the balance that is answered.
      return { balance: (books.rake = 0) }
    }, manages),
  }

  /** Crells come to the club; a buyer gets club money for them. */
  deposit(club: Club, crells: number, buyer?: string): void {
    const books = this.clubs.booksOf(club)
    // Rounded to hundredths so that float errors don't pile up: 0.1 + 0.2 is kept as 0.3.
    books.crells = Math.round((books.crells + crells) * 100) / 100
    // 2.5 crells at a rate of 20 make 50 units, booked as 5000 cents. Without a buyer only the
    // club's crells grow.
    if (buyer) this.book(club, buyer, Math.round(crells * RATE * 100), { type: 'deposit', name: '{Deposit}' })
  }

  /**
   * Only a successful answer is kept, so a refused request can be tried again with the same key.
   * Without `idemp` nothing is stored and each call runs.
   */
  private once({ idemp }: Asked, uid: string, run: () => { ok: boolean }): object {
    const key = `${uid} ${idemp}`
    const answer = this.answered.get(key) ?? run()
    if (idemp && (answer as Asked).ok) this.answered.set(key, answer)
    return answer
  }

  private transfer(club: Club, { from_id, to_id, amount, comment }: Asked, by: string) {
    const [from, to, cents] = [String(from_id ?? by), String(to_id), Math.round(Number(amount) * 100)]
    const payer = this.clubs.memberOf(club, from)
    // A negative amount would pull money out of the receiver, so it is refused here together with
    // NaN; zero passes.
    if (!payer || !this.clubs.memberOf(club, to) || !(cents >= 0)) return NOT_FOUND
    if (from !== by && !manages(club, by)) return DENIED
    // A member's own limit of zero or none falls back to the club's setting. The limit is in
    // units: with 3000 cents and a limit of 50, a member can send 80.00, ending at exactly -5000
    // cents, but not 80.01.
    const limit = payer.maxlimit || Number(this.clubs.booksOf(club).settings['accounts.maxlimit'])
    // The manager issues the club's money, and may go as far below zero as that takes.
    if (!manages(club, from) && payer.cents - cents < -limit * 100) return { ok: false, error: '{Notenoughclubmoney}' }
    const [transaction_id, transfer] = [
      `t${++this.count}`,
      { club, from, to, cents, by, time: this.service.clock.now() },
    ]
    this.transfers.set(transaction_id, transfer)
    this.move(transfer, String(comment ?? ''))
    return { ok: true, transaction_id, cancelable: true }
  }

  /**
   * Limits are not looked at here; transfer has to check them first. Each side's history line
   * names the other person.
   */
  private move({ club, from, to, cents }: Transfer, comment: string): void {
    const about = (other: string) => ({
      type: 'transfer',
      name: this.clubs.nameOf(other),
      user_id: Number(other),
      comment,
    })
    this.book(club, from, -cents, about(to))
    this.book(club, to, cents, about(from))
  }

  /**
   * A uid that is no member is passed over silently. New lines go to the front, which the paging
   * of the histories relies on.
   */
  private book(club: Club, uid: string, cents: number, about: object): void {
    const member = this.clubs.memberOf(club, uid)
    if (!member) return
    member.cents += cents
    member.history.unshift({ ...about, amount: cents / 100, time: Math.floor(this.service.clock.now() / 1000) })
    this.clubs.tell(club, uid)
  }
}
