/**
 * The processor's time that one changed entry takes from the server: with 200 people connected, all of whom may see the
 * list, against the same change with nobody connected. How long the disk takes for a commit is no part of it.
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

/** Of the whole program, with all its threads, in milliseconds. */
const tellProcessorTime = `process.on('message', () => {
  const { user, system } = process.cpuUsage()
  process.send((user + system) / 1000)
})`

/**
 * The program that `npm start` runs. In this process every call from one file to another would go through the loader of
 * the sources.
 */
async function startBuilt(data: string) {
  const args = ['--import', `data:text/javascript,${encodeURIComponent(tellProcessorTime)}`]
  const program = spawn(
    process.execPath,
    [...args, join(build(), 'server', 'main.js'), '--port', '0', '--data', data],
    { stdio: ['ignore', 'pipe', 'inherit', 'ipc'] },
  )
  process.once('exit', () => program.kill())
  const [said] = await once(program.stdout as NonNullable<typeof program.stdout>, 'data')
  const url = /http:\/\/localhost:\d+/.exec(String(said))?.[0]
  if (!url) throw new Error('The server did not say where it is')
  return {
    url,
    async readProcessorTime(): Promise<number> {
      program.send('processor time')
      return (await once(program, 'message'))[0]
    },
    stop: () => Promise.all([once(program, 'exit'), program.kill()]),
  }
}

export default async function serverWrites(): Promise<Figure[]> {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
  const server = await start({ port: 0, data })
  const tokens = (['mara', 'jonas', 'amira', 'tomasz', 'chiara', 'kenji'] as const).map(name =>
    accounts(server.runtime).signInSample(name),
  )
  const list = await makeList(server.runtime, tokens, 1000)
  await server.stop()
  const program = await startBuilt(data)

  /** Milliseconds of processor time for one change. */
  async function measure(sockets: number): Promise<number> {
    const clients = { url: program.url, tokens, ...list, writers: 16, sockets, milliseconds: 3000 }
    const { count, heard, begun } = await work(clients, program.readProcessorTime)
    if (heard > 0 !== sockets > 0) throw new Error(`${sockets} sockets heard ${heard} messages`)
    return ((await program.readProcessorTime()) - begun) / count
  }

  // While the program's code is still being compiled.
  await measure(200)
  const connected: number[] = []
  const alone: number[] = []
  for (let run = 0; run < 5; run++) {
    connected.push(await measure(200))
    alone.push(await measure(0))
  }
  await program.stop()
  rmSync(data, { recursive: true })
  const own = median(connected)
  const other = median(alone)
  return [{ name: 'server-writes', value: own / other, note: `${own.toFixed(2)} ms against ${other.toFixed(2)} ms` }]
}
