/** What the code asks for by name, where the compiler cannot see whether anybody answers. */
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'

/** A deployment that offers coinche brings its panel. */
const LEFT_TO_OTHERS = ['mods/coinche']
/** Actions that `execute` carries out by itself. */
const OWN_ACTIONS = /^(login|signout|golocation\.\w+)$/

/**
 * Keys are paths such as `src/base/text.ts`, relative to the folder the run starts in. Tests and
 * fixtures stay out, so a name that only they mention neither asks nor answers.
 */
const sources = new Map(
  ['src', 'service'].flatMap(folder =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter(file => /(?<!\.test|\.fixture)\.ts$/.test(file))
      .map(file => [join(folder, file), readFileSync(join(folder, file), 'utf8')] as const),
  ),
)

/** Every match of a pattern in the sources, with its file. */
function found(pattern: RegExp): { file: string; name: string; detail: string }[] {
  // `matchAll` throws without the `g` flag, so each pattern needs it. A pattern's first group
  // becomes `name` and its second `detail`.
  const all = [...sources].flatMap(([file, code]) =>
    [...code.matchAll(pattern)].map(([, name = '', detail = '']) => ({ file, name, detail })),
  )
  // A pattern that has gone stale would find nothing and let its test pass, so an empty result is
  // itself a failure.
  expect(all, `nothing matches ${pattern}`).not.toEqual([])
  return all
}

const namesOf = (pattern: RegExp) => new Set(found(pattern).map(({ name }) => name))
/**
 * Gives "file: name" for what has no answer; compared with an empty list, a failing test prints
 * the places to look at.
 */
const unanswered = (pattern: RegExp, isAnswered: (name: string, file: string) => boolean) =>
  found(pattern).flatMap(({ file, name }) => (isAnswered(name, file) ? [] : `${file}: ${name}`))

/** The code of the file that a load name opens. */
function moduleTable(): Map<string, string> {
  // In `src/boot/modules.ts`, the row `'mods/chat': () => import('../chat/chat')` leads to the
  // code of `src/chat/chat.ts`. A path that was not read gives an empty text, which exports
  // nothing.
  const rows = found(/^ {2}'(\w+\/\w+)': (?:async )?\(\) =>[^']*import\('([^']+)'\)/gm)
  return new Map(rows.map(({ file, name, detail }) => [name, sources.get(join(dirname(file), `${detail}.ts`)) ?? '']))
}

test('every load name has a row in a table of modules', () => {
  const table = moduleTable()
  const isFilled = (name: string) => table.has(name) || LEFT_TO_OTHERS.includes(name)
  expect(unanswered(/'((?:mods|custom)\/\w+)'/g, isFilled)).toEqual([])
  expect(unanswered(/\bload(?:Module|Optional)\('([^']+)'/g, isFilled)).toEqual([])
})

test('what loads on demand is handed to the loader, which knows about weak lines and replaced builds', () => {
  // `before` is the line up to its import, which must end in `() => ` or `typeof `; a bare `await
  // import(` is reported.
  const isHanded = (before: string, file: string) => /(?:\(\) => |typeof )$/.test(before) || file.endsWith('modules.ts')
  expect(unanswered(/^(?!\/\*)(.*?)\bimport\('/gm, isHanded)).toEqual([])
})

test('every table of modules is given to the loader', () => {
  // The lookbehind skips the function's own declaration, whose parameters are no tables.
  const given = [...namesOf(/(?<!function )defineModules\(([^)]*)\)/g)].join()
  expect(unanswered(/export const (\w+): ModuleTable/g, name => given.includes(name))).toEqual([])
})

test('every element that is made has a definition that comes with it, or loads by its name', () => {
  const definitions = found(/\bdefine\w*\(\s*'(ozu-\w+)'/g)
  const defined = new Set(definitions.map(({ name }) => name))
  // `custom/clock` gives `ozu-clock`: the slice drops the seven characters of `custom/`.
  const lazy = [...moduleTable().keys()].flatMap(name => (name.startsWith('custom/') ? `ozu-${name.slice(7)}` : []))
  expect(lazy.filter(tag => !defined.has(tag))).toEqual([])
  // Without a row, an element is there only if somebody imports its file.
  const imports = found(/^import (?!type )[^']*'(\.[^']+)'/gm)
  // Type imports are left out because they vanish when compiled and so never run the file that
  // defines the element.
  const imported = new Set(imports.map(({ file, name }) => join(dirname(file), `${name}.ts`)))
  // The import may stand in any source file, not just in the one that uses the tag.
  const comes = (tag: string, user: string) =>
    lazy.includes(tag) || definitions.some(({ file, name }) => name === tag && (file === user || imported.has(file)))
  expect(unanswered(/(?:<|(?:createElement|construct)\(['`])(ozu-\w+)/g, comes)).toEqual([])
})

test('every slot that is asked is filled, and every slot that is filled is asked', () => {
  const [asks, fills] = [/\bslot\('(\w+)'/g, /\bfillSlot\(\s*'(\w+)'/g]
  const [asked, filled] = [namesOf(asks), namesOf(fills)]
  expect(unanswered(asks, name => filled.has(name))).toEqual([])
  expect(unanswered(fills, name => asked.has(name))).toEqual([])
})

test('every method that a table finds by its name hears something that is told', () => {
  const bodies = found(
    /(?:interface TableEvents|\w*RECORDS\b[^=\n]* =|readonly records =) (\{\n[\s\S]*?\n *\}|\{.+\})/g,
  )
  // From `{ seats, paused: 0 }` this takes `seats` and `paused`.
  const keys = /(?:^|[{,]) *'?([\w:]+)'?(?=[:,]| *\}?$)/gm
  const told = new Set(bodies.flatMap(({ name: body }) => [...body.matchAll(keys)].map(([, name]) => name)))
  // `route_paused`, `primeroute_paused` and `watch_paused` all listen to `paused`.
  const methods = /^ {2}(?:async |readonly )?(?:(?:prime)?route|watch)_(\w+)(?= = |\()/gm
  expect(unanswered(methods, name => told.has(name))).toEqual([])
})

test('every action that a control executes is exported by its feature', () => {
  const table = moduleTable()
  const features = found(/^ {2}\['(\w+)', '(mods\/\w+)'\],$/gm).map(({ name, detail }) => [name, detail])
  // These two rows are added by hand, since the pattern above takes only rows of the form
  // `['name', 'mods/name'],`.
  features.push(['touredit', 'mods/touredit'], ['touredit', 'mods/touredit_tools'])
  const isOffered = (action: string) => {
    // `chat.send` asks feature `chat` for `send`; a bare `reload` belongs to `tools`.
    const [feature, method] = action.includes('.') ? action.split('.') : ['tools', action]
    const exported = new RegExp(`export (?:(?:async )?function |const |(?:const )?\\{[^}]*\\b)${method}\\b`)
    const modules = features.filter(([name]) => name === feature)
    // When a feature has several modules, each must export the method. The length check matters
    // because `every` is true of an empty list.
    return modules.length > 0 && modules.every(([, module = '']) => exported.test(table.get(module) ?? ''))
  }
  const actions = /\bexecute(?:: '|="|=)([\w.]+)['"\]]/g
  expect(unanswered(actions, action => OWN_ACTIONS.test(action) || isOffered(action))).toEqual([])
})
