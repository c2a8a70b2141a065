/** Whoever sees a list or workspace hears of its changes. */
import type { List, Workspace } from '#contract/lists'
import { type Consequence, defineConsequences } from '../consequences'
import { asKnown } from '../core/as-known'
import type { Tell } from '../runtime'

type Telling = Pick<Consequence, 'user'> & { tell: Tell }

function tellOfList({ tell, user }: Telling, list: List, isNew: boolean): void {
  const action = isNew ? 'create' : 'update'
  tell.viewers('LIST', { id: list.id as number }, { messagetype: 'push', modelName: 'lists', action, data: list, user: user && asKnown(user) })
}

const tellOfWorkspace = ({ tell }: Telling, { id }: Workspace) =>
  tell.viewers('WORKSPACE', { id: id as number }, { messagetype: 'sync', modelName: 'workspaces' })

export default defineConsequences({
  tell({ changes, ...telling }) {
    for (const { resource, before, after } of changes) {
      const record = after ?? before
      if (resource === 'LIST') tellOfList(telling, record as List, !before)
      if (resource === 'WORKSPACE') tellOfWorkspace(telling, record as Workspace)
    }
  },
})
