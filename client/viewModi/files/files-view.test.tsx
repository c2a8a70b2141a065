import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import type { EntryValues } from '#contract/entries'
import type { FoundFiles, StoredFile } from '#contract/files'
import { aField, anEntry } from '#shared/entries/testing'
import { makeTestContext } from '../../lists/testing'
import { openTestPage } from '../../testing'
import { FilesView } from './files-view'

test('an open gallery shows what a colleague attaches, and drops what they take away', async () => {
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Files', 'files')]
  const { application, server, store, show } = await openTestPage({ elements, entries: [anEntry('Flyer')] })
  const plan = { id: 5, uuid: 'plan', fileName: 'plan.pdf', mimetype: 'application/pdf', listId: 1 } as StoredFile
  let files: StoredFile[] = []
  server.answer('POST users/me/files', () => ({ files, total: files.length }) as FoundFiles)
  const view = new (application.get('ViewModel'))(await store.listViews({ listId: 1 }).loadPreferred())
  const context = makeTestContext({ view, listElements$: ObservableValue(elements) }, store)
  const place = show(
    <div style={{ display: 'flex', width: '600px', height: '500px' }}>
      <FilesView context={context} />
    </div>,
  )
  const names = () => [...place.querySelectorAll('.tavrik-files__name')].map(name => name.textContent)
  const attach = (ids: number[]) =>
    server.doElsewhere(store.entry({ listId: 1, uuid: 'Flyer' }).update({ files_files: ids } as EntryValues))
  await expect.poll(() => place.textContent).toContain('No files yet')
  files = [plan]
  await attach([plan.id])
  await expect.poll(names).toEqual(['plan.pdf'])
  files = []
  await attach([])
  await expect.poll(names).toEqual([])
})
