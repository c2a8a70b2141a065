import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { UserView } from '#contract/views'
import { createUUID } from '#shared/utils/random'
import { type UserViewType, viewTypes } from '#shared/views/view-types'
import { type UserViewOption, ViewTypes } from './view-types'

interface CreateUserViewInput {
  /** It begins with what the user has to do. */
  assignedToCurrentUser?: boolean
}

const { USER_CALENDAR, USER_WIDGETS, USER_FILES } = viewTypes
function settingsFor(type: UserViewType, userId: number | undefined): Record<string, unknown> | undefined {
  if (userId === undefined || type === USER_WIDGETS || type === USER_FILES) return undefined
  if (type === USER_CALENDAR) return { filterByUserId: userId }
  const term = { elementKey: 'role:assignments', modus: 'contains', filterPersons: [userId] }
  return { filterTree: { AND: { TERMS: [term] } } }
}

/** One more view of the user's own. */
export const CreateUserViewDialog = defineDialog<CreateUserViewInput, UserView>(
  'CreateUserViewDialog',
  { size: 'small', isForm: false, bringsField: true },
  ({ assignedToCurrentUser$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const { getCurrentUserId } = scope.service('AuthenticationService')
    async function create({ type, title }: UserViewOption): Promise<void> {
      const settings = settingsFor(type, peek(assignedToCurrentUser$) ? getCurrentUserId() : undefined)
      const { create } = store.userView({ uuid: createUUID() })
      void $dialog.finish(await store.dispatch(create({ type, name: title, ...(settings && { settings }) })))
    }
    return () => (
      <>
        <DialogHeader title={text('PERSONAL_VIEWS.NEW')} />
        <DialogContent>
          <ViewTypes create={create} onWaiting={$dialog.cancel} />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateUserViewDialog: typeof CreateUserViewDialog
  }
}
