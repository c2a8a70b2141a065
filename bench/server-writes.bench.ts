/** Changed entries that the server answers a second, 16 at a time and with 200 sockets open, against plain SQLite with one commit a row. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { accounts } from '../server/accounts'
import { start } from '../server/server'
import { work } from './clients'
import { makeList } from './lists'
import { type Figure, median } from './measure'
import { writeRows } from './plain/commits'

const milliseconds = 1000

export default async function serverWrites(): Promise<Figure[]> {
  const ours: number[] = []
  const plain: number[] = []
  for (let run = 0; run < 5; run++) {
    const data = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
    const server = await start({ port: 0, data })
    const tokens = (['mara', 'jonas', 'amira', 'tomasz', 'chiara', 'kenji'] as const).map(name => accounts(server.runtime).signInSample(name))
    const list = await makeList(server.runtime, tokens, 1000)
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
