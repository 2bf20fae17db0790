import type { Clock } from '../../base/clock'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { recordOf, textOf } from '../../gate/read'
import type { Bundle, Updater } from './plugins'

export const CHECK_EVERY = 600_000

export interface UpdateWorld {
  clock: Clock
  updater: Updater
  /** The number of the web build that runs. */
  build: number
  /** "debug" in test builds, which may switch bundles while they run. */
  channel: 'debug' | 'release'
  /** Where the channels' files lie, with the final "/". */
  folder: string
  /** The public key that bundles are signed for; without one none is taken. */
  key: string | undefined
  getText(address: string): Promise<string>
  showState(text: string): void
  /** Asks whether to switch now, and does it. */
  offer(bundle: Bundle, running: string): Promise<void>
}

/** A bundle that came with the app has the app's build number. */
export const webBuildOf = (bundleName: string | undefined, native: number): number =>
  !bundleName || bundleName === 'builtin' || bundleName.includes('.') ? native : Number(bundleName)

/** Keeps the app's web bundle up to date. Only a bundle that the deployment has signed is ever set to run. */
export class Updates {
  private checkedAt = Number.NEGATIVE_INFINITY
  private isChecking = false

  constructor(private readonly world: UpdateWorld) {}

  /** True when a newer bundle is ready for the next start. */
  async checkAppUpdate(): Promise<'noupdates' | true | undefined> {
    if (this.isChecking || Number.isNaN(this.world.build)) return undefined
    this.isChecking = true
    try {
      return await this.check()
    } catch (failure) {
      log(`update: check failed: ${messageOf(failure)}`)
      this.world.showState('Failed')
      return undefined
    } finally {
      this.isChecking = false
    }
  }

  async checkAppUpdateInterval(): Promise<void> {
    const { clock, updater } = this.world
    const waiting = (await updater.list()).bundles.some(({ status }) => status === 'pending')
    if (waiting || clock.now() - this.checkedAt >= CHECK_EVERY) await this.checkAppUpdate()
  }

  private async check(): Promise<'noupdates' | true | undefined> {
    const { clock, updater, build, channel, getText, showState } = this.world
    const { bundles } = await updater.list()
    if (bundles.some(({ status }) => status === 'downloading')) return void log('update: a bundle is downloading')
    const waiting = bundles.find(({ status }) => status === 'pending')
    if (waiting) return void (await this.offerUpdateReady(waiting))

    this.checkedAt = clock.now()
    const version = (await getText(this.address('build.txt'))).trim()
    if (!/^\d+$/.test(version)) return undefined
    if (build >= Number(version)) return 'noupdates'
    const listed = bundles.find(bundle => bundle.version === version)
    if (listed && listed.status !== 'success') return undefined

    const checksum = await this.signedChecksum(version)
    const bundle = checksum && (listed ?? (await this.download(version, checksum)))
    if (checksum && !bundle) return undefined
    if (!bundle || bundle.checksum !== checksum) {
      log(`update: bundle ${version} is not the signed one, refused`)
      showState(`🔴 ${version} refused`)
      if (bundle) await updater.delete({ id: bundle.id })
      return undefined
    }
    await updater.next({ id: bundle.id })
    showState(`🟢 ${version} ready`)
    log(`update: ${version} runs at the next start`)
    if (channel === 'debug') await this.offerUpdateReady(bundle)
    return true
  }

  private async download(version: string, checksum: string): Promise<Bundle | undefined> {
    const { updater, showState } = this.world
    showState(`🟡 ${version} downloading...`)
    try {
      return await updater.download({ url: this.address('www.zip'), version, checksum })
    } catch (failure) {
      log(`update: download failed: ${messageOf(failure)}`)
      showState(`${version} download failed`)
      return undefined
    }
  }

  private async offerUpdateReady(waiting: Bundle): Promise<void> {
    const { updater, channel, offer } = this.world
    const running = (await updater.current()).bundle.version
    if (running === waiting.version) return void (await updater.delete({ id: waiting.id }))
    // Whatever is offered runs at once, so it is checked again: a waiting bundle is not always one that we set.
    if (channel === 'debug' && waiting.checksum && waiting.checksum === (await this.signedChecksum(waiting.version))) {
      await offer(waiting, running)
    } else log(`update: ${waiting.version} waits for the next start`)
  }

  /**
   * `<channel>-www.json` is {"sha256": hex, "signature": base64}: ECDSA P-256 over "<channel>:<build>:<sha256>", so
   * that neither an older bundle nor a test one passes for this.
   */
  private async signedChecksum(version: string): Promise<string | undefined> {
    const { key, channel, getText } = this.world
    if (!key) return undefined
    const { sha256, signature } = recordOf(JSON.parse(await getText(this.address('www.json'))))
    const bytes = (base64: unknown) => Uint8Array.from(atob(String(base64)), letter => letter.charCodeAt(0))
    const method = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' }
    const publicKey = await crypto.subtle.importKey('raw', bytes(key), method, false, ['verify'])
    const signed = new TextEncoder().encode(`${channel}:${version}:${sha256}`)
    return (await crypto.subtle.verify(method, publicKey, bytes(signature), signed)) ? textOf(sha256) : undefined
  }

  private address(file: string): string {
    const { folder, channel, clock } = this.world
    return `${folder}${channel}-${file}?${clock.now()}`
  }
}
