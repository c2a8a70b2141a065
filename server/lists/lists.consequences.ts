/** Whoever sees a list or workspace hears of its changes, and so does whoever saw it until now. */
import type { List, Workspace } from '#contract/lists'
import { type Consequence, defineConsequences } from '../consequences'
import { asKnown } from '../core/as-known'
import type { Listener, Tell } from '../runtime'
import { readListsIn } from './changing'
import { hasKeys, showList } from './show-list'

type Telling = Pick<Consequence, 'user' | 'database'> & { tell: Tell }

const lookAnew = { messagetype: 'sync', modelName: 'workspaces' } as const

function tellOfList({ tell, user, database }: Telling, before: List | undefined, list: List): void {
  const id = list.id
  const said = {
    messagetype: 'push',
    modelName: 'lists',
    action: before ? 'update' : 'create',
    user: user && asKnown(user),
  } as const
  const isForAll = !hasKeys(list)
  const tellEach = (caller: Listener) => ({ ...said, data: showList({ database, caller }, list) })
  tell.viewers('LIST', { id }, isForAll ? { ...said, data: list } : tellEach)
  if (!before || (['workspaceId', 'visibility', 'deprecated_at'] as const).every(key => before[key] === list[key]))
    return
  // Some no longer see it, and those who have no more than the list gain or lose the workspace around it.
  tell.viewers('WORKSPACE', { id: before.workspaceId }, lookAnew)
  tell.viewers('LIST', { id }, lookAnew)
}

function tellOfWorkspace({ tell, database }: Telling, before: Workspace | undefined, workspace: Workspace): void {
  const id = workspace.id
  tell.viewers('WORKSPACE', { id }, lookAnew)
  for (const list of readListsIn(database, id)) tell.viewers('LIST', { id: list.id }, lookAnew)
  const hasLeft =
    before?.parentWorkspaceId !== workspace.parentWorkspaceId || before.visibility !== workspace.visibility
  if (hasLeft && before?.parentWorkspaceId) tell.viewers('WORKSPACE', { id: before.parentWorkspaceId }, lookAnew)
}

export default defineConsequences({
  tell({ changes, ...telling }) {
    for (const change of changes) {
      // What is deleted was archived before, and everybody has heard of that.
      if (change.resource === 'LIST' && change.after) tellOfList(telling, change.before, change.after)
      if (change.resource === 'WORKSPACE' && change.after) tellOfWorkspace(telling, change.before, change.after)
    }
  },
})
