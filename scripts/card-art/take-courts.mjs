// Takes the twelve court figures out of the package @letele/playing-cards (CC0) and writes them to courts/, each as the
// upper half of its card in a box of 1300 by 2000, in our colours. Needed only when those files are to be made anew:
// node scripts/card-art/take-courts.mjs <folder of the package>
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const COLORS = { '#44F': '#2b4a8b', red: '#c3202f', '#FC4': '#eebc4a' }

// The package holds React components; these two lines are all of React that they need.
const shim =
  'const _extends = Object.assign, React = { createElement: (tag, props, ...parts) => ({ tag, props, parts }) }\n'
const source = readFileSync(join(process.argv[2], 'dist/index.esm.js'), 'utf8').replace(/^import .*$/gm, '')
const components = await import(`data:text/javascript;base64,${Buffer.from(shim + source).toString('base64')}`)

function draw({ tag, props }) {
  const attributes = Object.entries(props).map(([name, value]) => {
    const written = name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)
    // A hundredth of a unit is far below a pixel.
    const short = name === 'd' ? value.replace(/(\.\d\d)\d+/g, '$1') : (COLORS[value] ?? value)
    return ` ${written}="${short}"`
  })
  return `<${tag}${attributes.join('')}/>`
}

for (const suit of 'SHDC') {
  for (const rank of 'kqj') {
    const [defs, ...uses] = components[suit + rank]({}).parts.filter(Boolean)
    const layers = uses.filter(({ props }) => props?.width === 164.8 && !props.transform)
    const paths = layers
      .flatMap(({ props }) => defs.parts.find(part => `#${part.props.id}` === props.xlinkHref).parts)
      .filter(({ tag }) => tag === 'path')
    const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1300 2000">${paths.map(draw).join('')}</svg>\n`
    writeFileSync(new URL(`courts/${suit.toLowerCase()}${rank}.svg`, import.meta.url), picture)
  }
}
