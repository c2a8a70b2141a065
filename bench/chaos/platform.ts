/** The server of one run: it can be stopped and started again where it was, and knows what it has carried out. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ListEntry } from '#contract/entries'
import type { FieldTypeName } from '#shared/elements/element-categories'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { createUUID } from '#shared/utils/random'
import { accounts } from '../../server/accounts'
import type { Cause } from '../../server/consequences'
import { consequences } from '../../server/core/acting'
import { readElements } from '../../server/elements/elements'
import type { Runtime } from '../../server/runtime'
import { start } from '../../server/server'

const names = ['mara', 'jonas'] as const

/**
 * Notes which write each committed change came from, by the server that made it. The server's own record of writes
 * can't tell of a repeat: it holds each once, whatever was carried out.
 */
const carriedOut = new WeakMap<Runtime, PlatformWrite[]>()
/** `changed`: the entries as they were then. */
export type PlatformWrite = Cause & { changed: readonly ListEntry[] }
consequences.push({
  tell({ runtime, changes, causeOf }) {
    for (const cause of new Set(changes.map(causeOf))) {
      const caused = changes.filter(change => causeOf(change) === cause)
      const changed = caused.flatMap(({ after }) =>
        (after as ListEntry | undefined)?.uuid ? [after as ListEntry] : [],
      )
      if (cause?.uuid) carriedOut.get(runtime)?.push({ ...cause, changed })
    }
  },
})

const actionOf = (write: string): string => write.split('/')[0] as string

/** One list with a text, a number, a checkbox and subtasks, which two people may change. */
export async function openPlatform(client: string) {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-chaos-'))
  let running = await start({ port: 0, data, client })
  const { port } = running
  /** The writes that changed something, in the order in which they were committed. */
  const writes: PlatformWrite[] = []
  carriedOut.set(running.runtime, writes)
  const url = `http://localhost:${port}`
  const people = names.map(name => ({ name, token: accounts(running.runtime).signInSample(name) }))

  const [mara, jonas] = people.map(({ token }) => accounts(running.runtime).findCaller(token)?.user)
  const act = running.runtime.actAs({ user: mara })
  const { id: workspaceId } = await act('CREATE_WORKSPACE', {}, { name: 'Team' })
  const { id } = await act(
    'CREATE_LIST',
    {},
    { name: 'Tasks', resourceType: 'taskList', workspaceId: workspaceId as number },
  )
  const listId = id as number
  await act('CREATE_LIST_ACCESS', { listId }, { uuid: createUUID(), userUUID: jonas?.uuid })
  const addField = async (name: FieldTypeName) => {
    const uuid = createUUID()
    await act('CREATE_LIST_ELEMENT', { listId, uuid }, { name, elementcategory: elementcategoriesByName[name].id })
    return uuid
  }
  const number = await addField('Number')
  const checked = await addField('Checkbox')
  const elements = readElements(running.runtime.database, listId)
  const fields = {
    text: `${elements[0]?.uuid}_text`,
    number: `${number}_number`,
    checked: `${checked}_checked`,
  } as const
  // No figures: titles that are written later hold some, and what two people write is joined by words.
  const entries = [...'ABCDE'].map(letter => ({ uuid: createUUID(), [fields.text]: `Task ${letter}` }))
  await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries })

  return {
    url,
    accounts: people,
    listId,
    fields,
    /** What changes of many entries, and moves in the tree, name. */
    elements: {
      numberId: elements.find(({ uuid }) => uuid === number)?.id as number,
      tree: elements.find(({ resourceRole }) => resourceRole === 'subtasks')?.uuid as string,
    },
    get faults() {
      return running.faults
    },
    async restart(): Promise<void> {
      await running.stop()
      running = await start({ port, data, client })
      carriedOut.set(running.runtime, writes)
    },
    /** The list as the server shows it to this person. */
    async show(token: string): Promise<ListEntry[]> {
      const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
      const body = JSON.stringify({ allowDeprecated: true, limit: 1000 })
      return (await fetch(`${url}/api/v1/lists/${listId}/entries/filter`, { method: 'POST', headers, body })).json()
    },
    /** An action may send several writes: they are its uuid with a number behind it. */
    writes,
    /** The actions that the server has, whether they changed anything or not. */
    known(): Set<string> {
      const rows = running.runtime.database.prepare('SELECT uuid FROM writes').all() as { uuid: string }[]
      return new Set(rows.map(({ uuid }) => actionOf(uuid)))
    },
    async close(): Promise<void> {
      await running.stop()
      rmSync(data, { recursive: true })
    },
  }
}
export type ChaosPlatform = Awaited<ReturnType<typeof openPlatform>>
