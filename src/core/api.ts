/** What every endpoint may answer; each adds fields of its own. */
export interface ApiReply {
  ok?: unknown
  error?: string
  /** The result, wherever the reply held it. */
  data?: unknown
  readonly [field: string]: unknown
}

/**
 * "internal": a call that the client makes by itself: needs no authorization, shows no error.
 * An element: the target of the page actions in the reply. Form data: an upload.
 */
export type ApiMode = 'internal' | Element | FormData

export interface ApiOptions {
  /** Title of a club's deposit window when the reply gives no reason to pay. */
  needcrells_title?: string
}

/**
 * Asks the HTTP API: API('/get_head', { ids: ['17'] }, 'internal'). Undefined stands for every failure, and for a
 * reply that sent the user elsewhere (to the shop, to another place) instead of giving a result.
 */
export async function API(
  _path: string,
  _fields?: object,
  _mode?: ApiMode,
  _options?: ApiOptions,
): Promise<ApiReply | undefined> {
  throw new Error('API: being built')
}
