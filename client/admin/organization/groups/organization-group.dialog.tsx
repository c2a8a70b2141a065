import { ignoreCancel, type Observable, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  ListRow,
  ListSection,
  SavedTextRow,
  selectDialog,
} from '#client/ui'
import type { Group } from '#contract/groups'
import { findRole } from '#shared/people/roles'
import { type AdministeredOrganization, administer } from '../administer'
import { Rows } from '../more'
import { closeInPane } from '../panes'
import { MemberFace, namesOf } from '../people'
import { PlaceRows } from '../places/place-rows'
import { selectRole, storedRoles } from '../roles'
import { placesOfGroup } from './places-of-group'

/** A group with its people and groups, its role, and the places that it reaches. */
export const OrganizationGroupDialog = defineDialog<AdministeredOrganization & { group$: Observable<Group> }>(
  'OrganizationGroupDialog',
  { isForm: false, size: 'large' },
  ({ group$: given$, organization$, resources$ }, scope, $dialog) => {
    const { id } = peek(given$)
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const { getGroupName, getGroupMembershipSummary } = scope.service('TavrikOrganizationService')
    const { organizationId, dispatch } = administer(scope, { organization$, resources$ })
    const accessor = store.organizationGroup({ id, organizationId })
    const beside = { containerKey: $dialog.containerKey }
    /** As it is now, also where whoever opened the dialog does not follow it. */
    const group$ = scope.ComputedObservableValue(
      () => resources$.getValue().groups.find(group => group.id === id) ?? given$.getValue(),
    )
    const act = (done: () => Promise<unknown>) => () => void done().catch(ignoreCancel)
    const access = () =>
      resources$.getValue().accesses.find(({ groupId, accessType }) => groupId === id && accessType === 'Organization')

    const picksUser = () =>
      selectDialog(
        dialogs,
        {
          options: peek(resources$).users.filter(user => !peek(group$).userIds.includes(user.id)),
          key: 'id',
          displayKey: 'fullname',
          submitOnSelect: true,
          title: text('ADD_USER_TO_GROUP_NAME', { group: peek(group$).name }),
          getSubTitleForOption: ({ username }) => username,
          getAlsoFoundBy: namesOf,
        },
        beside,
      )
    const picksSubgroup = () => {
      const taken = [id, ...peek(group$).subgroupIds]
      return selectDialog(
        dialogs,
        {
          options: peek(resources$).groups.filter(({ isAllUsers }) => !isAllUsers),
          key: 'id',
          displayKey: 'name',
          submitOnSelect: true,
          title: text('ADD_SUBGROUP_TO_GROUP_NAME', { group: peek(group$).name }),
          isOptionDisabled: (option: Group) => taken.includes(option.id),
        },
        beside,
      )
    }
    async function remove(): Promise<void> {
      await scope.service('TavrikConfirmService').confirmDelete({
        title: text('DELETE_ORGANIZATION_GROUP'),
        text: text('DELETE_ORGANIZATION_GROUP_MESSAGE', { group: peek(group$).name }),
      })
      await dispatch(accessor.delete())
      void $dialog.cancel()
    }
    const removing = (name: string, done: () => Promise<unknown>) => (
      <Button
        kind="quiet"
        size="s"
        icon="x"
        label={text('ADMINISTRATION.REMOVE_FROM_GROUP', { name })}
        onPress={act(done)}
      />
    )

    return () => {
      const group = group$.getValue()
      const resources = resources$.getValue()
      const users = resources.users.filter(user => group.userIds.includes(user.id))
      const subgroups = resources.groups.filter(each => group.subgroupIds.includes(each.id))
      const role = storedRoles.find(each => each.id === access()?.roleId)
      const isFixed = group.isAllUsers
      return (
        <>
          <DialogHeader title={getGroupName(group)} cancel={closeInPane($dialog)} />
          <DialogContent>
            {!isFixed && (
              <ListSection>
                <SavedTextRow
                  label={text('GROUP_NAME')}
                  value={group.name}
                  isRequired
                  onSave={(name, seen) => dispatch(accessor.update({ name, base: { values: { name: seen } } }))}
                />
                <SavedTextRow
                  label={text('DESCRIPTION')}
                  value={group.description ?? ''}
                  onSave={(description, seen) =>
                    dispatch(accessor.update({ description, base: { values: { description: seen } } }))
                  }
                />
              </ListSection>
            )}
            {access() && (
              <ListSection>
                <DialogToggle
                  opens={() => selectRole(dialogs, storedRoles, role, { mode: 'dropdown' })}
                  onResult={chosen => {
                    const held = access()
                    const change = store.organizationAccesses({ organizationId }).update
                    if (held && held.roleId !== chosen.id)
                      act(() => dispatch(change({ uuid: held.uuid, roleId: chosen.id })))()
                  }}
                >
                  <ListRow
                    tag="button"
                    title={text('ADMINISTRATION.ROLE')}
                    subTitle={role && text(role.descriptionTranslateId)}
                    right={role ? text(role.translateId) : text('NO_ORGANIZATION_ROLE')}
                    opens="dropdown"
                  />
                </DialogToggle>
              </ListSection>
            )}
            <ListSection header={text('ORGANIZATION_DETAILS.MEMBERS')}>
              <Rows
                rows={users.map(user => (
                  <ListRow
                    key={user.id}
                    left={<MemberFace user={user} />}
                    title={user.fullname}
                    subTitle={user.username}
                    actions={
                      !isFixed && removing(user.fullname, () => dispatch(accessor.removeUser({ userId: user.id })))
                    }
                  />
                ))}
              />
              {!isFixed && (
                <DialogToggle
                  opens={picksUser}
                  onResult={user => act(() => dispatch(accessor.addUser({ userId: user.id })))()}
                >
                  <ListRow tag="button" kind="action" icon="plus" title={text('ADD_USER_TO_GROUP')} />
                </DialogToggle>
              )}
            </ListSection>
            {!isFixed && (
              <ListSection header={text('SUBGROUPS')}>
                <Rows
                  rows={subgroups.map(each => (
                    <ListRow
                      key={each.id}
                      icon="users"
                      title={getGroupName(each)}
                      subTitle={getGroupMembershipSummary(each)}
                      actions={removing(each.name, () => dispatch(accessor.removeSubgroup({ subgroupId: each.id })))}
                    />
                  ))}
                />
                <DialogToggle
                  opens={picksSubgroup}
                  onResult={chosen => act(() => dispatch(accessor.addSubgroup({ subgroupId: chosen.id })))()}
                >
                  <ListRow tag="button" kind="action" icon="plus" title={text('ADMINISTRATION.ADD_SUBGROUP')} />
                </DialogToggle>
              </ListSection>
            )}
            <PlaceRows
              {...placesOfGroup(group, resources)}
              describe={({ roleId }) => {
                const found = findRole(roleId)
                return found && text(found.translateId)
              }}
              given={{ organization$, resources$ }}
              containerKey={$dialog.containerKey}
            />
            {!isFixed && (
              <ListSection>
                <ListRow
                  kind="destructive"
                  icon="trash"
                  title={text('DELETE_ORGANIZATION_GROUP')}
                  onPress={act(remove)}
                />
              </ListSection>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationGroupDialog: typeof OrganizationGroupDialog
  }
}
