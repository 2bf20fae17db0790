import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { textOf } from '../../gate/read'
import type { DealViewData } from '../elements/deal-view'
import type { AskService } from './service'
import { type Field, readField } from './wire'

/** Where the service files a deal: by its deal set, its event, or both. */
export interface FieldAddress {
  deal: number
  dealset?: string | undefined
  event?: string | undefined
}

export const fieldKey = ({ deal, dealset, event }: FieldAddress): string => `${dealset || `event:${event}`}|${deal}`

/** The fields of the deals that were looked at. */
export class Fields {
  /** By deal number: the deal set under which its field is found. */
  readonly dealsets = new Map<number, string>()
  private readonly known = new Map<string, Field>()

  constructor(private readonly ask: AskService) {}

  cached(address: FieldAddress): Field | undefined {
    return this.known.get(fieldKey(address))
  }

  /** Gives the field, or the service's words for why there is none; neither when nothing new is to be shown. */
  async fetch(address: FieldAddress): Promise<{ field?: Field; refusal?: string }> {
    const { deal, dealset, event } = address
    const reply = await this.ask('protos', { dealset: dealset || undefined, event: event || undefined, deal })
    if (!reply) return {}
    if (reply.ok === false) return { refusal: textOf(reply.error) || '{Noprotocols}' }
    if (!Array.isArray(reply.rows)) {
      slot('bugReport')?.(`dealview: redirer.protos answered without rows: ${JSON.stringify(reply).slice(0, 300)}`)
      return {}
    }
    const field = readField(reply)
    if (dealset && (field.rows.length > 0 || field.cards)) this.dealsets.set(deal, dealset)
    if (field.rows.length === 0 && this.cached(address)?.rows.length) {
      log(`protos: deal ${deal} came back empty, keeping the cached field`)
      return {}
    }
    this.known.set(fieldKey(address), field)
    return { field }
  }
}

/** What a view shows once the field has come: its own rows stay, and so does what it knows of the deal. */
export function withField(data: DealViewData, field: Field): DealViewData {
  const own = (data.protocols ?? [])
    .filter(({ mine }) => mine)
    .map(row => (row.unit && row.unit !== field.scoring ? { ...row, mscore: undefined } : row))
  const others = field.rows.map(row => ({ ...row, teams: [row.nsname, row.ewname], mine: false }))
  return {
    ...data,
    loading: false,
    deal: data.deal || field.cards,
    ...(!data.initial && { dealer: data.dealer ?? field.dealer, vul: data.vul ?? field.vul }),
    dd: field.dd ?? data.dd,
    par: field.par ?? data.par,
    scoring: field.scoring,
    protocols: [...own, ...others],
  }
}
