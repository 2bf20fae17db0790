import { execFileSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'

const folder = mkdtempSync(join(tmpdir(), 'deployment-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('the build for another deployment holds its addresses and nothing of the local service', () => {
  const names = ['main', 'mirror', 'zentola', 'kobrina', 'ozvena']
  const domains = Object.fromEntries(names.map(name => [name, `${name}.example`]))
  writeFileSync(join(folder, 'site.json'), JSON.stringify({ domains, service: 'secure' }))
  const out = join(folder, 'dist')
  execFileSync('node', ['scripts/vite.mjs', 'build', '--outDir', out, '--logLevel', 'error'], {
    env: { ...process.env, DEPLOYMENT: join(folder, 'site') },
  })
  const files = readdirSync(out, { recursive: true, encoding: 'utf8' }).filter(file =>
    statSync(join(out, file)).isFile(),
  )
  const local = files.filter(file =>
    /\.localhost|site\.example|127\.0\.0\.1:/.test(readFileSync(join(out, file), 'utf8')),
  )
  expect(local).toEqual([])
  const page = readFileSync(join(out, 'index.html'), 'utf8')
  expect(page).toContain("'wss'+'://m.main.example'")
  const [, version] = /\/halvex\/v\/([^/]+)\/js\/main\.js/.exec(page) ?? []
  expect(readFileSync(join(out, 'halvex/stablefoldername.txt'), 'utf8')).toBe(version)
  expect(files).toContain(`halvex/v/${version}/css/bigwindow.css`)
})
