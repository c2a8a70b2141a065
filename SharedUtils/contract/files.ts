/** Files that people bring along, and the addresses under which they lie. */
import { type AllId, actions, requests, type } from '#contract/define'
import type { Stored } from '#contract/lists'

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
  /** Who brought it. */
  userDisplayName: string | null
}

export const largestFile = 512 * 1024 * 1024

/**
 * The page's address of a file. `?dl=true` downloads it, `/convert?w=…&h=…` scales a picture to these pixels. Pictures in
 * a page bear no header, so the token's cookie lets them in.
 */
export const filePath = (fileAllId: AllId): string => `/api/v1/files/${encodeURIComponent(fileAllId)}`

const optionalUuid = {
  type: ['string', 'absent'],
  customCheck: (uuid?: string) => uuid === undefined || /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(uuid),
} as const

export const fileActions = actions({
  /** For what is no entry's and no workspace's: backgrounds, pictures. */
  UPLOAD_USER_FILE: { resource: 'CURRENT_USER', identifiers: {}, payload: { uuid: optionalUuid, file: { type: 'object' } }, result: type<StoredFile>() },
})

export const fileRequests = requests({
  /** Sent twice under one uuid, a file is stored once. */
  'POST files': { isUpload: true, body: { uuid: optionalUuid }, answer: type<StoredFile>() },
  'GET files/:fileAllId/model': { isOpenToGuests: true, answer: type<StoredFile>() },
  'DELETE files/:fileAllId': { answer: type<StoredFile>() },
})

declare module '#contract/define' {
  interface Actions extends FileActions {}
  interface Requests extends FileRequests {}
}
type FileActions = typeof fileActions
type FileRequests = typeof fileRequests
