/** Files that entries hold in their Files fields. */
import { based } from '#contract/base'
import { actions, integer, requests, type } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import { fileRequests, type StoredFile } from '#contract/files'
import type { Renamed } from '#contract/lists'
import { anyJson, optionalUuid, uuid } from '#contract/values'

const ofEntry = { isOpenToGuests: true, resource: 'LIST_ENTRY', result: type<ListEntry>() } as const

export const entryFileActions = actions({
  /** Files that the server has already, such as links to other places. */
  ADD_FILES_TO_LIST_ENTRY: {
    ...ofEntry,
    payload: {
      files: { type: 'array', items: { type: 'object', fields: { id: integer } }, max: 1000 },
      elementUuid: uuid,
      /** Behind which other file, by its id; null: they come first. Absent: they come last. */
      behind: { type: ['number', 'null', 'absent'] },
    },
  },
  UPLOAD_FILE_FOR_LIST_ENTRY: { ...ofEntry, payload: { uuid, file: { type: 'object' }, elementUUID: uuid } },
  UPDATE_LIST_ENTRY_FILE: {
    ...ofEntry,
    payload: { fileId: integer, elementUuid: uuid, updateParams: anyJson, ...based },
  },
  /** Takes the file from the entry. */
  /** Also by its uuid: whoever takes back an upload knows no more. */
  DEPRECATE_LIST_ENTRY_FILE: { ...ofEntry, payload: { fileId: { type: ['number', 'string'] }, elementUuid: uuid } },
})

export const entryFileRequests = requests({
  /** Stores the file and puts it into the entry. Sent twice under one uuid, it is there once. */
  'POST lists/:listAllId/entries/:entryAllId/elements/:elementAllId/files': {
    isUpload: true,
    body: fileRequests['POST files'].body,
    answer: type<StoredFile>(),
  },
  /** In this entry alone, or in all of the list that hold it there. */
  'POST lists/:listAllId/elements/:elementAllId/files/:fileAllId': {
    isOpenToGuests: true,
    body: { updateParams: anyJson, listEntryUuid: optionalUuid, ...based },
    answer: type<StoredFile & Renamed>(),
  },
  'DELETE lists/:listAllId/listentries/:entryAllId/elements/:elementAllId/files/:fileAllId': {
    isOpenToGuests: true,
    answer: type<void>(),
  },
})

declare module '#contract/define' {
  interface Actions extends EntryFileActions {}
  interface Requests extends EntryFileRequests {}
}
type EntryFileActions = typeof entryFileActions
type EntryFileRequests = typeof entryFileRequests
