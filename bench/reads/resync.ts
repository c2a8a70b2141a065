/** How often page and store ask the server when they start again and nothing has changed. */
import { countBy, range } from 'es-toolkit'
import { createUUID } from '#shared/utils/random'
import { type Figure, median } from '../measure'
import { isIdle, keepOffline, openApp, until } from './app'
import { watchTraffic } from './traffic'

export async function measureResync(): Promise<Figure[]> {
  const app = await openApp()
  const listIds: number[] = []
  for (const team of range(10)) {
    const workspaceId = (await app.act('CREATE_WORKSPACE', {}, { name: `Team ${team}` })).id
    for (const number of range(10)) {
      const listId = (
        await app.act('CREATE_LIST', {}, { name: `Tasks ${number}`, resourceType: 'taskList', workspaceId })
      ).id
      // Some stay empty: they have no last entry to go on from.
      if (number)
        await app.act(
          'CREATE_LIST_ENTRIES_BULK',
          { listId },
          { entries: range(20).map(() => ({ uuid: createUUID() })) },
        )
      listIds.push(listId)
    }
  }
  const traffic = watchTraffic(app.port)
  await app.visit(async page => {
    await keepOffline(page, listIds)
    await until(() => traffic.isQuietFor(2000))
  })

  const starts: string[][] = []
  for (let run = 0; run < 5; run++) {
    traffic.take()
    // Before its first run the status is idle too.
    await app.visit(page =>
      until(
        async () => traffic.has('POST multiple-lists/updated-at') && (await isIdle(page)) && traffic.isQuietFor(2000),
      ),
    )
    starts.push(traffic.take().map(({ request }) => request.replace(/\d+/g, 'N')))
  }
  traffic.stop()
  await app.close()
  const value = median(starts.map(({ length }) => length))
  const counts = countBy(starts.find(({ length }) => length === value) ?? [], request => request)
  const note = Object.entries(counts).map(([request, count]) => (count > 1 ? `${count} × ${request}` : request))
  return [{ name: 'resync-unchanged', value, note: note.join(', ') }]
}
