/**
 * The documents in use here, kept open: what the server has of them, and all that still waits to be sent. So a keystroke
 * costs the same in a long text as in a short one.
 *
 * Always true: such a copy holds nothing that was refused or dropped. It is thrown away instead.
 */
import type { PayloadOf } from '#contract/define'
import type { StoredDocument } from '#contract/documents'
import type { QueuedAction } from '#contract/store'
import { fromBase64 } from '#shared/documents/base64'
import type { OpenContent } from '#shared/documents/content'
import type { Collaborators } from '../interfaces'
import { inBackground } from '../sync/in-background'
import { loadLibrary } from './copies'

export interface OpenDocuments {
  /** Answers with nothing for one that was never here. */
  find(workspaceId: number): Promise<OpenContent | undefined>
  /** Also begins one that was never here. */
  open(workspaceId: number): Promise<OpenContent>
  /** It holds what it should not, and is made anew when it is needed again. */
  forget(workspaceId: number): void
  getQueued(workspaceId: number): QueuedAction[]
  /** Settles when the first one is asked for. */
  whenNeeded: Promise<void>
  /**
   * Not in the queue yet. What it could not take, on a full disk say, goes with the next keystroke, which builds on it.
   */
  typed: TypedUpdates
}
interface TypedUpdates {
  add(workspaceId: number, update: Uint8Array): void
  get(workspaceId: number): readonly Uint8Array[]
  getIds(): number[]
  remove(workspaceId: number, updates: readonly Uint8Array[]): void
}

/** They are large. */
const maxOpen = 4

const numberIn = (key: string) => Number(key.split(' ')[1])

const isOfDocument = ({ action }: QueuedAction) => action === 'UPDATE_DOCUMENT'
const idOf = ({ identifiers }: QueuedAction) => (identifiers as { workspaceId: number }).workspaceId
export const updateOf = ({ payload }: QueuedAction): Uint8Array =>
  fromBase64((payload as unknown as PayloadOf<'UPDATE_DOCUMENT'>).update)

/** The record of a document. */
export function recordOf(workspaceId: number, opened: OpenContent, isEmpty: (update: Uint8Array) => boolean) {
  const content = opened.encode()
  if (isEmpty(content)) return { workspaceId }
  try {
    return { workspaceId, content, ...opened.read() } satisfies StoredDocument
  } catch (error) {
    console.error(`Failed to index document with id: ${workspaceId}`, error)
    return { workspaceId, content }
  }
}

/** At once for whoever opens a document. Else they give way to the screen that is opening: their library is large. */
export const whenCopiesMatter = ({
  afterHeadStart,
  openDocuments,
}: Pick<Collaborators, 'afterHeadStart' | 'openDocuments'>): Promise<void> =>
  Promise.race([afterHeadStart(), openDocuments.whenNeeded])

export function makeOpenDocuments(collaborators: Collaborators): OpenDocuments {
  const { inMemoryDb, optimisticState, documentCopies, command, emitEvent } = collaborators
  const all = new Map<number, Promise<OpenContent | undefined>>()
  let noteNeeded = () => {}
  const whenNeeded = new Promise<void>(resolve => {
    noteNeeded = resolve
  })
  const typedBy = new Map<string, readonly Uint8Array[]>()
  const keyOf = (workspaceId: number) => `${inMemoryDb.getData().get('CURRENT_USER', {})?.id} ${workspaceId}`
  const typed: TypedUpdates = {
    add: (workspaceId, update) => void typedBy.set(keyOf(workspaceId), [...typed.get(workspaceId), update]),
    get: workspaceId => typedBy.get(keyOf(workspaceId)) ?? [],
    getIds: () => [...typedBy.keys()].flatMap(key => (key === keyOf(numberIn(key)) ? numberIn(key) : [])),
    remove(workspaceId, updates) {
      const left = typed.get(workspaceId).filter(update => !updates.includes(update))
      if (left.length) typedBy.set(keyOf(workspaceId), left)
      else typedBy.delete(keyOf(workspaceId))
    },
  }
  inMemoryDb.onChange(changes => {
    if (changes.some(({ resource }) => resource === 'CURRENT_USER')) {
      const ids = changes.flatMap(({ before, after }) => [before, after].map(user => (user as { id?: number })?.id))
      if (ids[0] !== ids[1]) all.clear()
    }
  })

  /** By uuid: what may still be refused or dropped. */
  const queued = new Map<string, QueuedAction>()
  const note = (actions: readonly QueuedAction[]) => {
    for (const action of actions.filter(isOfDocument)) {
      const isNew = !queued.has(action.uuid)
      queued.set(action.uuid, action)
      // What an editor wrote is here already.
      if (isNew) inBackground(async () => (await all.get(idOf(action)))?.add(updateOf(action)))
    }
  }
  note(optimisticState.getQueue())
  optimisticState.onQueueChange(({ set = [], removed = [] }) => {
    note(set)
    for (const uuid of removed) {
      const action = queued.get(uuid)
      queued.delete(uuid)
      // One that leaves without an error was saved.
      if (!action?.error) continue
      all.delete(idOf(action))
      typed.remove(idOf(action), typed.get(idOf(action)))
      emitEvent({ name: 'legacyEvent', args: [`tavrik-document-reset-${idOf(action)}`] })
    }
  })
  const getQueued = (workspaceId: number) =>
    optimisticState.getQueue().filter(action => isOfDocument(action) && idOf(action) === workspaceId)

  async function read(workspaceId: number): Promise<OpenContent | undefined> {
    const { openContent, isReadable: canRead } = await loadLibrary()
    // In the order in which an update goes from one place to the next: so it is found in one of them.
    const unsent = [...typed.get(workspaceId), ...getQueued(workspaceId).map(updateOf)]
    const updates = [...(await documentCopies.read(workspaceId)), ...unsent]
    if (!updates.length) return undefined
    const readable = updates.filter(canRead)
    const opened = openContent(readable)
    if (opened.isFormer()) return undefined
    const isReadable = readable.length === updates.length
    if (!isReadable) console.error(`Failed to update document with id: ${workspaceId}`)
    if (!isReadable || opened.hasGaps()) inBackground(() => command('sendDocumentStateVectors', undefined))
    return opened
  }

  function find(workspaceId: number): Promise<OpenContent | undefined> {
    noteNeeded()
    const opened = all.get(workspaceId) ?? read(workspaceId)
    all.delete(workspaceId)
    all.set(workspaceId, opened)
    const isOurs = () => all.get(workspaceId) === opened
    opened.then(
      found => found || (isOurs() && all.delete(workspaceId)),
      () => isOurs() && all.delete(workspaceId),
    )
    if (all.size > maxOpen) all.delete(all.keys().next().value as number)
    return opened
  }

  return {
    find,
    async open(workspaceId) {
      const found = await find(workspaceId)
      if (found) return found
      const { openContent } = await loadLibrary()
      // Somebody else may have begun it meanwhile.
      const other = await all.get(workspaceId)
      if (other) return other
      const opened = openContent([])
      all.set(workspaceId, Promise.resolve(opened))
      return opened
    },
    forget: workspaceId => void all.delete(workspaceId),
    getQueued,
    whenNeeded,
    typed,
  }
}
