import { expect, test } from 'vitest'
import type { Needs } from '#client/core'
import { TavrikError } from '#shared/errors/errors'
import { makeListModelService } from './list-model-service'
import { makeWorkspaceModelService } from './workspace-model-service'

function open() {
  const sent: unknown[] = []
  const HttpService = {
    ask: async (...asked: unknown[]) => sent.push(asked),
    async fetch(url: string) {
      const { pathname, searchParams } = new URL(url, 'http://here')
      sent.push([pathname, ...[...searchParams].map(pair => pair.join('='))])
      return Response.json({ plain: 'Milk' })
    },
  }
  return { sent, lists: makeListModelService({ HttpService } as unknown as Needs<'HttpService'>) }
}

test('an export names lists key by key, its order as one text, and fills in what was not said', async () => {
  const { lists, sent } = open()
  const orderBy = [{ elementId: 3 }, { elementId: 5 }]
  await lists.exportList({
    listId: 7,
    exportFormat: 'csv',
    dateFormat: 'iso',
    elementOrder: [3, 5],
    hiddenElements: [],
    orderBy,
  })
  expect(sent).toEqual([
    expect.arrayContaining([
      '/api/v1/lists/7/export',
      'elementOrder=3',
      'elementOrder=5',
      `orderBy=${JSON.stringify(orderBy)}`,
      'delimiter=,',
      'quoted=false',
    ]),
  ])
  expect(String(sent)).not.toMatch(/hiddenElements|listId|filter/)
  expect(() => lists.exportList({ listId: 7, exportFormat: 'csv' } as never)).toThrow('dateFormat')
  expect(sent).toHaveLength(1)
})

test.each([
  ['pdf', expect.any(ArrayBuffer)],
  ['plain', 'Milk'],
  ['html', { plain: 'Milk' }],
])('the simple export as %s', async (exportFormat, expected) =>
  expect(await open().lists.exportListSimple({ listAllId: 7, exportFormat })).toEqual(expected),
)

test('a copy of a template is found again when the answer to its making got lost', async () => {
  const made = new Set<string>()
  const HttpService = {
    async ask(request: string, { uuid, listAllId }: Record<string, string>) {
      if (request.startsWith('GET')) return { uuid: listAllId }
      if (made.has(uuid as string)) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
      made.add(uuid as string)
      throw new TavrikError('NOT_AVAILABLE_OFFLINE')
    },
  }
  const lists = makeListModelService({ HttpService } as unknown as Needs<'HttpService'>)
  const copy = { listAllId: 7, workspaceAllId: 2, payload: { uuid: 'plan', name: 'Plan' } }
  expect(await lists.cloneListTemplate(copy)).toEqual({ uuid: 'plan' })
  expect([...made]).toEqual(['plan'])
})

test('the lists of a template are asked for under one uuid until somebody answers', async () => {
  const asked: unknown[] = []
  let isAnswered = false
  const HttpService = {
    async ask(_request: string, { uuid }: Record<string, string>) {
      asked.push(uuid)
      if (!isAnswered) throw new TavrikError('NOT_AVAILABLE_OFFLINE')
      return { lists: [] }
    },
  }
  const workspaces = makeWorkspaceModelService({ HttpService } as unknown as Needs<'HttpService'>)
  const copy = () =>
    workspaces.cloneAllListsOfWorkspaceToExistingWorkspace({ sourceWorkspaceAllId: 7, targetWorkspaceAllId: 2 })
  await expect(copy()).rejects.toMatchObject({ key: 'NOT_AVAILABLE_OFFLINE' })
  isAnswered = true
  await copy()
  expect([asked.length, new Set(asked).size]).toEqual([3, 1])
  await copy()
  expect(new Set(asked).size).toBe(2)
})

test('an update sends only what people change of a list', async () => {
  const { lists, sent } = open()
  await lists.updateList(7, { id: 8, visibility: 0, name: 'Plan' } as never)
  expect(sent).toEqual([['PUT lists/:listAllId', { name: 'Plan' }, { listAllId: 7 }]])
})
