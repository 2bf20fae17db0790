import { readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

/** The font's licence has to travel with it, and the build's own list knows only the packages of scripts. */
export function fontLicence(): Plugin {
  return {
    name: 'font-licence',
    generateBundle() {
      const source = readFileSync('node_modules/@fontsource-variable/golos-text/LICENSE')
      this.emitFile({ type: 'asset', fileName: 'licence-font.txt', source })
    },
  }
}
