import type { AskService } from './service'
import { readRow, readSingleRow, type ServedRow } from './wire'

const PAGES_IN_ONE_LOAD = 21

/** The protocols of the deals that were played at one table, in the order in which they came. */
export class DealHistory {
  readonly rows = new Map<number, ServedRow>()
  /** A row that was fetched alone may lie far ahead: pages go on after the last row of a page. */
  private lastPaged: number | undefined
  private loading: Promise<void> | undefined

  constructor(
    private readonly ask: AskService,
    private readonly tableRef: () => string,
  ) {}

  /** Fetches what is new. Whoever asks meanwhile waits for the same load. */
  load(): Promise<void> {
    this.loading ??= this.loadPages().finally(() => {
      this.loading = undefined
    })
    return this.loading
  }

  async fetchRow(id: number): Promise<void> {
    const reply = await this.ask('proto', { id })
    const row = reply && reply.ok !== false ? readSingleRow(reply) : {}
    if (row.no !== undefined) this.rows.set(id, { ...row, id })
  }

  renew(id: number, row: ServedRow): void {
    const known = this.rows.get(id)
    if (known) this.rows.set(id, { ...known, ...row, id })
  }

  private async loadPages(): Promise<void> {
    for (let page = 0; page < PAGES_IN_ONE_LOAD; page++) {
      const reply = await this.ask('tableprotos', { table: this.tableRef(), after: this.lastPaged || undefined })
      if (!reply || reply.ok === false || !Array.isArray(reply.rows)) return
      const rows = reply.rows.map(readRow)
      for (const row of rows) {
        if (row.id === undefined) continue
        this.rows.set(row.id, row)
        this.lastPaged = row.id
      }
      if (!reply.more || !rows.at(-1)?.id) return
    }
  }
}
