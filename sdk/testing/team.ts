/** Mara works in the store, as her screens do. Jonas and everybody else ask the server. */
import { vi } from 'vitest'
import type { EntryValues, ListEntry } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openList } from '../../server/lists/testing'
import type { AnyAction } from '../interfaces'
import { openPerson } from './people'

export async function openTeam() {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const opened = await openList()
  const { listId, list, ask, field } = opened
  const jonas = await opened.share('jonas', 'listAdmin')
  const mara = await openPerson(opened, opened.signInSample())
  const title = `${field('title').uuid}_text` as const
  // Dispatches under a new uuid and returns it, so that undo can name the action. catchUp also
  // goes on when a queued action has an error, so getting the uuid does not mean that the server
  // accepted it.
  async function act(action: AnyAction): Promise<string> {
    const uuid = createUUID()
    await mara.optimisticState.dispatch({ ...action, uuid } as never)
    await mara.catchUp()
    return uuid
  }
  return {
    ...opened,
    mara,
    jonas,
    title,
    act,
    update: (uuid: string, payload: object) =>
      act({ action: 'UPDATE_LIST_ENTRY', identifiers: { listId, uuid }, payload } as AnyAction),
    create: async (name: string): Promise<[entry: string, action: string]> => {
      // The entry's uuid is chosen here and is not the action's; the pair returns both, the
      // entry's first.
      const uuid = createUUID()
      return [
        uuid,
        await act({ action: 'CREATE_LIST_ENTRY', identifiers: { listId, uuid }, payload: toValue(title, name) }),
      ]
    },
    /** Answers with the file's id. */
    async attach(uuid: string): Promise<number> {
      const body = new FormData()
      body.set('file', new File(['10 tables'], 'List.txt', { type: 'text/plain' }))
      const address = `${opened.url}/api/v1/lists/${listId}/entries/${uuid}/elements/${field('files').uuid}/files`
      // No content type is set: fetch derives it from the FormData, with the boundary that the
      // server needs to split the body.
      const headers = { authorization: `Bearer ${opened.signInSample()}` }
      return (await (await fetch(address, { method: 'POST', headers, body })).json()).id
    },
    // Goes to the server directly and does not wait for Mara's store, so a test calls mara.catchUp
    // before expecting the change there.
    byJonas: (uuid: string, values: EntryValues) =>
      jonas.ask('PUT lists/:listAllId/entries/:entryAllId', values, { ...list, entryAllId: uuid }),
    async undo(action: string): Promise<void> {
      await mara.optimisticState.revertAction({ uuid: action })
      await mara.catchUp()
    },
    // Reads what the server holds, whereas mara.find reads the optimistic state of her own store.
    read: (uuid: string): Promise<ListEntry> =>
      ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: uuid }),
    told: () => mara.events.flatMap(event => (event.name === 'workerError' ? event.workerErrorType : [])),
  }
}
