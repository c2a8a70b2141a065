/*
 * Puts the faces of those with access into the bar, beside a button that opens the dialog for
 * sharing or for reading the members. One inner button draws both; the two exported ones feed it
 * with the users, the visibility and the rights of a list or of a workspace. Guests get nothing.
 * While users are loading, hidden faces hold the room, counted by a variable that all these
 * buttons share.
 */
import { component, type Observable, peek, text } from '#client/core'
import { Button, type Dialog, DialogToggle, faceOf, People } from '#client/ui'
import type { UserWithAccess } from '#contract/accesses'
import type { List, Workspace } from '#contract/lists'
import { resourceVisibilityTypes } from '#shared/constants/data-model/access'

const maxFaces = 4
/**
 * Both forms of the button carry it, so the anchor is found with and without the right to share.
 */
const anchor = { 'data-onboarding-anchor-id': 'tavrik-navigation-bar:list-users' }

/** Those of the list before keep the room for these, or the buttons beside them would jump with every list. */
let faceCountBefore = 0

const isClosed = ({ visibility }: { visibility?: number }) =>
  visibility === resourceVisibilityTypes.ONLY_DIRECT_ACCESSES

/**
 * As long as users$ holds undefined, the users are still loading; an empty array means that there
 * are none.
 */
interface MembersButtonProps {
  users$: Observable<readonly UserWithAccess[] | undefined>
  isClosed: boolean
  canShare: boolean
  opens: () => Dialog<unknown>
}

/** Who is there, and the way to let others in. */
const MembersButton = component<MembersButtonProps>(
  'tavrikMembersButton',
  ({ users$, isClosed$, canShare$, opens }) => {
    // Users not loaded yet count as none, so a closed place shows the lock at once and changes to
    // the share icon when a second user turns up. A place that is not closed never shows the lock,
    // even with a single user.
    const isAlone = () => (users$.getValue()?.length ?? 0) < 2 && isClosed$.getValue()
    return () => {
      const users = users$.getValue()
      if (users) faceCountBefore = users.length
      // After a list with 3 users, the next one starts with 3 nameless faces, hidden but taking up
      // room, until its own users arrive. The wrapper makes no box of its own, yet its visibility
      // is inherited by the faces inside.
      const faces = users?.map(faceOf) ?? Array.from({ length: faceCountBefore }, () => ({ name: '' }))
      return (
        <>
          {faces.length > 1 && (
            <span style={{ display: 'contents', visibility: users ? undefined : 'hidden' }}>
              <People people={faces} max={maxFaces} size="m" />
            </span>
          )}
          <DialogToggle opens={opens}>
            {canShare$.getValue() ? (
              <Button icon={isAlone() ? 'lock' : 'share-2'} {...anchor}>
                <span class="ui-word">{text('BUTTONS.SHARE')}</span>
              </Button>
            ) : (
              <Button icon="users" {...anchor}>
                <span class="ui-word">{text('MEMBERS')}</span>
              </Button>
            )}
          </DialogToggle>
        </>
      )
    }
  },
)

/** In the bar of a list. */
export const ListMembersButton = component<{ list$: Observable<List> }>(
  'tavrikListMembersButton',
  ({ list$ }, scope) => {
    // Returns before the users are set up, so a guest's page does not ask for them.
    if (scope.service('AuthenticationService').isGuest()) return () => null
    const dialogs = scope.service('TavrikUiDialogService')
    const { can } = scope.service('UserAccessService')
    // The users hang on the id alone, which is followed when the bar moves on to another list.
    const listId$ = scope.ComputedObservableValue(() => list$.getValue().id)
    const users$ = scope.setupObservableValue(
      scope.service('AccessService').getSetupForListUsers({ listId$, includeParentAccesses: true }),
    )
    return () => (
      <MembersButton
        users$={users$}
        isClosed={isClosed(list$.getValue())}
        canShare={can('CREATE_LIST_ACCESS', { listId: listId$.getValue() })}
        opens={() => dialogs.createDialog('ListAccessDialog', { list: peek(list$) })}
      />
    )
  },
)

/** In the bar of a folder, or of a workspace with views. */
export const WorkspaceMembersButton = component<{ workspace$: Observable<Workspace> }>(
  'tavrikWorkspaceMembersButton',
  ({ workspace$ }, scope) => {
    if (scope.service('AuthenticationService').isGuest()) return () => null
    const dialogs = scope.service('TavrikUiDialogService')
    // Two different rights are used below: reading the accesses decides whether the button appears
    // at all, creating them whether it says share or members.
    const { can, hasPermissionsInResource } = scope.service('UserAccessService')
    const workspaceId$ = scope.ComputedObservableValue(() => workspace$.getValue().id)
    const users$ = scope.setupObservableValue(
      scope.service('AccessService').getSetupForWorkspaceUsers({ workspaceId$, includeParentAccesses: true }),
    )
    return () =>
      // Whoever has a list of it alone does not learn who else is there.
      hasPermissionsInResource({ workspaceId: workspaceId$.getValue(), permissions: ['getWorkspaceAccesses'] }) && (
        <MembersButton
          users$={users$}
          isClosed={isClosed(workspace$.getValue())}
          canShare={can('CREATE_WORKSPACE_ACCESS', { workspaceId: workspaceId$.getValue() })}
          opens={() => dialogs.createDialog('WorkspaceAccessDialog', { workspace: peek(workspace$) })}
        />
      )
  },
)
