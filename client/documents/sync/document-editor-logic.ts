/**
 * `DocumentEditorLogic`: one open document and who else is in it. What people write here goes to the store, and what the
 * store hears comes back. Knows nothing of the editor.
 *
 * Always true: nothing that came from the store is handed back to it, so opening a document writes nothing.
 */
import { Awareness, applyAwarenessUpdate, encodeAwarenessUpdate, removeAwarenessStates } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { type Needs, type Observable, ObservableValue, Scope, text } from '#client/core'
import { whenComposed } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { openDocument } from '#shared/documents/lines'
import { TavrikError } from '#shared/errors/errors'
import { changesLineBefore } from '../schema/places'
import { readNativeCaret } from './native-caret'

const origins = {
  sockets: 'sockets',
  connectionClosed: 'connection closed',
  windowUnload: 'window unload',
  /** What the store had when the document was opened. */
  stored: 'stored',
} as const

export interface SyncedDocument {
  doc: Y.Doc
  awareness: Awareness
  hasError$: Observable<boolean>
  initialLoadDone$: Observable<boolean>
  /** Rejects with the reason when the document can't be loaded. */
  whenLoaded: Promise<void>
  destroy(): void
}

interface Input {
  workspace: Pick<Workspace, 'id'>
  /** Whoever only reads sends nothing of the text. */
  canEdit: () => boolean
}

type Dependencies = Needs<'TavrikStore' | 'ApplicationEventBus' | 'ToastService'>

export function DocumentEditorLogic(
  { TavrikStore, ApplicationEventBus, ToastService }: Dependencies,
  { workspace, canEdit }: Input,
): SyncedDocument {
  const workspaceId = workspace.id
  const scope = new Scope('document')
  const doc = openDocument([], origins.stored)
  const awareness = new Awareness(doc)
  const hasError$ = ObservableValue(false)
  const initialLoadDone$ = ObservableValue(false)

  async function open(): Promise<void> {
    try {
      const { content } = await TavrikStore.getDocument({ workspaceId })
      if (scope.isEnded) return
      if (content) Y.applyUpdate(doc, content, origins.stored)
      initialLoadDone$.setValue(true)
    } catch (error) {
      hasError$.setValue(true)
      throw error
    }
  }
  const whenLoaded = open()
  whenLoaded.catch(() => {})

  // ---- What is written here
  async function send(update: Uint8Array): Promise<void> {
    try {
      await TavrikStore.updateDocument({ workspaceId, update })
    } catch (error) {
      // The store keeps it for as long as the page is open, and says itself when the device is full.
      ToastService.error(text('DOCUMENT.NOT_SAVED'), {
        message: TavrikError.from(error).key === 'API_VALIDATION_FAILED' ? '' : text('DOCUMENT.SAVED_WITH_NEXT'),
        uniqueKey: 'document-not-saved',
      })
    }
  }
  const isOurs = (origin: unknown) => origin !== origins.sockets && origin !== origins.stored
  doc.on('update', (update: Uint8Array, origin: unknown) => {
    if (isOurs(origin) && canEdit()) void send(update)
  })

  // ---- Who is here
  const broadcast = (clientIds: readonly number[]) =>
    void TavrikStore.broadcastAwarenessUpdate({
      workspaceId,
      update: encodeAwarenessUpdate(awareness, [...clientIds]),
    })
  /** Everybody speaks for themselves only. */
  const tellPresence = () => {
    if (awareness.getLocalState()) broadcast([doc.clientID])
  }
  interface Changed {
    added: number[]
    updated: number[]
    removed: number[]
  }
  awareness.on('update', ({ added, updated, removed }: Changed, origin: unknown) => {
    // Whoever is new here learns at once who was there before.
    if (origin === origins.sockets && added.length) tellPresence()
    const own = [...added, ...updated, ...removed].filter(id => id === doc.clientID)
    if (origin !== origins.sockets && own.length) broadcast(own)
  })

  // ---- What comes from elsewhere
  let wasOnline = TavrikStore.getConnection().onLine
  /** What comes while the page is busy is shown at once: drawing a long text takes a while. */
  let heard: Uint8Array[] = []
  function takeIn(): void {
    if (!heard.length || scope.isEnded) return
    const update = Y.mergeUpdates(heard)
    heard = []
    readNativeCaret()
    Y.applyUpdate(doc, update, origins.sockets)
  }
  /** A word that an input method is composing would stand there twice where what is before it in its line changes. */
  function takeInSoon(): void {
    whenComposed(takeIn)
    const place = awareness.getLocalState()?.cursor?.head
    if (heard.length && !changesLineBefore(doc, place, Y.mergeUpdates(heard))) takeIn()
  }
  scope.own(
    ApplicationEventBus.on(`tavrik-document-update-${workspaceId}`, ({ update }) => {
      if (heard.push(update) === 1) scope.after(0, takeInSoon)
    }),
  )
  scope.own(
    ApplicationEventBus.on(`tavrik-awareness-update-${workspaceId}`, ({ update }) =>
      applyAwarenessUpdate(awareness, update, origins.sockets),
    ),
  )
  tellPresence()

  // Not before the page really goes: whoever stays after the browser's question is still here.
  scope.listen(window, 'pagehide', () => removeAwarenessStates(awareness, [doc.clientID], origins.windowUnload))
  scope.own(
    TavrikStore.onConnectionChanged(({ onLine }) => {
      const others = [...awareness.getStates().keys()].filter(id => id !== doc.clientID)
      if (wasOnline && !onLine) removeAwarenessStates(awareness, others, origins.connectionClosed)
      if (!wasOnline && onLine) tellPresence()
      wasOnline = onLine
    }),
  )

  return {
    doc,
    awareness,
    hasError$: hasError$.readOnly(),
    initialLoadDone$: initialLoadDone$.readOnly(),
    whenLoaded,
    destroy() {
      if (scope.isEnded) return
      awareness.destroy()
      scope.end()
      doc.destroy()
    },
  }
}
