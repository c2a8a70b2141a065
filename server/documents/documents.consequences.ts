import { defineConsequences } from '../consequences'

export default defineConsequences({
  tell({ changes, tell }) {
    for (const { resource, before, after } of changes) {
      if (resource === 'DOCUMENT_UPDATE' && after)
        tell.viewers(
          'WORKSPACE',
          { id: after.workspaceId },
          { messagetype: 'push', modelName: 'document', data: after },
        )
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
