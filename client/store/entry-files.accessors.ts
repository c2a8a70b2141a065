/*
 * Builds the accessor area for the files of one entry. Its actions are addressed by list and entry
 * uuid, so which file is meant has to come with the payload, which is passed on unprepared.
 */
import type { IdentifiersFor } from '#contract/define'
import type { Blocks } from './building-blocks'

const makeEntryFileAccessors = ({ makeActionBuilder }: Blocks) => ({
  entry: ({ listId, uuid }: IdentifiersFor<'LIST_ENTRY'>) => ({
    addFiles: makeActionBuilder({ listId, uuid }, 'ADD_FILES_TO_LIST_ENTRY'),
    uploadFile: makeActionBuilder({ listId, uuid }, 'UPLOAD_FILE_FOR_LIST_ENTRY'),
    updateFile: makeActionBuilder({ listId, uuid }, 'UPDATE_LIST_ENTRY_FILE'),
    deprecateFile: makeActionBuilder({ listId, uuid }, 'DEPRECATE_LIST_ENTRY_FILE'),
  }),
})
export default makeEntryFileAccessors

declare module '#client/store' {
  interface AccessorAreas {
    entryFiles: ReturnType<typeof makeEntryFileAccessors>
  }
}
