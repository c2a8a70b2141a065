/** The text of a workspace that is a document, which several people write at once, and its saved versions. */
import {
  actions,
  carries,
  commands,
  integer,
  largeBody,
  loaders,
  requests,
  resources,
  string,
  type,
} from '#contract/define'
import type { Stored } from '#contract/lists'
import { uuid } from '#contract/values'

/** Rich text as the editor holds it. */
export interface RichText {
  type: string
  attrs?: Record<string, unknown>
  marks?: { type: string; attrs?: unknown }[]
  text?: string
  content?: RichText[]
}

export interface StoredDocument {
  workspaceId: number
  /** The whole of it as one update; absent until somebody has written. */
  content?: Uint8Array
  json?: RichText
  text?: string
}

/** Updates can be applied in any order, and more than once. */
export interface DocumentUpdate {
  workspaceId: number
  update: Uint8Array
  /** The server has put words back: also whoever sent the rest lacks them. */
  hasWordsPutBack?: boolean
}

export interface DocumentVersion extends Stored {
  workspaceId: number
  /** Without one its time is shown. */
  name: string | null
  /** The whole document as one update. */
  snapshot: Uint8Array
  created_by: number | null
}
/** Actions travel as JSON: their bytes are written in base64. */
export type SentVersion = Omit<DocumentVersion, 'snapshot'> & { snapshot: string }

/** In bytes. The whole must fit into one message of the socket. */
export const maxDocumentBytes = 8 * 1024 * 1024

const ofDocument = { workspaceId: integer } as const
export const documentResources = resources({
  DOCUMENT_UPDATE: ofDocument,
  DOCUMENT_VERSIONS_PER_WORKSPACE: ofDocument,
  DOCUMENT_VERSION: { ...ofDocument, uuid },
})

const bytes = { type: 'object', customCheck: (given: object) => given instanceof Uint8Array } as const
export const documentUpdate = { ...ofDocument, update: bytes } as const
export const documentStateVector = { ...ofDocument, stateVector: bytes } as const

const isShort = (name?: string | null) => !name || name.length <= 1000
const ofVersion = { resource: 'DOCUMENT_VERSION', result: type<DocumentVersion>() } as const

export const documentActions = actions({
  /** Pages ask `updateDocument`, which joins what is typed until it can be sent. */
  UPDATE_DOCUMENT: { resource: 'DOCUMENT_UPDATE', payload: { update: string }, result: type<null>() },
  CREATE_DOCUMENT_VERSION: {
    ...ofVersion,
    payload: { snapshot: string, name: { type: ['string', 'null', 'absent'], customCheck: isShort } },
  },
  UPDATE_DOCUMENT_VERSION: { ...ofVersion, payload: { name: { type: ['string', 'null'], customCheck: isShort } } },
  DEPRECATE_DOCUMENT_VERSION: { ...ofVersion, payload: {} },
})

export const documentRequests = requests({
  /** Both in MessagePack. */
  'GET documents/:workspaceId': { answer: type<{ content: Uint8Array }>() },
  'GET documents/:workspaceId/versions': { answer: type<DocumentVersion[]>() },
  'PUT documents/:workspaceId': { ...largeBody, ...carries(documentActions.UPDATE_DOCUMENT) },
  'POST documents/:workspaceId/versions/:uuid': {
    ...largeBody,
    body: documentActions.CREATE_DOCUMENT_VERSION.payload,
    answer: type<SentVersion>(),
  },
  'PUT documents/:workspaceId/versions/:uuid': {
    body: documentActions.UPDATE_DOCUMENT_VERSION.payload,
    answer: type<SentVersion>(),
  },
  'DELETE documents/:workspaceId/versions/:uuid': { answer: type<SentVersion>() },
})

export const documentLoaders = loaders({
  /** The newest first. Needs a connection. */
  DOCUMENT_VERSIONS_PER_WORKSPACE: { load: { result: type<DocumentVersion[]>() } },
})

export const documentCommands = commands({
  /** With what is not sent yet. One that was never here needs a connection. */
  getDocument: { params: ofDocument, result: type<StoredDocument>() },
  /** All that this device has. */
  getDocuments: { result: type<StoredDocument[]>() },
  /** What `userUuid` wrote, who may have left meanwhile. Settles when it is safe on this device. */
  updateDocument: { params: { ...documentUpdate, userUuid: { type: ['string', 'absent'] } }, result: type<null>() },
  /** Where the person's caret is. Without a connection nobody is told, nor later. */
  broadcastAwarenessUpdate: { params: documentUpdate, result: type<null>() },

  syncDocuments: { result: type<null>() },
  syncWorkspacesWithListsAndDocuments: { result: type<null>() },
  sendDocumentStateVectors: { result: type<null>() },
  receiveDocumentStateVectors: { params: { stateVectors: { type: 'array' } }, result: type<null>() },
  /** What the server sent. */
  updateLocalDocument: { params: documentUpdate, result: type<null>() },
  pushDocumentUpdate: { params: documentUpdate, result: type<null>() },
})

declare module '#contract/define' {
  interface Resources {
    /** The store holds none of these three in memory. */
    DOCUMENT_UPDATE: DocumentUpdate
    DOCUMENT_VERSIONS_PER_WORKSPACE: readonly DocumentVersion[]
    DOCUMENT_VERSION: DocumentVersion
  }
  interface ResourceIdentifiers extends DocumentResources {}
  interface Actions extends DocumentActions {}
  interface Requests extends DocumentRequests {}
  interface Commands extends DocumentCommands {}
  interface LoaderAreas {
    documents: typeof documentLoaders
  }
}
declare module '#contract/socket' {
  interface Pushes {
    documentVersion: { data: DocumentVersion }
  }
}
type DocumentResources = typeof documentResources
type DocumentActions = typeof documentActions
type DocumentRequests = typeof documentRequests
type DocumentCommands = typeof documentCommands
