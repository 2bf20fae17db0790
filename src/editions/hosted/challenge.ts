import { systemClock } from '../../base/clock'
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import { cssInject } from '../../runtime/styles'

/** The vendor's widget, as its script puts it into the page. */
interface Turnstile {
  render(container: HTMLElement, options: object): string
  reset(widget: string): void
  execute(widget: string): void
}

const PATIENCE = 20_000

/** Proves to the hosted service that a person is here. Mostly unseen; now and then the widget wants a click. */
export class BotChallenge {
  private readonly container = document.createElement('dialog')
  private queue: Promise<unknown> = Promise.resolve()
  private loading: Promise<(() => void) | undefined> | undefined
  /** A token that came while nobody waited. */
  private spare: string | undefined
  private waiting: ((token: string | undefined) => void) | undefined
  private stopTimer: End | undefined

  constructor(
    private readonly script: string | undefined,
    private readonly sitekey: string | undefined,
  ) {}

  /** A token is good for one request, so those who ask are served in turn. */
  getToken(): Promise<string | undefined> {
    const turn = this.queue
      .then(() => this.serve())
      .catch(failure => {
        log(`turnstile: error ${failure}`)
        this.finish()
        return undefined
      })
    this.queue = turn
    return turn
  }

  private async serve(): Promise<string | undefined> {
    const run = await (this.loading ??= this.load())
    const { spare } = this
    this.spare = undefined
    if (spare || !run) return spare
    return new Promise(resolve => {
      this.waiting = resolve
      this.stopTimer = systemClock.after(PATIENCE, () => {
        log('turnstile: token timeout (challenge not completed)')
        this.finish()
      })
      run()
    })
  }

  /** Gives what runs the widget once. */
  private async load(): Promise<(() => void) | undefined> {
    const { container } = this
    container.id = 'turnstile-container'
    // The event of our own closing may come when the next request waits already.
    container.onclose = () => container.returnValue === 'done' || this.finish()
    document.body.append(container)
    void cssInject('hosted')
    const turnstile = this.script ? await loadWidget(this.script) : undefined
    if (!turnstile) {
      log('turnstile: script load failed')
      return undefined
    }
    const widget = turnstile.render(container, {
      sitekey: this.sitekey,
      execution: 'execute',
      appearance: 'interaction-only',
      callback: (token: string) => this.finish(token),
      'error-callback': (code: unknown) => {
        log(`turnstile: error ${code}`)
        this.finish()
      },
      'before-interactive-callback': () => {
        this.stopTimer?.()
        container.returnValue = ''
        container.showModal()
      },
    })
    let hasRun = false
    return () => {
      if (hasRun) turnstile.reset(widget)
      hasRun = true
      turnstile.execute(widget)
    }
  }

  private finish(token?: string): void {
    this.stopTimer?.()
    if (this.waiting) this.waiting(token)
    else this.spare = token ?? this.spare
    this.waiting = undefined
    this.container.close('done')
  }
}

function loadWidget(address: string): Promise<Turnstile | undefined> {
  return new Promise(resolve => {
    const script = document.createElement('script')
    script.src = `${address}?render=explicit`
    script.onload = script.onerror = () => resolve((window as { turnstile?: Turnstile }).turnstile)
    document.head.append(script)
  })
}
