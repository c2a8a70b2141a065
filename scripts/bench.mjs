// `npm run bench -- <name>`: runs bench/<name>.bench.ts and prints its figures, one `name value` line each.
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { install, root } from './prepare.mjs'

install()
const names = readdirSync(join(root, 'bench')).flatMap(file => /^(.+)\.bench\.ts$/.exec(file)?.[1] ?? [])
const [name = '', ...args] = process.argv.slice(2)
if (!existsSync(join(root, 'bench', `${name}.bench.ts`))) {
  console.error(`Name what to measure: npm run bench -- ${names.join(' | ')}`)
  process.exit(2)
}

const { createServer, isRunnableDevEnvironment } = await import('vite')
const vite = await createServer({
  root,
  appType: 'custom',
  logLevel: 'error',
  server: { middlewareMode: true, ws: false, watch: null },
})
const { ssr } = vite.environments
if (!ssr || !isRunnableDevEnvironment(ssr)) throw new Error('Vite runs no server code here')
/** @type {{ default: (args: string[]) => Promise<import('../bench/measure').Figure[]> }} */
const { default: run } = await ssr.runner.import(`/bench/${name}.bench.ts`)
for (const { name, value, note } of await run(args))
  console.log(`${name} ${Number(value.toPrecision(3))}${note ? `  (${note})` : ''}`)
await vite.close()
process.exit(0)
