import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openContent } from '../lists/testing-content'
import { startServer } from '../testing'

/** As the version before left it: what was brought within an hour had gone with the first that named it. */
const former = `
  DELETE FROM fileHolds WHERE part IN ('files', 'upload')
    AND fileId IN (SELECT fileId FROM fileHolds WHERE part NOT IN ('files', 'upload', 'settings'));
  UPDATE fileHolds SET part = 'upload', released_at = '2025-12-01' WHERE part = 'settings';
  UPDATE fileHolds SET released_at = NULL WHERE holder = 'listViews';
  UPDATE tableSteps SET done = 3 WHERE area = 'fileHolds'`

test('files that a link took out of their list lie there again, and what was attached stays where it is', async () => {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-files-'))
  onTestFinished(() => rmSync(data, { recursive: true }))
  const { act, upload, addEntry, share, listId, workspaceId, runtime, field, signInSample, stop } = await openContent({
    data,
  })
  const jonas = await share('jonas', 'listUser')
  const other = await act('CREATE_LIST', {}, { workspaceId, name: 'Other', resourceType: 'taskList' })
  const bring = (path = `lists/${listId}/files`) => upload(path, new File(['Plan'], 'plan.txt'))
  const [linked, attached, onceAttached, atHome, inView] = [
    await bring(),
    await bring(),
    await bring(),
    await bring('files'),
    await bring('files'),
  ]
  const addressOf = ({ shortId }: { shortId: string }) => `/api/v1/files/${shortId}`
  const say = (message: string) => act('CREATE_LIST_COMMENT', { listId: other.id, uuid: createUUID() }, { message })
  await say(addressOf(linked))
  await say(addressOf(onceAttached))
  const enrichments = [{ type: 'File', fileId: attached.id }] as never
  await act('CREATE_LIST_COMMENT', { listId: other.id, uuid: createUUID() }, { message: 'See', enrichments })
  const { uuid } = await addEntry('Plan')
  for (const ids of [[onceAttached.id], []])
    await act('UPDATE_LIST_ENTRY', { listId, uuid }, toValue(`${field('files').uuid}_files`, ids))
  await act('UPDATE_CURRENT_USER_SETTINGS', {}, {
    projectsDashboardWidgets: [{ settings: { text: addressOf(atHome) } }],
  } as never)
  const view = { listId, uuid: createUUID() }
  const settings = { text: addressOf(inView) }
  await act('CREATE_LIST_VIEW', view, { name: 'Start', type: viewTypes.WIDGETS, isPublic: true, settings })
  await act('DEPRECATE_LIST_VIEW', view, {})
  const tokens = { mara: signInSample(), jonas: jonas.token }

  const { database } = runtime
  database.prepare('DELETE FROM fileHolds WHERE fileId = ? AND released_at IS NOT NULL').run(onceAttached.id)
  database.exec(former)
  await stop()

  const now = await startServer({ data })
  const readers = async ({ id }: { id: number }) => {
    const opens = async ([name, token]: [string, string]) => {
      const headers = { authorization: `Bearer ${token}` }
      return (await fetch(`${now.url}/api/v1/files/${id}`, { headers })).status === 200 ? [name] : []
    }
    return (await Promise.all(Object.entries(tokens).map(opens))).flat().join(' ')
  }
  const files = { linked, attached, onceAttached, atHome, inView }
  const opened = await Promise.all(Object.entries(files).map(async ([name, file]) => [name, await readers(file)]))
  expect(Object.fromEntries(opened)).toEqual({
    linked: 'mara jonas',
    attached: 'mara',
    onceAttached: 'mara',
    atHome: 'mara',
    inView: 'mara',
  })
})
