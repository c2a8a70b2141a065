import { defineSocketHandlers } from '../interfaces'
import { inBackground } from '../sync/in-background'
import { whenCopiesMatter } from './open-documents'
import { emitVersionEvent } from './versions'

export default defineSocketHandlers(collaborators => {
  const { command, emitEvent } = collaborators
  return {
    online: () => inBackground(() => whenCopiesMatter(collaborators).then(() => command('syncDocuments', undefined))),
    'socket::push::document'({ data }) {
      inBackground(() => command('updateLocalDocument', data))
      emitEvent({ name: 'legacyEvent', args: [`tavrik-document-update-${data.workspaceId}`, data] })
    },
    'socket::push::documentStateVectors': ({ data }) =>
      inBackground(() => command('receiveDocumentStateVectors', data)),
    'socket::broadcast::documentAwareness': ({ data: { workspaceId, update } }) =>
      emitEvent({ name: 'legacyEvent', args: [`tavrik-awareness-update-${workspaceId}`, { update }] }),
    'socket::push::documentVersion': ({ action, data }) => emitVersionEvent(collaborators, action === 'create', data),
  }
})
