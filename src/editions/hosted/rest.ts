import { recordOf, textOf } from '../../gate/read'

export interface HostedError {
  message: string
  status?: number
  /** The service's own words. */
  detail?: string
  /** The answer of a function that failed. */
  context?: Response
  name?: string
  /** Not sent: the call needs an identity, and the session is anonymous. */
  anonymous?: boolean
}

/** What every operation of the hosted service resolves with; none rejects. */
export interface Result {
  data: unknown
  error: HostedError | null
}

/** Sends a request to a path of the service, with the key and the user's token. */
export type Send = (
  path: string,
  init: { method: string; headers: Record<string, string>; body?: BodyInit },
) => Promise<Response>

export const JSON_TYPE = { 'Content-Type': 'application/json' }

export const failed = (error: HostedError): Result => ({ data: null, error })

export const networkError = (failure: unknown): Result =>
  failed({ message: (failure instanceof Error && failure.message) || 'network error' })

/** Reads an answer of the database or the storage. */
export async function readAnswer(response: Response): Promise<Result> {
  const { ok, status } = response
  const text = status === 204 ? '' : await response.text()
  if (ok) return { data: text ? JSON.parse(text) : null, error: null }
  const body = recordOf(jsonOrText(text))
  return failed({ ...body, message: textOf(body.message) || `HTTP ${status}`, status })
}

export function jsonOrText(text: string): unknown {
  try {
    return text ? JSON.parse(text) : null
  } catch {
    return text
  }
}

/** One request to the database. It goes out whenever it is awaited, and again at each await. */
export class Req implements PromiseLike<Result> {
  private readonly query = new URLSearchParams()
  private rows: 'one' | 'at most one' | undefined

  constructor(
    private readonly send: Send,
    private readonly path: string,
    private readonly schema = 'public',
    private readonly body?: object,
  ) {}

  select(columns = '*'): this {
    this.query.set('select', columns.replace(/\s/g, ''))
    return this
  }

  eq(column: string, value: unknown): this {
    this.query.append(column, `eq.${value}`)
    return this
  }

  or(expression: string): this {
    this.query.append('or', `(${expression})`)
    return this
  }

  order(column: string, { ascending = true } = {}): this {
    this.query.append('order', `${column}.${ascending ? 'asc' : 'desc'}`)
    return this
  }

  limit(count: number): this {
    this.query.set('limit', String(count))
    return this
  }

  single(): this {
    this.rows = 'one'
    return this
  }

  maybeSingle(): this {
    this.rows = 'at most one'
    return this
  }

  // biome-ignore lint/suspicious/noThenProperty: awaiting is what sends the request
  then<A = Result, B = never>(
    done?: ((result: Result) => A | PromiseLike<A>) | null,
    fail?: ((failure: unknown) => B | PromiseLike<B>) | null,
  ): Promise<A | B> {
    return this.run().then(done, fail)
  }

  catch<B>(fail: (failure: unknown) => B): Promise<Result | B> {
    return this.run().catch(fail)
  }

  finally(last: () => void): Promise<Result> {
    return this.run().finally(last)
  }

  private async run(): Promise<Result> {
    const { body, schema } = this
    const query = String(this.query)
    const profile = schema !== 'public' && { [body ? 'Content-Profile' : 'Accept-Profile']: schema }
    try {
      const response = await this.send(`/rest/v1/${this.path}${query && `?${query}`}`, {
        method: body ? 'POST' : 'GET',
        headers: { ...JSON_TYPE, ...profile },
        ...(body && { body: JSON.stringify(body) }),
      })
      const result = await readAnswer(response)
      return result.error || !this.rows ? result : this.oneRow(result.data)
    } catch (failure) {
      return networkError(failure)
    }
  }

  private oneRow(data: unknown): Result {
    const rows = Array.isArray(data) ? data : [data]
    if (rows.length > 1) return failed({ message: `expected one row, got ${rows.length}` })
    const row: unknown = rows[0] ?? null
    return row === null && this.rows === 'one' ? failed({ message: 'no rows returned' }) : { data: row, error: null }
  }
}
