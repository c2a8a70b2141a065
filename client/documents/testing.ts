import { Awareness } from 'y-protocols/awareness'
import type * as Y from 'yjs'
import { ObservableValue } from '#client/core'

/** A document that is there already, and that nobody else hears of. */
export function openAlone(doc: Y.Doc) {
  const awareness = new Awareness(doc)
  return {
    doc,
    awareness,
    whenLoaded: Promise.resolve(),
    hasError$: ObservableValue(false),
    initialLoadDone$: ObservableValue(true),
    destroy: () => awareness.destroy(),
  }
}
