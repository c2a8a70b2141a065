/** Files of entries. Whatever the server does with one, the whole entry is asked for afterwards. */
import { pick } from 'es-toolkit'
import type { AllId } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { addFilesToEntry, findFileOf, removeFileFromEntry, updateFileOfEntry, withFiles } from '#shared/entries/files'
import { toValue } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { textEllipsis } from '#shared/formats/entries'
import { takingBack } from '#shared/utils/merge'
import { type Ask, type Data, defineHandlers, type ErrorMessage } from '../interfaces'
import { entryStep } from './entry-data'
import { at, type EntryIdentifiers, isEntryHeld } from './entry-rules'
import { emitArchivedEvent } from './lost-values'

/**
 * A missing entry and a field without files both give an empty list, so callers need no check of
 * their own.
 */
const filesIn = (entry: ListEntry | undefined, elementUuid: string) =>
  (entry?.[`${elementUuid}_filesData`] ?? []) as StoredFile[]
const idsOf = (files: readonly StoredFile[]) => files.map(({ id }) => id)
const getEntry = (ask: Ask, identifiers: EntryIdentifiers) =>
  ask('GET lists/:listAllId/entries/:entryAllId', at(identifiers))

/**
 * The part that renaming and removing a file have in common, so that one function can word the
 * errors of both.
 */
interface OfFile {
  identifiers: EntryIdentifiers
  payload: { elementUuid: string; fileId: AllId }
}
/**
 * Takes the key under which the translation expects the file's name, as the two messages use
 * different ones. If the file is no longer held, an ellipsis takes the place of its name.
 */
const namingFile =
  (translateId: string, name: string) =>
  (data: Data, { identifiers, payload: { elementUuid, fileId } }: OfFile): ErrorMessage => {
    const file = findFileOf(filesIn(data.get('LIST_ENTRY', identifiers), elementUuid), fileId)
    return { translateId, translateValues: { [name]: file?.fileName ?? textEllipsis } }
  }

export default defineHandlers(collaborators => ({
  ADD_FILES_TO_LIST_ENTRY: {
    isOptimisticUpdatePossible: isEntryHeld,
    optimistic: (step, { identifiers, payload: { files, elementUuid, behind }, timestamp }) =>
      void addFilesToEntry(entryStep(step, { timestamp }), {
        ...identifiers,
        elementUuid,
        behind,
        files: files as StoredFile[],
      }),
    // Only files that were not there before are taken back. If `a` is held and `a` and `b` are
    // added, the undo removes `b` alone; if all were held, the list of undo actions is empty.
    getUndoAction(data, { identifiers, payload: { files, elementUuid } }) {
      const held = filesIn(data.get('LIST_ENTRY', identifiers), elementUuid)
      const added = (files as StoredFile[]).filter(file => !held.some(({ id }) => id === file.id))
      return added.map(({ id: fileId }) => ({
        action: 'DEPRECATE_LIST_ENTRY_FILE',
        identifiers,
        payload: { fileId, elementUuid },
      }))
    },
    async save({ ask, identifiers, payload: { files, elementUuid, behind } }) {
      // The request names all that are to stay, and what is held here may lack some.
      const held = filesIn(await getEntry(ask, identifiers), elementUuid)
      // The server gets ids, not files, under the key `<uuid>_files`.
      const valuesOf = (all: readonly StoredFile[]) => toValue(`${elementUuid}_files`, idsOf(all))
      // `seen` holds the ids as just fetched, before the new ones were put in. With `a, b` held
      // and `c` added, the value names all three and `seen` only `a` and `b`, which tells an
      // addition from a removal by somebody else.
      const values = { ...valuesOf(withFiles(held, files as StoredFile[], behind)), seen: valuesOf(held) }
      return (await ask('PUT lists/:listAllId/entries/:entryAllId', values, at(identifiers))).entry
    },
  },
  UPLOAD_FILE_FOR_LIST_ENTRY: {
    // The field's uuid is spelled `elementUUID` in this payload, unlike in the other actions on
    // files.
    async save({ ask, identifiers, payload: { uuid, file, elementUUID }, about }) {
      const address = { ...at(identifiers), elementAllId: elementUUID }
      await ask(
        'POST lists/:listAllId/entries/:entryAllId/elements/:elementAllId/files',
        { uuid, file: file as File },
        address,
      ).catch(error => {
        // An earlier attempt got that far.
        if (TavrikError.from(error).key !== 'RESOURCE_ALREADY_EXISTS') throw error
      })
      // This point is reached after a fresh upload and after one that had succeeded earlier, so a
      // repeated attempt also ends with the current entry.
      const entry = await getEntry(ask, identifiers)
      emitArchivedEvent(collaborators, about, entry, [(file as File).name])
      return entry
    },
    // The undo names the file by the uuid it was uploaded with. Without one there is nothing to
    // name it by, so the upload can't be taken back.
    getUndoAction: (_, { identifiers, payload: { uuid, elementUUID } }) =>
      uuid
        ? { action: 'DEPRECATE_LIST_ENTRY_FILE', identifiers, payload: { fileId: uuid, elementUuid: elementUUID } }
        : null,
    getErrorMessage: (_, { payload }) => ({
      translateId: 'STORE.ERROR_MESSAGES.UPLOAD_FILE_FAILED',
      translateValues: { file: (payload.file as File).name },
    }),
  },
  UPDATE_LIST_ENTRY_FILE: {
    isOptimisticUpdatePossible: isEntryHeld,
    optimistic: (step, { identifiers, payload, timestamp }) =>
      void updateFileOfEntry(entryStep(step, { timestamp }), { ...identifiers, ...payload }),
    // The name the file has here is recorded as what the writer saw. A base that is already there
    // stays, and so does the payload if the file is not held.
    narrow(data, { identifiers, payload }) {
      const { elementUuid, fileId, base } = payload
      const file = findFileOf(filesIn(data.get('LIST_ENTRY', identifiers), elementUuid), fileId)
      return base || !file ? payload : { ...payload, base: { values: pick(file, ['fileName']) } }
    },
    // Apart from the ids that go into the address, the whole payload is sent, including `base`.
    // The address does not contain the entry, so its uuid goes into the body.
    async save({ ask, noteReplaced, identifiers, payload: { fileId, elementUuid, ...change } }) {
      const address = { listAllId: identifiers.listId, elementAllId: elementUuid, fileAllId: fileId }
      const request = 'POST lists/:listAllId/elements/:elementAllId/files/:fileAllId'
      const { fileName: name, replacedName } = await ask(
        request,
        { ...change, listEntryUuid: identifiers.uuid },
        address,
      )
      // Compared with undefined and not tested for truth, so that an empty earlier name would be
      // noted too.
      if (replacedName !== undefined) noteReplaced([{ uuid: identifiers.uuid, name, replacedName }])
      return getEntry(ask, identifiers)
    },
    // The undo is another renaming, back to the name held here. If the file is not held, there is
    // no name to go back to and no undo.
    getUndoAction(data, { identifiers, payload: { elementUuid, fileId, updateParams: made } }) {
      const file = findFileOf(filesIn(data.get('LIST_ENTRY', identifiers), elementUuid), fileId)
      const updateParams = { fileName: file?.fileName }
      return file
        ? {
            action: 'UPDATE_LIST_ENTRY_FILE',
            identifiers,
            payload: { elementUuid, fileId, ...takingBack(made, { updateParams }) },
          }
        : null
    },
    getErrorMessage: namingFile('CONTROLS.FILES.RENAMING_FILE_FAILED', 'fileName'),
  },
  DEPRECATE_LIST_ENTRY_FILE: {
    isOptimisticUpdatePossible: isEntryHeld,
    optimistic: (step, { identifiers, payload, timestamp }) =>
      void removeFileFromEntry(entryStep(step, { timestamp }), { ...identifiers, ...payload }),
    // The answer to the deletion is not used; the entry is fetched once the deletion has
    // succeeded, so the result shows it without the file.
    async save({ ask, identifiers, payload: { fileId, elementUuid } }) {
      const address = { ...at(identifiers), elementAllId: elementUuid, fileAllId: fileId }
      await ask('DELETE lists/:listAllId/listentries/:entryAllId/elements/:elementAllId/files/:fileAllId', address)
      return getEntry(ask, identifiers)
    },
    getUndoAction(data, { identifiers, payload: { elementUuid, fileId } }) {
      const held = filesIn(data.get('LIST_ENTRY', identifiers), elementUuid)
      const file = findFileOf(held, fileId)
      // Remembers the file before it, so that the undo puts it back in its place. With `a, b, c`,
      // removing `b` gives `a`; removing `a` looks at index -1, finds nothing and gives null,
      // meaning the front. If the file isn't held, `behind` is undefined and no undo is made.
      const behind = file && (held[held.indexOf(file) - 1]?.id ?? null)
      // The whole file is kept, not just its id, because adding it again shows it before the
      // server has answered.
      const payload = file && { files: [file], elementUuid, behind }
      return payload ? { action: 'ADD_FILES_TO_LIST_ENTRY', identifiers, payload } : null
    },
    getErrorMessage: namingFile('STORE.ERROR_MESSAGES.DEPRECATE_LIST_ENTRY_FILE_FAILED', 'file'),
  },
}))
