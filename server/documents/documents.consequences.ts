import { defineConsequences } from '../consequences'
import { findAddressed, holderParts } from '../files/holder'
import { openHolding } from '../files/holds'
import { openDocuments } from './documents'
import restedDocuments, { whenRested } from './rested-documents.service'

export default defineConsequences({
  record({ runtime, database, caller, now, changes }) {
    const holding = openHolding({ database, caller, now })
    const ids = new Set(
      changes.flatMap(({ resource, after }) => (resource === 'DOCUMENT_UPDATE' && after?.workspaceId) || []),
    )
    for (const workspaceId of ids) {
      const files = openDocuments(runtime).findChangedFiles(workspaceId)
      if (!files) continue
      const text = { holder: 'workspaces', holderId: workspaceId, part: holderParts.document }
      holding.note({ ...text, workspaceId, names: files.flatMap(findAddressed) })
    }
    holding.settle()
    return []
  },
  tell({ changes, tell, runtime }) {
    if (changes.some(({ resource }) => resource === 'DOCUMENT_UPDATE')) restedDocuments(runtime).wake(whenRested)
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
