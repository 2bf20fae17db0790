import { readFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { markup } from '../src/base/markup'

export interface Facts {
  title: string
  /** The picture of a page that stands alone, with its title; the client frames the others under a title of its own. */
  picture?: string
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

/** The client's font, in families of one script each: a browser takes every letter from the first that has it. */
const fonts = ['latin', 'latin-ext', 'cyrillic'].map(script => {
  const file = readFileSync(`node_modules/@fontsource-variable/golos-text/files/golos-text-${script}-wght-normal.woff2`)
  return { name: `golos-${script}`, address: `data:font/woff2;base64,${file.toString('base64')}` }
})
const fontFaces = fonts.map(
  ({ name, address }) => markup`@font-face { font-family: ${name}; font-weight: 400 900; src: url(${address}) }`,
)

const factsPage = ({ title, picture, facts }: Facts, language: string): string =>
  markup`<!doctype html><html lang="${language}"><meta charset="utf-8"><title>${title}</title>
    <meta name="viewport" content="width=device-width"><style>
      ${fontFaces}
      :root { color-scheme: light dark; color: light-dark(#1c2320, #eceeea) }
      body { margin: 16px; font: 15px/1.4 ${fonts.map(({ name }) => `${name}, `)} system-ui, sans-serif }
      dl { display: grid; grid-template-columns: auto 1fr; gap: 6px 24px; margin: 0 }
      dt { color: light-dark(#5a645f, #9aa5a0) }
      dd { margin: 0 }
      html:has(header) { background: light-dark(#eef0ec, #12161a) }
      body:has(header) {
        box-sizing: border-box; max-width: 480px; margin: 24px auto; padding: 24px; border-radius: 16px;
        border: 1px solid light-dark(#d5d9d1, #2e363d); background: light-dark(#fff, #1b2126);
      }
      header { display: flex; gap: 16px; align-items: center; margin-bottom: 24px }
      h1 { margin: 0; font-size: 22px }
      img { width: 80px; height: 80px; border-radius: 50% }
      @media (max-width: 512px) { body:has(header) { margin: 16px } }
    </style>${picture && markup`<header><img src="${picture}" alt=""><h1>${title}</h1></header>`}
    <dl>${facts.map(fact => fact && markup`<dt>${fact[0]}</dt><dd>${fact[1]}</dd>`)}</dl></html>`.html
