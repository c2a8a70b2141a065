/** Changed entries that the server answers a second, 16 at a time and with 200 sockets open, against plain SQLite with one commit a row. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createUUID } from '#shared/random'
import { accounts } from '../server/accounts'
import { readElements } from '../server/lists/elements'
import type { Runtime } from '../server/runtime'
import { start } from '../server/server'
import { work } from './clients'
import { type Figure, median } from './measure'
import { writeRows } from './plain/commits'

const milliseconds = 1000

/** A list of tasks that all of them may change. */
async function makeList(runtime: Runtime, tokens: readonly string[]) {
  const [owner, ...others] = tokens.map(token => accounts(runtime).findCaller(token)?.user)
  const act = runtime.actAs({ user: owner })
  const { id: workspaceId } = await act('CREATE_WORKSPACE', {}, { name: 'Team' })
  const list = await act('CREATE_LIST', {}, { name: 'Tasks', resourceType: 'taskList', workspaceId: workspaceId as number })
  const listId = list.id as number
  for (const user of others) await act('CREATE_LIST_ACCESS', { listId }, { uuid: createUUID(), userUUID: user?.uuid })
  const key = `${readElements(runtime.database, listId)[0]?.uuid}_text` as const
  const entries = await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: Array.from({ length: 1000 }, () => ({ uuid: createUUID(), [key]: 'Task' })) })
  return { listId, key, uuids: entries.map(({ uuid }) => uuid) }
}

export default async function serverWrites(): Promise<Figure[]> {
  const ours: number[] = []
  const plain: number[] = []
  for (let run = 0; run < 5; run++) {
    const data = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
    const server = await start({ port: 0, data })
    const tokens = (['mara', 'jonas', 'amira', 'tomasz', 'chiara', 'kenji'] as const).map(name => accounts(server.runtime).signInSample(name))
    const list = await makeList(server.runtime, tokens)
    const { perSecond, heard } = await work({ url: `http://localhost:${server.port}`, tokens, ...list, writers: 16, sockets: 200, milliseconds })
    if (heard === 0) throw new Error('The sockets heard nothing')
    ours.push(perSecond)
    await server.stop()
    plain.push(writeRows(join(data, 'plain.sqlite'), milliseconds))
    rmSync(data, { recursive: true })
  }
  const [own, other] = [median(ours), median(plain)]
  return [{ name: 'server-writes', value: own / other, note: `${Math.round(own)} a second against ${Math.round(other)}` }]
}
