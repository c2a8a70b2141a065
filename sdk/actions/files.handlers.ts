/**
 * Files of lists and workspaces. The store keeps no record of them: whoever brought one puts it where it is meant for.
 */
import { defineHandlers } from '../interfaces'
import { formOf, uploadFailure } from './place-rules'

const upload = { merge() {}, getErrorMessage: uploadFailure }
/** The server reads the file last. */
const toPlace = (call: Parameters<typeof formOf>[0] & { payload: { purpose?: string } }) => ({
  purpose: call.payload.purpose,
  ...formOf(call),
})

export default defineHandlers(() => ({
  UPLOAD_LIST_FILE: {
    ...upload,
    save: call => call.ask('POST lists/:listAllId/files', toPlace(call), { listAllId: call.identifiers.listId }),
  },
  UPLOAD_LIST_FILE_FOR_ELEMENT: {
    ...upload,
    save: call =>
      call.ask('POST lists/:listAllId/elements/:elementAllId/files', formOf(call), {
        listAllId: call.identifiers.listId,
        elementAllId: call.payload.elementUUID,
      }),
  },
  UPLOAD_WORKSPACE_FILE: {
    ...upload,
    save: call =>
      call.ask('POST workspaces/:workspaceAllId/files', toPlace(call), { workspaceAllId: call.identifiers.id }),
  },
  DELETE_WORKSPACE_FILE: {
    save: ({ ask, identifiers, payload }) =>
      ask('DELETE workspaces/:workspaceAllId/files/:fileAllId', {
        workspaceAllId: identifiers.id,
        fileAllId: payload.fileId,
      }),
    getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.DELETE_WORKSPACE_FILE_FAILED' }),
  },
}))
