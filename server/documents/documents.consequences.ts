import { defineConsequences } from '../consequences'

export default defineConsequences({
  tell({ changes, tell, runtime }) {
    for (const { resource, before, after } of changes) {
      if (resource === 'DOCUMENT_UPDATE' && after) {
        const { hasWordsPutBack, ...data } = after
        const toAll = hasWordsPutBack ? runtime.tell : tell
        toAll.viewers('WORKSPACE', { id: data.workspaceId }, { messagetype: 'push', modelName: 'document', data })
      }
      if (resource !== 'DOCUMENT_VERSION' || !after) continue
      const action = after.deprecated_at ? 'delete' : before ? 'update' : 'create'
      tell.viewers(
        'WORKSPACE',
        { id: after.workspaceId },
        { messagetype: 'push', modelName: 'documentVersion', action, data: after },
      )
    }
  },
})
