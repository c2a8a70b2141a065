import { faceOf } from '#client/controls'
import { component, type Observable, peek, text } from '#client/core'
import { Button, DialogToggle, People } from '#client/ui'
import type { List } from '#contract/lists'
import { resourceVisibilityTypes } from '#shared/constants/data-model/access'

const mostFaces = 4
const anchor = { 'data-onboarding-anchor-id': 'tavrik-navigation-bar:list-users' }

/** Those of the list before keep the room for these, or the buttons beside them would jump with every list. */
let faceCountBefore = 0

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
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const canShare = () => hasPermissionsInResource({ listId: listId$.getValue(), permissions: ['createListAccesses'] })
    const isAlone = () =>
      (users$.getValue()?.length ?? 0) < 2 &&
      list$.getValue().visibility === resourceVisibilityTypes.ONLY_DIRECT_ACCESSES
    return () => {
      const users = users$.getValue()
      if (users) faceCountBefore = users.length
      const faces = users?.map(faceOf) ?? Array.from({ length: faceCountBefore }, () => ({ name: '' }))
      return (
        <>
          {faces.length > 1 && (
            <span style={{ display: 'contents', visibility: users ? undefined : 'hidden' }}>
              <People people={faces} max={mostFaces} size="m" />
            </span>
          )}
          <DialogToggle opens={() => dialogs.createDialog('ListAccessDialog', { list: peek(list$) })}>
            {canShare() ? (
              <Button icon={isAlone() ? 'lock' : 'share-2'} {...anchor}>
                <span class="tavrik-navigation-bar__word">{text('BUTTONS.SHARE')}</span>
              </Button>
            ) : (
              <Button icon="users" {...anchor}>
                <span class="tavrik-navigation-bar__word">{text('MEMBERS')}</span>
              </Button>
            )}
          </DialogToggle>
        </>
      )
    }
  },
)
