import { isEqual, uniq } from 'es-toolkit'
import { ignoreCancel, joinNames, ObservableValue, peek, text } from '#client/core'
import { getTranslatedErrorMessage } from '#client/shell'
import {
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  ListRow,
  ListSection,
  selectDialog,
} from '#client/ui'
import type { Group } from '#contract/groups'
import type { Member } from '#contract/organizations'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { type AdministeredOrganization, administer } from '../administer'
import { Rows } from '../more'
import { closeInPane } from '../panes'
import { everybody, MemberFace, MemberTitle } from '../people'
import { findAccessesOfUser } from '../places/open-folders'
import { guestRole, noRole, offerRoles, ownerRoleId, type RoleChoice, selectRole, storedRoles } from '../roles'

/** One person as the organization knows them: role, groups, what they reach, and the account where it is managed. */
export const OrganizationUserDialog = defineDialog<AdministeredOrganization & { user: Member }, null>(
  'OrganizationUserDialog',
  { isForm: false, size: 'large' },
  (props, scope, $dialog) => {
    const { organization$, resources$ } = props
    const given = peek(props.user$)
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const organizations = scope.service('TavrikOrganizationService')
    const confirming = scope.service('TavrikConfirmService')
    const toasts = scope.service('ToastService')
    const { getAppShortName } = scope.service('SharedAppLogic')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const { organizationId, dispatch, run } = administer(scope, { organization$, resources$ })
    const accesses = store.organizationAccesses({ organizationId })
    const isBusy$ = ObservableValue(false)
    const beside = { containerKey: $dialog.containerKey }

    const find = () => everybody(resources$.getValue()).find(({ id }) => id === given.id)
    const user$ = scope.DistinctObservableValue(() => find() ?? given)
    const may = (permission: Parameters<typeof hasPermissionsInResource>[0]['permissions'][number]) =>
      hasPermissionsInResource({ organizationId, permissions: [permission] })
    const isMultiUser = () => organizations.isMultiUserOrganization(organization$.getValue())
    const isManaged = () => user$.getValue().organizationId === organizationId
    const allowsManual = () => organization$.getValue().allowManualProvisioning !== false
    const accessOf = (user: Member) =>
      user.isGuest
        ? undefined
        : resources$
            .getValue()
            .accesses.find(({ userId, accessType }) => userId === user.id && accessType === 'Organization')
    const roleOf = (user: Member): RoleChoice => {
      if (user.isGuest) return guestRole
      return storedRoles.find(({ id }) => id === accessOf(user)?.roleId) ?? noRole
    }

    async function setRole(role: RoleChoice): Promise<void> {
      const user = peek(user$)
      const access = accessOf(user)
      const ids = { organizationId, userId: user.id }
      const { uuid: userUUID } = user
      if (isEqual(role, roleOf(user))) return
      if (role.id === guestRole.id) {
        if (peek(user$).organizationId === organizationId) return
        await confirming.confirmDelete({
          title: text('REMOVE_USER_FROM_ORGANIZATION'),
          text: text('REMOVE_USER_FROM_ORGANIZATION_MESSAGE'),
          okButtonText: text('BUTTONS.REMOVE'),
        })
        await run(organizations.removeUserFromOrganization(ids))
        if (!find()) void $dialog.finish(null)
      } else if (role.id === noRole.id) {
        if (access) await dispatch(accesses.delete({ uuid: access.uuid }))
        else if (user.isGuest && isMultiUser())
          await run(organizations.addUserToOrganization({ organizationId, userUUID }))
      } else if (user.isGuest)
        await run(organizations.addUserToOrganization({ organizationId, userUUID, roleId: role.id }))
      else if (access) await dispatch(accesses.update({ uuid: access.uuid, roleId: role.id }))
      else await dispatch(accesses.create({ uuid: createUUID(), userId: user.id, roleId: role.id }))
    }

    const groupsOf = (user: Member) =>
      resources$.getValue().groups.filter(({ userIds, isAllUsers }) => !isAllUsers && userIds.includes(user.id))
    const memberships = (id: number) => store.organizationGroup({ id, organizationId })
    async function createGroup(): Promise<Group> {
      const name = await confirming.prompt({
        title: text('SHARING.NEW_GROUP'),
        inputPlaceholder: text('SHARING.NAME'),
        okButtonText: text('BUTTONS.CREATE'),
      })
      const group = { uuid: createUUID(), name }
      return store.dispatch(store.organizationGroups({ organizationId }).createGroup(group), {
        waitForServerResponse: true,
      })
    }
    const picksGroup = () => {
      const held = new Set(groupsOf(peek(user$)).map(({ id }) => id))
      return selectDialog(
        dialogs,
        {
          options: peek(resources$).groups.filter(({ id, isAllUsers }) => !isAllUsers && !held.has(id)),
          key: 'id',
          displayKey: 'name',
          submitOnSelect: true,
          title: text('ADD_USER_NAME_TO_GROUP', { user: peek(user$).fullname }),
          ...(may('createOrganizationGroups') && {
            createOption: createGroup,
            createButtonText: text('SHARING.NEW_GROUP'),
          }),
        },
        beside,
      )
    }

    async function end(question: Promise<unknown>, act: () => Promise<unknown>): Promise<void> {
      if (peek(isBusy$)) return
      await question
      isBusy$.setValue(true)
      try {
        await run(act())
        void $dialog.finish(null)
      } finally {
        isBusy$.setValue(false)
      }
    }
    const deleteAccount = () =>
      end(
        confirming.confirmDelete({
          title: text('DELETE_ORGANIZATION_USER'),
          text: text('DELETE_ORGANIZATION_USER_MESSAGE', { user: given.fullname }),
        }),
        () =>
          store.deleteOrganizationUser({ organizationId, userId: given.id }).catch(error => {
            toasts.error(text('DELETE_ORGANIZATION_USER'), {
              message: getTranslatedErrorMessage(TavrikError.from(error).toRecord()),
            })
            throw error
          }),
      )
    const removeEverywhere = () =>
      end(
        confirming.confirmDelete({
          title: text('ORGANIZATIONS.REMOVE_USER_CONFIRMATION.TITLE'),
          text: text('ORGANIZATIONS.REMOVE_USER_CONFIRMATION.TEXT', { user: given.fullname }),
          okButtonText: text('ORGANIZATIONS.REMOVE_USER_CONFIRMATION.REMOVE_BUTTON'),
        }),
        async () => {
          const ids = { organizationId, userId: given.id }
          if (!peek(user$).isGuest) await organizations.removeUserFromOrganization(ids)
          await organizations.removeUserFromResourcesOfAllApps(ids)
        },
      )
    async function acquire(): Promise<void> {
      await confirming.confirm({
        title: text('ORGANIZATION_ACQUIRE_USER'),
        text: text('ORGANIZATION_ACQUIRE_USER_CONFIRM_MESSAGE'),
        okButtonText: text('BUTTONS.ACQUIRE'),
      })
      await organizations.acquireUser({ organizationId, userUUID: given.uuid })
    }
    async function inviteAgain(): Promise<void> {
      await confirming.confirm({
        title: text('ADD_MEMBER_DIALOG.INVITE_MEMBER_WITH_NAME', { name: given.fullname }),
        text: text('RESEND_INVITATION_CONFIRMATION'),
        okButtonText: text('ADD_MEMBER_DIALOG.SEND_INVITATION'),
      })
      await store.resendInvitationEmail({ userId: given.id })
      toasts.success(text('SHARING.MAIL_SENT'))
    }
    const act = (done: () => Promise<unknown>) => () => void done().catch(ignoreCancel)

    function summarizeReach(user: Member): string {
      const { groups, lists, workspaces } = resources$.getValue()
      const reached = organizations.resolveWorkspacesAndListsForUser({
        userId: user.id,
        groups,
        accesses: findAccessesOfUser(user.id, resources$.getValue()),
        workspaces,
        lists: lists as ((typeof lists)[number] & { visibility: number })[],
      })
      return (
        joinNames([
          reached.lists.length > 0 && text('LIST_COUNT', { count: reached.lists.length, listType: 'other' }),
          reached.workspaces.length > 0 &&
            text('WORKSPACE_COUNT', { count: reached.workspaces.length, workspaceType: 'folder' }),
        ]) || text('ADMINISTRATION.NOTHING')
      )
    }

    return () => {
      const user = user$.getValue()
      const organization = organization$.getValue()
      const role = roleOf(user)
      const groups = groupsOf(user)
      const isOwner = user.roleId === ownerRoleId
      const isPending = organizations.isInvitationPendingForUser(user)
      const canGroup = isMultiUser() && allowsManual() && !user.isGuest && may('updateOrganizationGroupMemberships')
      const subtitle = [organizations.getOrganizationRoleForUser(user), organizations.getEmailAddressForUser(user)]
      const shared = { user, organization$, resources$ }
      return (
        <>
          <DialogHeader title={user.fullname} cancel={closeInPane($dialog)} />
          <DialogContent>
            <ListSection>
              <ListRow
                left={<MemberFace user={user} />}
                title={<MemberTitle user={user} organization={organization} isMultiUser={isMultiUser()} />}
                subTitle={subtitle.filter(Boolean).join(' · ')}
              />
              {isManaged() && allowsManual() && may('updateOrganizationUsers') && (
                <DialogToggle opens={() => dialogs.createDialog('OrganizationUserEditDialog', shared, beside)}>
                  <ListRow tag="button" icon="pencil" title={text('BUTTONS.EDIT')} opens="page" />
                </DialogToggle>
              )}
            </ListSection>
            <ListSection>
              {isOwner || !may('updateOrganizationAccesses') ? (
                <ListRow
                  title={text('ADMINISTRATION.ROLE')}
                  right={organizations.getOrganizationRoleForUser(user)}
                  subTitle={isOwner ? text('ADMINISTRATION.OWNER_STAYS') : undefined}
                />
              ) : (
                <DialogToggle
                  opens={() =>
                    selectRole(
                      dialogs,
                      offerRoles({ organization: peek(organization$), isMultiUser: isMultiUser(), user: peek(user$) }),
                      roleOf(peek(user$)),
                      { mode: 'dropdown' },
                    )
                  }
                  onResult={chosen => act(() => setRole(chosen))()}
                >
                  <ListRow
                    tag="button"
                    title={text('ADMINISTRATION.ROLE')}
                    subTitle={text(role.descriptionTranslateId)}
                    right={text(role.translateId)}
                    opens="dropdown"
                  />
                </DialogToggle>
              )}
              <DialogToggle opens={() => dialogs.createDialog('OrganizationUserResourcesDialog', shared, beside)}>
                <ListRow
                  tag="button"
                  title={text('ADMINISTRATION.REACHES')}
                  right={summarizeReach(user)}
                  opens="page"
                />
              </DialogToggle>
              {isManaged() && (
                <DialogToggle opens={() => dialogs.createDialog('OrganizationUserAppsDialog', shared, beside)}>
                  <ListRow
                    tag="button"
                    title={text('APPS')}
                    right={joinNames(
                      uniq((user.appInstances ?? []).map(({ appType }) => getAppShortName(appType))).toSorted(),
                    )}
                    opens="page"
                  />
                </DialogToggle>
              )}
            </ListSection>
            {(groups.length > 0 || canGroup) && (
              <ListSection header={text('GROUPS')}>
                <Rows
                  step={10}
                  rows={groups.map(group => (
                    <ListRow
                      key={group.id}
                      icon="users"
                      title={group.name}
                      subTitle={organizations.getGroupMembershipSummary(group)}
                      actions={
                        may('updateOrganizationGroupMemberships') && (
                          <Button
                            kind="quiet"
                            size="s"
                            icon="x"
                            label={text('ADMINISTRATION.LEAVE_GROUP', { name: group.name })}
                            onPress={act(() => dispatch(memberships(group.id).removeUser({ userId: user.id })))}
                          />
                        )
                      }
                    />
                  ))}
                />
                {canGroup && (
                  <DialogToggle
                    opens={picksGroup}
                    onResult={group => act(() => dispatch(memberships(group.id).addUser({ userId: given.id })))()}
                  >
                    <ListRow tag="button" kind="action" icon="plus" title={text('ADMINISTRATION.ADD_TO_GROUP')} />
                  </DialogToggle>
                )}
              </ListSection>
            )}
            <ListSection>
              {isPending && (
                <ListRow kind="action" icon="mail" title={text('SHARING.INVITE_AGAIN')} onPress={act(inviteAgain)} />
              )}
              {isMultiUser() && !isManaged() && !isPending && may('acquireOrganizationUsers') && (
                <ListRow
                  kind="action"
                  icon="user-check"
                  title={text('ORGANIZATION_ACQUIRE_USER')}
                  onPress={act(acquire)}
                />
              )}
              {!isOwner &&
                (isManaged()
                  ? allowsManual() &&
                    may('deleteOrganizationUsers') && (
                      <ListRow
                        kind="destructive"
                        icon="trash"
                        title={text('DELETE_ORGANIZATION_USER')}
                        isDisabled={isBusy$.getValue()}
                        onPress={act(deleteAccount)}
                      />
                    )
                  : may('removeUsersFromWorkspacesAndListsOfOrganization') && (
                      <ListRow
                        kind="destructive"
                        icon="user-minus"
                        title={text('ORGANIZATIONS.REMOVE_USER_CONFIRMATION.TITLE')}
                        isDisabled={isBusy$.getValue()}
                        onPress={act(removeEverywhere)}
                      />
                    ))}
            </ListSection>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationUserDialog: typeof OrganizationUserDialog
  }
}
