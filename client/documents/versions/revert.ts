/** Versions of a document, as the shared document knows them. */
import * as Y from 'yjs'
import { openDocument, textIn } from '#shared/documents/lines'

export const openSnapshot = (snapshot: Uint8Array): Y.Doc => openDocument([snapshot])

/**
 * Brings the text back to what it was, as one more change: the history stays, and what others write from now on stands
 * on top of it. The change names this function as its origin, by which the editor takes it back as a step of its own.
 */
export function revertTo(live: Y.Doc, snapshot: Uint8Array): void {
  const scratch = openSnapshot(snapshot)
  const before = Y.encodeStateVector(live)
  const since = Y.encodeStateAsUpdate(live, Y.encodeStateVector(scratch))
  const manager = new Y.UndoManager(textIn(scratch), {
    trackedOrigins: new Set([scratch.clientID]),
  })
  Y.applyUpdate(scratch, since, scratch.clientID)
  manager.undo()
  Y.applyUpdate(live, Y.encodeStateAsUpdate(scratch, before), revertTo)
  scratch.destroy()
}
