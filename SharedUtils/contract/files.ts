/** Files that people bring along, and the addresses under which they lie. */
import { actions, commands, integer, loaders, requests, type } from '#contract/define'
import type { Stored } from '#contract/lists'
import { pickedFile, uploadToPlace } from '#contract/place-values'
import { anyJson, ids, optionalUuid, uuid } from '#contract/values'

export interface FormerFile {
  id: number
  uuid: string
  shortId: string
  copyOf?: FormerFile | undefined
}

/** A file that lies here, or a link to one that lies elsewhere: then it has a `provider`. */
export interface StoredFile extends Stored {
  id: number
  shortId: string
  fileName: string
  mimetype: string | null
  /** In bytes. */
  size: number | null
  provider: string | null
  /** Where a linked file lies. */
  fileUrl: string | null
  /** Of pictures, in pixels. */
  metadata: { width: number; height: number } | null
  listId: number | null
  workspaceId: number | null
  /** Who brought it. Nobody for a guest; older servers don't say. */
  broughtBy?: number | null
  userDisplayName: string | null
  /** The record that it had until somebody gave it a name that others are not to read. */
  copyOf?: FormerFile
  /** Where files of many places stand together: the entry that names this one, and its field. */
  listEntryUUID?: string | null
  elementId?: number | null
}

export const maxFileBytes = 512 * 1024 * 1024

const newFile = { uuid: optionalUuid, ...pickedFile } as const
const ofList = { resource: 'LIST', identifiers: { listId: integer }, result: type<StoredFile>() } as const

export const fileActions = actions({
  /** For what is no entry's and no workspace's: backgrounds, pictures. */
  UPLOAD_USER_FILE: { resource: 'CURRENT_USER', payload: newFile, result: type<StoredFile>() },
  UPLOAD_LIST_FILE: { ...ofList, payload: { ...uploadToPlace, ...pickedFile } },
  /** For a field of an entry that is not there yet. */
  UPLOAD_LIST_FILE_FOR_ELEMENT: { ...ofList, payload: { ...newFile, elementUUID: uuid } },
})

export const fileColumns = [
  'workspaceId',
  'listId',
  'userDisplayName',
  'type',
  'created_at',
  'fileName',
  'size',
] as const
export interface FileOrder {
  column: (typeof fileColumns)[number]
  direction: 'asc' | 'desc'
}
export interface FoundFiles {
  files: StoredFile[]
  total: number
}

const optionalIds = { ...ids, default: [] } as const
const isCount = (count: number) => Number.isInteger(count) && count >= 0
const isOrder = (order: Partial<FileOrder> | null) =>
  fileColumns.some(column => column === order?.column) && ['asc', 'desc'].includes(order?.direction ?? '')
/** The workspaces' own files, and those of the lists. */
const fileQuery = {
  workspaceIds: optionalIds,
  listIds: optionalIds,
  limit: { type: 'number', default: 1000, customCheck: isCount },
  skip: { type: 'number', default: 0, customCheck: isCount },
  /** Without it the newest come first. */
  orderBy: { type: ['array', 'null', 'absent'], items: { ...anyJson, customCheck: isOrder }, max: fileColumns.length },
  searchQuery: { type: ['string', 'absent'] },
} as const

/** Sent twice under one uuid, a file is stored once. */
const upload = { isUpload: true, body: { uuid: optionalUuid }, answer: type<StoredFile>() } as const

export const fileRequests = requests({
  'POST files': upload,
  'GET files/:fileAllId/model': { isOpenToGuests: true, answer: type<StoredFile>() },
  /** With `listId` it is taken out of that list only. */
  'DELETE files/:fileAllId': { query: { listId: { type: ['number', 'absent'] } }, answer: type<StoredFile>() },
  'POST lists/:listAllId/files': { ...upload, body: uploadToPlace, isOpenToGuests: true },
  'POST lists/:listAllId/elements/:elementAllId/files': { ...upload, isOpenToGuests: true },
  'GET lists/:listAllId/files/:fileAllId/model': { isOpenToGuests: true, answer: type<StoredFile>() },
  'POST users/me/files': { isOpenToGuests: true, body: fileQuery, answer: type<FoundFiles>() },
})

export const fileLoaders = loaders({
  LIST_FILE: { load: { identifiers: { listId: integer, id: integer }, result: type<StoredFile>() } },
  GLOBAL_FILES: { load: { params: fileQuery, result: type<FoundFiles>() } },
})

export const fileCommands = commands({
  loadWorkspaceFile: { params: { workspaceId: integer, fileId: integer }, result: type<StoredFile>() },
})

declare module '#contract/define' {
  interface Actions extends FileActions {}
  interface Requests extends FileRequests {}
  interface Commands extends FileCommands {}
  interface LoaderAreas {
    files: typeof fileLoaders
  }
}
type FileActions = typeof fileActions
type FileRequests = typeof fileRequests
type FileCommands = typeof fileCommands
