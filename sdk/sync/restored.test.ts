import { mkdtempSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openList } from '../../server/lists/testing'
import { startServer } from '../../server/testing'
import { openDisk } from '../storage/testing'
import { openStore } from './testing'

test('after a backup was restored, devices let go of what exists no more', async () => {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-restored-'))
  onTestFinished(() => rmSync(data, { recursive: true }))
  const { ask, list, listId, field, ...server } = await openList({ data })
  const disk = openDisk()
  const open = ({ url, signInSample }: Pick<typeof server, 'url' | 'signInSample'>) =>
    openStore({ url, token: signInSample(), disk })
  const add = (title: string, asking = ask) =>
    asking(
      'POST lists/:listAllId/entries',
      { uuid: createUUID(), ...toValue(`${field('title').uuid}_text`, title) },
      list,
    )
  const expectTitles = (store: Awaited<ReturnType<typeof open>>, titles: string[]) =>
    vi.waitFor(
      async () => {
        await store.inMemoryDb.ensureListStateIsLoaded({ listId })
        const entries = store.optimisticState.getData().get('LIST_ENTRIES', { listId })?.values() ?? []
        expect(Array.from(entries, ({ displayString }) => displayString).sort()).toEqual(titles)
        expect(store.inMemoryDb.isListAvailableOffline({ listId })).toBe(true)
      },
      { timeout: 60_000 },
    )

  await add('Kept')
  const backup = join(data, 'backup.sqlite')
  server.runtime.database.prepare('VACUUM INTO ?').run(backup)
  await add('Lost')
  const before = await open(server)
  await expectTitles(before, ['Kept', 'Lost'])
  await before.command('syncAllUserResources', undefined)
  await before.synchronization.whenIdle()
  before.end()
  await server.stop()

  renameSync(backup, join(data, 'tavrik.sqlite'))
  const restored = await startServer({ data })
  await add('New', restored.signIn())
  const after = await open(restored)
  await after.command('syncAllUserResources', undefined)
  await expectTitles(after, ['Kept', 'New'])
})
