/** A list so long that the reader's thread answers, beside what the main thread would say. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Worker } from 'node:worker_threads'
import { decode } from '@msgpack/msgpack'
import { range } from 'es-toolkit'
import { expect, onTestFinished, test } from 'vitest'
import { checked } from '#contract/check'
import { findRequest } from '#contract/define'
import { toValue } from '#shared/entries/rules'
import type { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'
import { answers } from './answers'
import type { ReadCall } from './question'

async function openLongList() {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-reader-'))
  const threads: Worker[] = []
  const note = (thread: Worker) => threads.push(thread)
  process.on('worker', note)
  // Runs after the server has stopped.
  onTestFinished(() => {
    process.off('worker', note)
    rmSync(data, { recursive: true })
    expect(threads.filter(({ threadId }) => threadId !== -1)).toEqual([])
  })
  const opened = await openList({ data })
  const { ask, list, field, stages } = opened
  const entries = range(10_010).map(number => ({
    uuid: createUUID(),
    ...toValue(`${field('title').uuid}_text`, `Task ${(number * 7919) % 1000}`),
    ...toValue(`${field('notes').uuid}_text`, 'secret'),
    ...toValue(`${field('stage').uuid}_categories`, [stages[number % 3] as number]),
    ...toValue(`${field('dueDate').uuid}_date`, `2031-03-${10 + (number % 19)}`),
  }))
  const count = () => ask('POST lists/:listAllId/entries/filter/total', {}, list)
  await ask('POST lists/:listAllId/entries-bulk', entries.slice(0, 10_000), list)
  expect([await count(), threads]).toEqual([{ total: 10_000, filteredTotal: 10_000 }, []])
  await ask('POST lists/:listAllId/entries-bulk', entries.slice(10_000), list)
  return { ...opened, threads, count, uuids: entries.map(({ uuid }) => uuid) }
}

test('after each kind of change the thread answers as the main one would, to each by his rights', async () => {
  const { ask, list, listId, field, stages, uuids, share, signIn, signInSample, people, runtime, faults, threads } =
    await openLongList()
  const title = field('title')
  const stage = field('stage')
  const notes = field('notes')
  const inStage = (id: number) => ({
    AND: { TERMS: [{ elementId: stage.id, filterCategories: [id], modus: 'contains' }] },
  })
  const jonas = await share('jonas', 'listUser', {
    entryRestrictions: { filter: inStage(stages[0]) },
    elementRestrictions: { mode: 'denyList', elementIds: [notes.id] },
  })
  const tokens = [signInSample(), jonas.token]
  const days = { dateFrom: '2031-03-10T00:00:00Z', dateTo: '2031-03-10T23:00:00Z', limitPerDay: 2 }
  const questions: [string, object?][] = [
    [
      'POST lists/:listAllId/entries/filter',
      { orderBy: { elementId: title.id, direction: 'asc' }, limit: 20, allowDeprecated: true },
    ],
    ['POST lists/:listAllId/entries/filter/total', { filter: inStage(stages[2]) }],
    ['POST lists/:listAllId/entries/filter/kanban', { elementIdX: stage.id, limitPerCategory: 3 }],
    ['POST lists/:listAllId/entries/filter/kanban', { elementIdX: notes.id }],
    ['POST lists/:listAllId/entries/sync', { limit: 5 }],
    ['GET lists/:listAllId/statistics'],
    ['POST users/me/entries', { sources: [{ listId }], query: 'secret', limit: 5 }],
    ['POST users/me/entries/calendar', { sources: [{ listId, dateElementId: field('dueDate').id }], ...days }],
  ]
  async function answerHere(token: string, name: string, given?: object) {
    const caller = people.findCaller(token) ?? {}
    const description = findRequest(name)
    try {
      const body = description?.body && checked(given, description.body)
      const question = {
        database: runtime.database,
        caller,
        user: caller.user,
        path: list,
        query: {},
        body,
        appType: '',
      }
      return JSON.parse(JSON.stringify(await answers[name]?.(question as unknown as ReadCall)))
    } catch (error) {
      return { error: (error as TavrikError).toRecord() }
    }
  }

  const first = { ...list, entryAllId: uuids[0] as string }
  const rename = (text: string) =>
    ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${title.uuid}_text`, text), first)
  const access = { ...list, accessAllId: jonas.accessUuid }
  const categories = stage.elementData?.predefinedCategories?.map(category => ({
    ...category,
    name: `${category.name}!`,
  }))
  const changes: Record<string, () => Promise<unknown>> = {
    'a title': () => rename('A first one'),
    'a title that could not be saved': async () => {
      faults.failNextCommit()
      expect(await rename('Lost')).toHaveProperty('error')
    },
    'a new entry': () => ask('POST lists/:listAllId/entries', toValue(`${title.uuid}_text`, 'A new one'), list),
    'an archived entry': () => ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, first),
    'a deleted entry': () => ask('DELETE lists/:listAllId/deprecated-entries/:entryAllId', first),
    "a person's name": () => ask('PUT users/me', { fullname: 'Mara Renamed' }),
    'the names of categories': () =>
      ask(
        'PUT lists/:listAllId/elements/:elementAllId',
        { elementData: { predefinedCategories: categories } },
        { ...list, elementAllId: stage.uuid },
      ),
    'other restrictions': () =>
      ask('PUT lists/:listAllId/accesses/:accessAllId', { entryRestrictions: { filter: inStage(stages[1]) } }, access),
    'the end of an access': () => ask('DELETE lists/:listAllId/accesses/:accessAllId', access),
  }
  for (const [change, make] of Object.entries(changes)) {
    expect((await make()) ?? {}, change).not.toHaveProperty('error')
    for (const token of tokens) {
      for (const [name, body] of questions) {
        const answered = await (signIn(token) as (...asked: unknown[]) => Promise<unknown>)(
          name,
          ...(body ? [body, list] : [list]),
        )
        expect(answered, `${name} after ${change}`).toEqual(await answerHere(token, name, body))
        if (token !== tokens[0]) expect(JSON.stringify(answered)).not.toContain('secret')
      }
    }
  }
  expect(threads).toHaveLength(1)
})

test('a thread that crashes fails what it was asked; the next one gives each its own answer, in the format asked for', async () => {
  const { url, listId, uuids, signInSample, count, threads } = await openLongList()
  process.once('worker', thread => thread.terminate())
  expect(await count()).toMatchObject({ error: { code: 'S1' } })

  const askFor = async (skip: number) => {
    const accept = skip % 2 ? 'application/msgpack' : 'application/json'
    const headers = { authorization: `Bearer ${signInSample()}`, accept }
    const response = await fetch(`${url}/api/v1/lists/${listId}/entries/filter`, {
      method: 'POST',
      headers,
      body: JSON.stringify({ skip, limit: 1 }),
    })
    return skip % 2 ? decode(await response.arrayBuffer()) : response.json()
  }
  expect(await Promise.all(range(6).map(askFor))).toMatchObject(uuids.slice(0, 6).map(uuid => [{ uuid }]))
  expect(threads).toHaveLength(2)
})
