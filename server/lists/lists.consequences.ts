/** Whoever sees a list or workspace hears of its changes, and whoever gains or loses an access of that. */
import type { Access, OwnAccess } from '#contract/accesses'
import type { List, ListElement, Workspace } from '#contract/lists'
import type { User } from '#contract/users'
import { type Consequence, defineConsequences } from '../consequences'
import type { Tell } from '../runtime'

type Telling = Pick<Consequence, 'user'> & { tell: Tell }

/** No more of the person than everybody may know. */
const asKnown = ({ id, uuid, username, fullname, displayname, initials, imageLink, isImagePreferred, updated_at }: User): User => ({
  id,
  uuid,
  username,
  fullname,
  displayname,
  initials,
  imageLink,
  isImagePreferred,
  updated_at,
})

function tellOfList({ tell, user }: Telling, list: List, isNew: boolean): void {
  const action = isNew ? 'create' : 'update'
  tell.viewers('LIST', { id: list.id as number }, { messagetype: 'push', modelName: 'lists', action, data: list, user: user && asKnown(user) })
}

const tellOfWorkspace = ({ tell }: Telling, { id }: Workspace) =>
  tell.viewers('WORKSPACE', { id: id as number }, { messagetype: 'sync', modelName: 'workspaces' })

const tellOfElement = ({ tell }: Telling, { listId }: ListElement) =>
  tell.viewers('LIST', { id: listId }, { messagetype: 'sync', modelName: 'elements', listIdentifier: listId })

function tellOfAccess({ tell }: Telling, { userId }: Access | OwnAccess): void {
  if (!userId) return
  tell.user(userId, { messagetype: 'sync', modelName: 'accesses' })
  tell.user(userId, { messagetype: 'sync', modelName: 'workspaces' })
}

export default defineConsequences({
  tell({ changes, ...telling }) {
    for (const { resource, before, after } of changes) {
      const record = after ?? before
      if (resource === 'LIST') tellOfList(telling, record as List, !before)
      if (resource === 'WORKSPACE') tellOfWorkspace(telling, record as Workspace)
      if (resource === 'LIST_ELEMENT') tellOfElement(telling, record as ListElement)
      if (resource === 'ACCESS') tellOfAccess(telling, record as OwnAccess)
    }
  },
})
