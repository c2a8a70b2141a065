/**
 * What the server has of each document, as far as this device knows. What was typed here and is not confirmed lies in
 * the queue.
 *
 * Always true: an update waits in memory until the device has it, and is read from there meanwhile.
 */
import { isEqual } from 'es-toolkit'
import type { StoredDocument } from '#contract/documents'
import type { Collaborators } from '../interfaces'
import { inBackground } from '../sync/in-background'
import { oneAtATime } from '../sync/one-at-a-time'

export interface DocumentCopies {
  /** Its updates; none for one that was never here. */
  read(workspaceId: number): Promise<Uint8Array[]>
  getAll(): Promise<StoredDocument[]>
  /** It is read from here at once. Settles when the device has it. */
  keep(workspaceId: number, update: Uint8Array): Promise<void>
  remove(workspaceId: number): Promise<void>
}

export const loadLibrary = () => import('#shared/documents/content')

/** The record of a document that is made of these updates. One that can't be read is left out, and costs no other. */
export async function toDocument(
  workspaceId: number,
  updates: readonly Uint8Array[],
): Promise<{ document: StoredDocument; isWhole: boolean }> {
  const { openContent, isReadable, isEmpty } = await loadLibrary()
  const readable = updates.filter(isReadable)
  if (readable.length < updates.length) console.error(`Failed to update document with id: ${workspaceId}`)
  const opened = openContent(readable)
  const content = opened.encode()
  const isWhole = readable.length === updates.length && !opened.hasGaps()
  if (isEmpty(content)) return { document: { workspaceId }, isWhole }
  try {
    return { document: { workspaceId, content, ...opened.read() }, isWhole }
  } catch (error) {
    console.error(`Failed to index document with id: ${workspaceId}`, error)
    return { document: { workspaceId, content }, isWhole }
  }
}

const store = 'documents'

export function makeDocumentCopies({ inMemoryDb, command }: Collaborators): DocumentCopies {
  /** Of the person who works here. Where the browser keeps nothing, updates wait for ever. */
  let waiting = new Map<number, Uint8Array[]>()
  const passes = new Map<number, () => Promise<void>>()
  inMemoryDb.onChange(changes => {
    if (changes.some(({ resource, after }) => resource === 'CURRENT_USER' && !after)) waiting = new Map()
  })

  const isKept = () => inMemoryDb.initialLoad.then(inMemoryDb.isIndexedDBSupported)
  const findStored = async (workspaceId: number) =>
    (await isKept()) ? ((await inMemoryDb.device.get(store, workspaceId)) as StoredDocument | undefined) : undefined

  /** Lays in all that has come since the last pass. */
  async function merge(workspaceId: number): Promise<void> {
    const own = waiting
    const taken = own.get(workspaceId) ?? []
    if (!taken.length) return
    const stored = await findStored(workspaceId)
    const { document, isWhole } = await toDocument(workspaceId, [
      ...(stored?.content ? [stored.content] : []),
      ...taken,
    ])
    const isNew = !stored || !isEqual(stored.content, document.content)
    const canWrite = await isKept()
    if (own !== waiting || !own.has(workspaceId)) return
    if (canWrite && isNew) await inMemoryDb.device.write([{ store, key: workspaceId, value: document }])
    if (canWrite) own.set(workspaceId, own.get(workspaceId)?.slice(taken.length) ?? [])
    // Not again when the answer has changed nothing.
    if (!isWhole && isNew && canWrite) inBackground(() => command('sendDocumentStateVectors', undefined))
  }

  async function read(workspaceId: number): Promise<Uint8Array[]> {
    // First, since they go to the device meanwhile.
    const updates = waiting.get(workspaceId) ?? []
    const stored = await findStored(workspaceId)
    return stored ? [stored.content ?? (await loadLibrary()).emptyContent, ...updates] : updates
  }

  return {
    read,
    async getAll() {
      const ahead = [...waiting].filter(([, updates]) => updates.length).map(([workspaceId]) => workspaceId)
      const stored = (await isKept()) ? ((await inMemoryDb.device.getAll(store)) as StoredDocument[]) : []
      const merged = await Promise.all(ahead.map(async id => (await toDocument(id, await read(id))).document))
      return [...stored.filter(({ workspaceId }) => !ahead.includes(workspaceId)), ...merged]
    },
    keep(workspaceId, update) {
      waiting.set(workspaceId, [...(waiting.get(workspaceId) ?? []), update])
      const pass = passes.get(workspaceId) ?? oneAtATime(() => merge(workspaceId))
      passes.set(workspaceId, pass)
      return pass()
    },
    async remove(workspaceId) {
      waiting.delete(workspaceId)
      if (await isKept()) await inMemoryDb.device.write([{ store, key: workspaceId }])
    },
  }
}
