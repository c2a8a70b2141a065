import { isEqual } from 'es-toolkit'
import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, isConfirmed, ListRow, ListSection, List as Rows } from '#client/ui'
import type { Access } from '#contract/accesses'
import type { Group } from '#contract/groups'
import type { List } from '#contract/lists'
import type { User } from '#contract/users'
import { getRolesOf } from '#shared/people/roles'
import { RestrictionRows } from '../restrictions/restriction-rows'
import { canBeRestricted, isRestricted } from '../restrictions/restrictions'
import { toListRoleId } from './members'
import { openSharedPlace } from './shared-place'

interface ListAccessDetailsInput {
  list: List
  /** What it gets from the workspace stays as it is there: saved, the person or group has an access of its own. */
  access: Access
  user?: User
  group?: Group
}

/** Who comes by a link lets nobody else in; only strangers can add without reading. */
export const rolesFor = ({ provider }: Pick<Access, 'provider'>) =>
  getRolesOf('list').filter(({ id }) =>
    provider
      ? ['listUser', 'listContributor', 'readOnlyListUser', provider === 'public' && 'writeOnlyListUser'].includes(id)
      : id !== 'listOwner' && id !== 'writeOnlyListUser',
  )

/** The role of one access, and what its holder does not see. */
export const ListAccessDetailsDialog = defineDialog<ListAccessDetailsInput, Access>(
  'ListAccessDetailsDialog',
  { size: 'medium' },
  (props, scope, $dialog) => {
    const list = peek(props.list$)
    const access = peek(props.access$)
    const user = peek(props.user$)
    const group = peek(props.group$)
    const place = openSharedPlace(scope, { list })
    const roleId$ = ObservableValue(toListRoleId(access.roleId))
    const entryRestrictions$ = ObservableValue(access.entryRestrictions ?? null)
    const elementRestrictions$ = ObservableValue(access.elementRestrictions ?? null)
    const title =
      user?.fullname ??
      (group && scope.service('TavrikOrganizationService').getGroupName(group)) ??
      (access.provider === 'public' ? text('PUBLIC_ACCESS') : access.providerData?.name)

    function readChanges() {
      const held = {
        // What comes from the workspace has a role of there.
        roleId: toListRoleId(access.roleId),
        entryRestrictions: access.entryRestrictions ?? null,
        elementRestrictions: access.elementRestrictions ?? null,
      }
      const chosen = {
        roleId: peek(roleId$),
        entryRestrictions: peek(entryRestrictions$) ?? null,
        elementRestrictions: peek(elementRestrictions$) ?? null,
      }
      const changes = Object.fromEntries(
        Object.entries(chosen).filter(([key, value]) => !isEqual(value, held[key as keyof typeof held])),
      )
      return { chosen, changes }
    }
    const hasChanges = () => Object.keys(readChanges().changes).length > 0

    async function dropWhatTheRoleForbids(): Promise<boolean> {
      const restrictions = {
        entryRestrictions: peek(entryRestrictions$),
        elementRestrictions: peek(elementRestrictions$),
      }
      if (!isRestricted(restrictions) || canBeRestricted(peek(roleId$))) return true
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('ACCESS_ELEMENT_RESTRICTIONS_CONFIRMATION'),
        text: text('ACCESS_RESTRICTIONS_NOT_SUPPORTED_FOR_ROLE'),
        okButtonText: text('REMOVE_ACCESS_RESTRICTIONS'),
      })
      if (!(await isConfirmed(question))) return false
      entryRestrictions$.setValue(null)
      elementRestrictions$.setValue(null)
      return true
    }

    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      if (!isSubmit) return reject()
      // Somebody who thinks better of it goes back, and would have opened the list to a person all the same.
      const isLeft = reasonToClose === $dialog.reasonsToClose.backButtonClicked && hasChanges()
      if (isLeft && !(await isConfirmed(scope.service('TavrikConfirmService').confirmUnsavedChanges()))) return reject()
      if (!(await dropWhatTheRoleForbids())) return
      const { chosen, changes } = readChanges()
      if (!Object.keys(changes).length) return resolve(access)
      const saving = place.isDirect(access)
        ? place.update(access, changes)
        : user
          ? place.addUser(user, chosen)
          : place.addGroup(group as Group, chosen)
      // The page says why it failed; what was chosen stays for another try.
      const isSaved = await saving.then(
        () => true,
        () => false,
      )
      if (isSaved) resolve({ ...access, ...changes })
    })

    return () => (
      <>
        <DialogHeader title={title || text('ACCESS')} submit={text('BUTTONS.SAVE')} />
        <DialogContent>
          <Rows>
            <ListSection header={text('SHARING.ROLE')}>
              {rolesFor(access).map(({ id, translateId, descriptionTranslateId }) => (
                <ListRow
                  key={id}
                  title={text(translateId)}
                  subTitle={text(descriptionTranslateId)}
                  isSelected={id === roleId$.getValue()}
                  isDisabled={!place.may('assignRoles')}
                  onPress={() => roleId$.setValue(id)}
                />
              ))}
            </ListSection>
            <RestrictionRows
              list={list}
              roleId={roleId$.getValue()}
              accessUuid={access.uuid}
              entryRestrictions$={entryRestrictions$}
              elementRestrictions$={elementRestrictions$}
            />
          </Rows>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ListAccessDetailsDialog: typeof ListAccessDetailsDialog
  }
}
