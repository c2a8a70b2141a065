import '../dialogs/filter-dialogs.css'
import { compact } from 'es-toolkit'

import { ignoreCancel, keepTrying, ObservableValue, peek, text } from '#client/core'
import {
  Avatar,
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  faceOf,
  ListRow,
  ListSection,
  multiSelectDialog,
  Tab,
  Tabs,
} from '#client/ui'
import type { Group } from '#contract/groups'
import type { UserFilter } from '#contract/people'
import type { User } from '#contract/users'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { byId } from '#shared/people/groups'

interface UserFilterInput {
  userFilter: UserFilter
  /** Without them: those whom the user knows, and the groups of the user's organization. */
  users?: readonly User[]
  groups?: readonly Group[]
}

/** Everybody. */
export const defaultUserFilter: UserFilter = { mode: 'denyList', userIds: [], groupIds: [] }

/** Whose rows a view shows: of all but some people and groups, or only of some. */
export const UserFilterDialog = defineDialog<UserFilterInput, UserFilter>(
  'UserFilterDialog',
  { size: 'small', isForm: true },
  (props, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const store = scope.service('TavrikStore')
    const organizations = scope.service('TavrikOrganizationService')
    const given = peek(props.userFilter$)
    const mode$ = ObservableValue(given.mode)
    const userIds$ = ObservableValue(given.userIds ?? [])
    const groupIds$ = ObservableValue(given.groupIds ?? [])
    scope.own(
      mode$.onChange(() => {
        userIds$.setValue([])
        groupIds$.setValue([])
      }),
    )
    const users$ = ObservableValue(peek(props.users$) ?? [])
    const groups$ = ObservableValue(peek(props.groups$) ?? [])
    if (!peek(props.users$)) keepTrying(scope, async () => users$.setValue(await store.users().load()))()
    if (!peek(props.groups$))
      keepTrying(scope, async () => groups$.setValue(await organizations.getGroupsForOrganizationOfCurrentUser()))()

    $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => {
      if (!isSubmit && reasonToClose !== reasonsToCloseDialog.clickOutside) return reject()
      return resolve({ mode: peek(mode$), userIds: peek(userIds$), groupIds: peek(groupIds$) })
    })

    /** Those that are known, in the order in which they were chosen. */
    const chosen = <T extends { id: number }>(ids: readonly number[], all: readonly T[]) => {
      const known = byId(all)
      return compact(ids.map(id => known.get(id)))
    }
    async function choose<T extends { id: number }>(
      ids$: ObservableValue<readonly number[]>,
      { title, options, nameOf }: { title: string; options: readonly T[]; nameOf: (option: T) => string },
    ): Promise<void> {
      const named = options.map(option => ({ id: option.id, name: nameOf(option) }))
      const result = await multiSelectDialog(dialogs, {
        title,
        options: named,
        key: 'id',
        displayKey: 'name',
        allowEmptySelection: true,
        initialOptions: chosen(peek(ids$), named),
      })
        .open()
        .catch(ignoreCancel)
      if (result) ids$.setValue(result.map(({ id }) => id))
    }
    const removal = (ids$: ObservableValue<readonly number[]>, id: number, name: string) => (
      <Button
        kind="quiet"
        size="s"
        icon="x"
        label={text('PERSONAL_VIEWS.SOURCES.REMOVE', { name })}
        onPress={() => ids$.setValue(peek(ids$).filter(each => each !== id))}
      />
    )
    const chooseUsers = () =>
      choose(userIds$, {
        title: text('USER_FILTER.PEOPLE'),
        options: peek(users$),
        nameOf: ({ fullname }) => fullname,
      })
    const chooseGroups = () =>
      choose(groupIds$, {
        title: text('USER_FILTER.GROUPS'),
        options: peek(groups$),
        nameOf: organizations.getGroupName,
      })

    return () => (
      <>
        <DialogHeader title={text('USER_FILTER.TITLE')} submit={text('BUTTONS.SAVE')} />
        <DialogContent>
          <div class="tavrik-filter-mode">
            <Tabs label={text('USER_FILTER.TITLE')} value$={mode$}>
              <Tab of="denyList">{text('PERSONAL_VIEWS.SOURCES.ALL')}</Tab>
              <Tab of="allowList">{text('PERSONAL_VIEWS.SOURCES.SELECTED')}</Tab>
            </Tabs>
          </div>
          <ListSection>
            {chosen(userIds$.getValue(), users$.getValue()).map(user => (
              <ListRow
                key={`user ${user.id}`}
                left={<Avatar {...faceOf(user)} isDecoration />}
                title={user.fullname}
                actions={removal(userIds$, user.id, user.fullname)}
              />
            ))}
            {chosen(groupIds$.getValue(), groups$.getValue()).map(group => (
              <ListRow
                key={`group ${group.id}`}
                icon="users-group"
                title={organizations.getGroupName(group)}
                actions={removal(groupIds$, group.id, organizations.getGroupName(group))}
              />
            ))}
            <ListRow icon="plus" kind="action" title={text('USER_FILTER.PEOPLE')} onPress={() => void chooseUsers()} />
            {groups$.getValue().length > 0 && (
              <ListRow
                icon="plus"
                kind="action"
                title={text('USER_FILTER.GROUPS')}
                onPress={() => void chooseGroups()}
              />
            )}
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserFilterDialog: typeof UserFilterDialog
  }
}
