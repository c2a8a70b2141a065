import { defineConsequences } from '../consequences'

export default defineConsequences({
  tell({ changes, tell }) {
    for (const change of changes) {
      const listId = change.resource === 'LIST_ELEMENT' && (change.after ?? change.before)?.listId
      if (listId) tell.viewers('LIST', { id: listId }, { messagetype: 'sync', modelName: 'elements', listIdentifier: listId })
    }
  },
})
