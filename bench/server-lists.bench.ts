/** What a list of 100,000 entries costs on the server, beside one of 1,000. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { accounts } from '../server/accounts'
import { HeldLists } from '../server/entries/held-lists'
import { start } from '../server/server'
import { makeList } from './lists'
import { type Figure, time } from './measure'

export default async function serverLists(): Promise<Figure[]> {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
  const server = await start({ port: 0, data })
  const { runtime } = server
  const token = accounts(runtime).signInSample()
  const ask = async (path: string, method: string, body: object) => {
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
    const response = await fetch(`http://localhost:${server.port}/api/v1/lists/${path}`, { method, headers, body: JSON.stringify(body) })
    if (!response.ok) throw new Error(`Answered with ${response.status}`)
    return response.json()
  }
  const [small, large] = [await makeList(runtime, [token], 1000), await makeList(runtime, [token], 100_000)]

  let changed = 0
  const change = ({ listId, uuids, key }: typeof small) => ask(`${listId}/entries/${uuids[changed++ % uuids.length]}`, 'PUT', { [key]: `Title ${changed}` })
  const changeMany = (list: typeof small) =>
    time(async () => {
      for (let count = 0; count < 100; count++) await change(list)
    })
  await changeMany(large)
  const [inSmall, inLarge] = [await changeMany(small), await changeMany(large)]

  const delays = monitorEventLoopDelay({ resolution: 5 })
  delays.enable()
  const opening = await time(() => new HeldLists(runtime.database).prepare(large.listId), 3)
  const longestPause = delays.max / 1e6
  delays.disable()
  const page = (skip: number, direction: string) =>
    ask(`${large.listId}/entries/filter`, 'POST', { skip, limit: 100, orderBy: { elementId: large.title?.id, direction } })
  const first = Math.max(await time(() => page(0, 'asc'), 1), await time(() => page(0, 'desc'), 1))
  const next = await time(() => page(5000, 'asc'))
  await server.stop()
  rmSync(data, { recursive: true })
  return [
    { name: 'server-change-100000', value: inLarge / inSmall, note: `${(inLarge / 100).toFixed(2)} ms against ${(inSmall / 100).toFixed(2)} ms in 1,000` },
    { name: 'server-open-100000-ms', value: opening, note: `others wait for ${longestPause.toFixed(0)} ms at most` },
    { name: 'server-first-page-ms', value: first },
    { name: 'server-next-page-ms', value: next },
  ]
}
