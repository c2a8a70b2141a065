/**
 * Collects who is to get access to a list or workspace that is still being made. The dialog around it makes the
 * accesses afterwards.
 */

import { component, type Observable, type ObservableValue, peek, text } from '#client/core'
import { namePeople } from '#client/lists'
import { Avatar, Button, DialogToggle, dialogAround, faceOf, ListRow, ListSection, load } from '#client/ui'
import type { PreparedAccess } from '#contract/accesses'
import type { Workspace } from '#contract/lists'
import { roles } from '#shared/people/roles'
import type { ChosenMember } from '../adding/add-member.dialog'

/** Whoever is there already keeps their place. */
export function withPreparedAccess(
  prepared: readonly PreparedAccess[],
  { user, invite }: Omit<PreparedAccess, 'key'>,
): readonly PreparedAccess[] {
  const added = user
    ? { key: `user_${user.id}`, user }
    : invite && { key: `invite_${invite.email.toLowerCase()}`, invite }
  if (!added) return prepared
  const at = prepared.findIndex(({ key }) => key === added.key)
  return at < 0 ? [...prepared, added] : prepared.with(at, added)
}

interface PreparedAccessesProps {
  /** "LIST", or anything else for a workspace. */
  resource: string
  /** Into which new people may be invited. */
  organizationId$?: Observable<number | null | undefined>
  /** Its members get in by themselves: whoever made a list of their own there took it for private. */
  folder$?: Observable<Workspace | undefined>
  preparedAccesses$: ObservableValue<readonly PreparedAccess[]>
  translateValues?: Record<string, string | number>
}

export const PreparedAccesses = component<PreparedAccessesProps>('tavrikPreparedAccesses', (props, scope) => {
  const { resource$, organizationId$, folder$, preparedAccesses$, translateValues$ } = props
  const { currentUser$ } = scope.service('AuthenticationService')

  const dialogs = scope.service('TavrikUiDialogService')
  const containerKey = dialogAround(scope)?.containerKey

  function makePicker() {
    const disabledUserIds = [peek(currentUser$), ...peek(preparedAccesses$).map(({ user }) => user)].flatMap(
      user => user?.id ?? [],
    )
    return dialogs.createDialog(
      'AddMemberDialog',
      { title: text('ADD_MEMBER'), organizationId: peek(organizationId$), disabledUserIds },
      { containerKey },
    )
  }
  const add = (chosen: ChosenMember | null) =>
    preparedAccesses$.setValue(withPreparedAccess(peek(preparedAccesses$), chosen ?? {}))
  const remove = (key: string) => preparedAccesses$.setValue(peek(preparedAccesses$).filter(each => each.key !== key))

  const inFolder = load(scope, [folder$], async folder => {
    const users = folder ? scope.service('TavrikStore').workspaceUsers({ workspaceId: folder.id }) : undefined
    const everybody = (await users?.load({ includeParentAccesses: true })) ?? []
    return everybody.filter(({ id }) => id !== peek(currentUser$)?.id)
  })
  /** Colleagues who see single projects of a folder are none of its members: what is new there they don't see. */
  function tellOfFolder(): string | undefined {
    const folder = folder$.getValue()?.name
    const state = inFolder.state$.getValue()
    if (!folder || state.at === 'loading') return undefined
    // Not everybody may know who is in it.
    if (state.at === 'failed') return text('PREPARED_ACCESSES.FROM_FOLDER', { folder })
    const names = namePeople(state.value)
    return text(names ? 'PREPARED_ACCESSES.ALSO_FROM_FOLDER' : 'PREPARED_ACCESSES.NOBODY_FROM_FOLDER', {
      folder,
      names,
    })
  }

  return () => {
    const [owner, admin] = (
      resource$.getValue() === 'LIST'
        ? [roles.listOwner, roles.listAdmin]
        : [roles.workspaceOwner, roles.workspaceAdmin]
    ).map(({ translateId }) => text(translateId, translateValues$.getValue()))
    const self = currentUser$.getValue()
    return (
      <ListSection header={text('MEMBERS')} footer={tellOfFolder()}>
        {self && (
          <ListRow left={<Avatar {...faceOf(self)} size="m" isDecoration />} title={self.fullname} subTitle={owner} />
        )}
        {preparedAccesses$.getValue().map(({ key, user, invite }) => {
          const name = user?.fullname ?? invite?.name ?? ''
          return (
            <ListRow
              key={key}
              left={<Avatar {...(user ? faceOf(user) : { name })} size="m" isDecoration />}
              title={name}
              subTitle={invite?.email ?? admin}
              right={
                <Button
                  kind="quiet"
                  size="s"
                  icon="x"
                  label={text('PREPARED_ACCESSES.REMOVE', { name })}
                  onPress={() => remove(key)}
                />
              }
            />
          )
        })}
        <DialogToggle opens={makePicker} onResult={add}>
          <ListRow tag="button" kind="action" icon="plus" title={text('ADD_MEMBER')} />
        </DialogToggle>
      </ListSection>
    )
  }
})
