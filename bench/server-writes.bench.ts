/**
 * Changed entries that the server answers a second, 16 at a time and with 200 sockets open, against plain SQLite with
 * one commit a row.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from '../scripts/prepare.mjs'
import { accounts } from '../server/accounts'
import { start } from '../server/server'
import { work } from './clients'
import { makeList } from './lists'
import { type Figure, median } from './measure'
import { writeRows } from './plain/commits'

const milliseconds = 1000

/**
 * The program that `npm start` runs. In this process every call from one file to another would go through the loader of
 * the sources.
 */
async function startBuilt(data: string): Promise<{ url: string; stop(): Promise<unknown> }> {
  const program = spawn(process.execPath, [join(build(), 'server', 'main.js'), '--port', '0', '--data', data], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  process.once('exit', () => program.kill())
  const [said] = await once(program.stdout, 'data')
  const url = /http:\/\/localhost:\d+/.exec(String(said))?.[0]
  if (!url) throw new Error('The server did not say where it is')
  return { url, stop: () => Promise.all([once(program, 'exit'), program.kill()]) }
}

export default async function serverWrites(): Promise<Figure[]> {
  const ours: number[] = []
  /** In the first second, while the program's code is still being compiled. */
  const first: number[] = []
  const plain: number[] = []
  for (let run = 0; run < 5; run++) {
    const data = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
    const server = await start({ port: 0, data })
    const tokens = (['mara', 'jonas', 'amira', 'tomasz', 'chiara', 'kenji'] as const).map(name =>
      accounts(server.runtime).signInSample(name),
    )
    const list = await makeList(server.runtime, tokens, 1000)
    await server.stop()
    const program = await startBuilt(data)
    const clients = { url: program.url, tokens, ...list, writers: 16, sockets: 200, milliseconds }
    first.push((await work(clients)).perSecond)
    const { perSecond, heard } = await work({ ...clients, milliseconds: 3 * milliseconds })
    if (heard === 0) throw new Error('The sockets heard nothing')
    ours.push(perSecond)
    await program.stop()
    plain.push(writeRows(join(data, 'plain.sqlite'), milliseconds))
    rmSync(data, { recursive: true })
  }
  const [own, other] = [median(ours), median(plain)]
  return [
    {
      name: 'server-writes',
      value: own / other,
      note: `${Math.round(own)} a second against ${Math.round(other)}; in its first second ${Math.round(median(first))}`,
    },
  ]
}
