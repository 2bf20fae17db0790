import { signInReply } from '../accounts'
import type { Answers, Area, Calls, Controls } from '../area'
import type { Service } from '../service'

/** What reaches people outside the page: pushes to the phone app, and the Telegram bot. Nothing is sent from here. */
export class Notifications implements Area {
  private readonly inTelegram = new Set<string>()

  constructor(private readonly service: Service) {}

  readonly calls: Calls = {
    'push.register': (_device, uid) => ({ ok: uid !== '' }),
    'push.report': () => ({ ok: true }),
    'push.unregister': () => ({ ok: true }),
  }

  readonly answers: Answers = {
    '/gettelegram': ({ uid }) => ({ ok: true, joined: this.inTelegram.has(uid), key: `key${uid}` }),
    '/telegram_test': ({ uid }) => {
      this.service.say(`a message in Telegram to ${uid}`)
      return { ok: this.inTelegram.has(uid) }
    },
    '/telegram_unlink': ({ uid }) => ({ ok: this.inTelegram.delete(uid) }),
    // The phone's own account is Anna's.
    '/sign_social': () => signInReply(this.service.accounts.get('17')!),
  }

  readonly controls: Controls = {
    /** The person has started the bot. */
    telegramStarted: (uid: string) => void this.inTelegram.add(uid),
  }
}
