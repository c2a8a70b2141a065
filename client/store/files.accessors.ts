/*
 * Builds the accessor area for files outside of entries: uploads addressed to a list, loaders for
 * one list file and for the global files, and a command for workspace files.
 */
import type { Blocks } from './building-blocks'

const makeFileAccessors = ({ makeLoader, makeActionBuilder, makeCommands }: Blocks) => ({
  ...makeCommands('loadWorkspaceFile'),
  listFiles: ({ listId }: { listId: number }) => ({
    upload: makeActionBuilder({ listId }, 'UPLOAD_LIST_FILE'),
    uploadForElement: makeActionBuilder({ listId }, 'UPLOAD_LIST_FILE_FOR_ELEMENT'),
  }),
  listFile: ({ listId, id }: { listId: number; id: number }) => ({
    load: makeLoader('load', 'LIST_FILE', { listId, id }, 'short'),
  }),
  globalFiles: () => ({ load: makeLoader('load', 'GLOBAL_FILES', {}) }),
})
export default makeFileAccessors

declare module '#client/store' {
  interface AccessorAreas {
    files: ReturnType<typeof makeFileAccessors>
  }
}
