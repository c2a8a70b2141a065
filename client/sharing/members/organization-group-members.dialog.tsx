import { peek, text } from '#client/core'
import {
  Avatar,
  DialogContent,
  DialogHeader,
  defineDialog,
  Empty,
  faceOf,
  ListRow,
  ListSection,
  Loaded,
  load,
} from '#client/ui'

/** Who is in a group, also through the groups in it. */
export const OrganizationGroupMembersDialog = defineDialog<{ groupId: number }>(
  'OrganizationGroupMembersDialog',
  { size: 'small', isForm: false },
  ({ groupId$ }, scope) => {
    const group = scope.service('TavrikStore').group({ id: peek(groupId$) })
    const { getGroupName } = scope.service('TavrikOrganizationService')
    const users = load(scope, () => group.resolveUsers())
    const named = load(scope, () => group.load())
    return () => {
      const state = named.state$.getValue()
      return (
        <>
          <DialogHeader title={state.at === 'loaded' ? getGroupName(state.value) : text('GROUPS')} />
          <DialogContent>
            <Loaded of={users} empty={<Empty icon="users" title={text('SHARING.EMPTY_GROUP')} />}>
              {members => (
                <ListSection>
                  {members.map(user => (
                    <ListRow
                      key={user.id}
                      left={<Avatar {...faceOf(user)} size="l" isDecoration />}
                      title={user.fullname}
                      subTitle={user.username}
                    />
                  ))}
                </ListSection>
              )}
            </Loaded>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationGroupMembersDialog: typeof OrganizationGroupMembersDialog
  }
}
