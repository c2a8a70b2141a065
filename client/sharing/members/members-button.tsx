import { faceOf } from '#client/controls'
import { component, type Observable, peek, text } from '#client/core'
import { Button, DialogToggle, People } from '#client/ui'
import type { List } from '#contract/lists'
import { resourceVisibilityTypes } from '#shared/constants/data-model/access'

const mostFaces = 4

/** In the bar of a list: who is there, and the way to let others in. */
export const ListMembersButton = component<{ list$: Observable<List> }>(
  'tavrikListMembersButton',
  ({ list$ }, scope) => {
    if (scope.service('AuthenticationService').isGuest()) return () => null
    const dialogs = scope.service('TavrikUiDialogService')
    const listId$ = scope.ComputedObservableValue(() => list$.getValue().id)
    const users$ = scope.setupObservableValue(
      scope.service('AccessService').getSetupForListUsers({ listId$, includeParentAccesses: true }),
    )
    return () => {
      const users = users$.getValue() ?? []
      const isPrivate = list$.getValue().visibility === resourceVisibilityTypes.ONLY_DIRECT_ACCESSES
      return (
        <>
          {users.length > 1 && <People people={users.map(faceOf)} max={mostFaces} size="m" />}
          <DialogToggle opens={() => dialogs.createDialog('ListAccessDialog', { list: peek(list$) })}>
            <Button icon={isPrivate && users.length < 2 ? 'lock' : 'share-2'}>{text('BUTTONS.SHARE')}</Button>
          </DialogToggle>
        </>
      )
    }
  },
)
