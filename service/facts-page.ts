import type { IncomingMessage, ServerResponse } from 'node:http'
import { markup } from '../src/base/markup'

export interface Facts {
  title: string
  facts: readonly (readonly (string | number)[] | undefined)[]
}

/** Chooses between an English text and its Russian one. */
export type Say = (en: string, ru: string) => string

/** Stands in for a page of the site around the client: names with their values, in the browser's language. */
export function sendFacts(
  request: IncomingMessage,
  response: ServerResponse,
  write: (say: Say) => Facts | undefined,
): true {
  const isRussian = /^ru\b/i.test(request.headers['accept-language'] ?? '')
  const say: Say = (en, ru) => (isRussian ? ru : en)
  const page = write(say)
  response.writeHead(page ? 200 : 404, { 'Content-Type': 'text/html; charset=utf-8' })
  response.end(page ? factsPage(page, say('en', 'ru')) : '')
  return true
}

const factsPage = ({ title, facts }: Facts, language: string): string =>
  markup`<!doctype html><html lang="${language}"><meta charset="utf-8"><title>${title}</title>
    <meta name="viewport" content="width=device-width"><style>
      :root { color-scheme: light dark; font: 15px/1.4 system-ui, sans-serif; color: light-dark(#1c2320, #eceeea) }
      body { margin: 16px }
      dl { display: grid; grid-template-columns: auto 1fr; gap: 6px 24px; margin: 0 }
      dt { color: light-dark(#5a645f, #9aa5a0) }
      dd { margin: 0 }
    </style><dl>${facts.map(fact => fact && markup`<dt>${fact[0]}</dt><dd>${fact[1]}</dd>`)}</dl></html>`.html
