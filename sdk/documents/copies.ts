/**
 * What the server has of each document, as far as this device knows. What was typed here and is not confirmed lies in
 * the queue.
 *
 * On the device each document has one record, and behind it the updates that came since, so that a keystroke writes no
 * more than itself. Now and then they are joined.
 *
 * Always true: an update waits in memory until the device has it, and is read from there meanwhile.
 */
import type { StoredDocument } from '#contract/documents'
import type { Collaborators } from '../interfaces'
import type { DatabaseWrite } from '../storage/offline-database'
import { oneAtATime } from '../sync/one-at-a-time'

export interface DocumentCopies {
  /** Its updates; none for one that was never here. */
  read(workspaceId: number): Promise<Uint8Array[]>
  /** Those that lie here. */
  getIds(): Promise<number[]>
  /** It is read from here at once. Settles when the device has it. */
  keep(workspaceId: number, update: Uint8Array): Promise<void>
  remove(workspaceId: number): Promise<void>
}

export const loadLibrary = () => import('#shared/documents/content')

/** Lies under the key `[of, number]`. */
interface LaterUpdate {
  of: number
  number: number
  update: Uint8Array
}

const store = 'documents'
/** Of a document, behind its record. */
const maxUpdates = 100

export function makeDocumentCopies({ inMemoryDb }: Collaborators): DocumentCopies {
  const { device } = inMemoryDb
  /** Of the person who works here. Where the browser keeps nothing, updates wait for ever. */
  let waiting = new Map<number, Uint8Array[]>()
  /**
   * How many updates lie behind a record, once that is known: so that a keystroke reads no long text. True as long as
   * the device was not cleared.
   */
  const lying = new Map<number, { updates: number; generation: number }>()
  const passes = new Map<number, () => Promise<void>>()
  inMemoryDb.onChange(changes => {
    if (changes.some(({ resource, after }) => resource === 'CURRENT_USER' && !after)) waiting = new Map()
  })

  const isKept = () => inMemoryDb.initialLoad.then(inMemoryDb.isIndexedDBSupported)
  const findRecord = async (workspaceId: number) => (await device.get(store, workspaceId)) as StoredDocument | undefined
  const findLater = async (workspaceId: number) =>
    ((await device.getAll(store, workspaceId)) as (StoredDocument | LaterUpdate)[]).filter(record => 'of' in record)

  /** Writes all that has come since the last pass. */
  async function write(workspaceId: number): Promise<void> {
    const own = waiting
    const taken = own.get(workspaceId) ?? []
    if (!taken.length || !(await isKept())) return
    const { joinUpdates, isReadable, emptyContent } = await loadLibrary()
    const update = joinUpdates(taken)

    async function join(): Promise<DatabaseWrite[]> {
      const [record, later] = await Promise.all([findRecord(workspaceId), findLater(workspaceId)])
      // One that can't be read is left out, and costs no other.
      const all = [record?.content ?? emptyContent, ...later.map(each => each.update), update].filter(isReadable)
      return [
        { store, without: workspaceId },
        { store, key: workspaceId, value: { workspaceId, content: joinUpdates(all) } satisfies StoredDocument },
      ]
    }
    const generation = inMemoryDb.getGeneration()
    const known = lying.get(workspaceId)
    const number = known?.generation === generation && known.updates < maxUpdates ? known.updates + 1 : 0
    const writes: DatabaseWrite[] = number
      ? [{ store, key: [workspaceId, number], value: { of: workspaceId, number, update } }]
      : await join()
    if (own !== waiting || !own.has(workspaceId)) return
    await device.write(writes)
    // It may have been removed meanwhile.
    if (own.has(workspaceId)) lying.set(workspaceId, { updates: number, generation })
    own.set(workspaceId, own.get(workspaceId)?.slice(taken.length) ?? [])
  }

  return {
    async read(workspaceId) {
      // First, since they go to the device meanwhile.
      const updates = waiting.get(workspaceId) ?? []
      if (!(await isKept())) return updates
      const [record, later] = await Promise.all([findRecord(workspaceId), findLater(workspaceId)])
      if (!record) return updates
      return [record.content ?? (await loadLibrary()).emptyContent, ...later.map(each => each.update), ...updates]
    },
    async getIds() {
      const records = (await isKept()) ? ((await device.getAll(store)) as (StoredDocument | LaterUpdate)[]) : []
      const ids = records.map(record => ('of' in record ? record.of : record.workspaceId))
      return [...new Set([...ids, ...[...waiting].flatMap(([id, updates]) => (updates.length ? [id] : []))])]
    },
    keep(workspaceId, update) {
      waiting.set(workspaceId, [...(waiting.get(workspaceId) ?? []), update])
      const pass = passes.get(workspaceId) ?? oneAtATime(() => write(workspaceId))
      passes.set(workspaceId, pass)
      return pass()
    },
    async remove(workspaceId) {
      waiting.delete(workspaceId)
      lying.delete(workspaceId)
      if (await isKept())
        await device.write([
          { store, key: workspaceId },
          { store, without: workspaceId },
        ])
    },
  }
}
