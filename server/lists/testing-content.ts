/** The list of tasks for tests, with short ways to fill it. */
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import { heldLists } from '../entries/held-lists'
import { openList } from './testing'

export async function openContent(settings?: Parameters<typeof openList>[0]) {
  const opened = await openList(settings)
  const { runtime, field, listId, url } = opened
  const token = opened.signInSample()
  const act = runtime.actAs({ user: readAccount(runtime.database, (await opened.ask('GET auth/currentuser')).id) })
  const fetchAs = (bearer: string, path: string, options?: RequestInit) =>
    fetch(`${url}/api/v1/${path}`, { ...options, headers: { authorization: `Bearer ${bearer}` } })

  return {
    ...opened,
    act,
    fetchAs,
    /** Values by the role of the field and their key: `{ dueDate_date: … }`. */
    addEntry(title: string, given: Record<string, unknown> = {}): Promise<ListEntry> {
      const values = Object.entries({ title_text: title, ...given }).map(([key, value]) => [
        key.replace(/^[a-z]+(?=_)/i, role => field(role).uuid),
        value,
      ])
      return act('CREATE_LIST_ENTRY', { listId, uuid: createUUID() }, Object.fromEntries(values))
    },
    async upload<Answer = StoredFile>(path: string, file: File, fields: Record<string, string> = {}): Promise<Answer> {
      const body = new FormData()
      for (const [name, value] of Object.entries(fields)) body.set(name, value)
      body.set('file', file)
      return (await fetchAs(token, path, { method: 'POST', body })).json()
    },
    /** By their titles. */
    entriesOf: (id: number) =>
      Object.fromEntries(
        [...heldLists(runtime.database).open(id).values()].map(entry => [entry.displayString, entry]),
      ) as Record<string, ListEntry>,
  }
}
