import { anyStringMatches, type Observable, ObservableValue, text } from '#client/core'
import type { OpenListView } from '#client/lists'
import { tavrikAssignedToUserId$ } from '#client/lists/tags'
import {
  Avatar,
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  faceOf,
  ListRow,
  ListSection,
  NothingFound,
  SearchField,
} from '#client/ui'
import type { PublicUser } from '#contract/accounts'

interface UserAssignmentsFilterInput {
  /** Its settings name those who were chosen last. */
  view?: Pick<OpenListView, 'settings$'>
  suggestedUsers$?: Observable<readonly PublicUser[]>
}

const step = 50

/** Whose assignments are shown. */
export const UserAssignmentsFilterDialog = defineDialog<UserAssignmentsFilterInput>(
  'UserAssignmentsFilterDialog',
  { size: 'small', isForm: false },
  ({ view$, suggestedUsers$ }, scope, $dialog) => {
    const { currentUser$ } = scope.service('AuthenticationService')
    const query$ = ObservableValue('')
    const limit$ = ObservableValue(step)
    const matches = ({ fullname }: Pick<PublicUser, 'fullname'>) =>
      anyStringMatches([fullname ?? ''], query$.getValue().trim())
    const getSuggested = () => (suggestedUsers$.getValue() ?? []).filter(({ id }) => id !== currentUser$.getValue()?.id)
    const getRecent = () => {
      const { recentUserIds = [] } = (view$.getValue()?.settings$.getValue() ?? {}) as {
        recentUserIds?: readonly number[]
      }
      return recentUserIds.flatMap(id => getSuggested().find(user => user.id === id) ?? [])
    }
    const draw = (user: PublicUser) => (
      <ListRow
        key={user.id}
        left={<Avatar {...faceOf(user)} isDecoration />}
        title={user.fullname}
        isSelected={user.id === (tavrikAssignedToUserId$.getValue() ?? currentUser$.getValue()?.id)}
        onPress={() => {
          tavrikAssignedToUserId$.setValue(user.id)
          void $dialog.submit()
        }}
      />
    )
    return () => {
      const recent = getRecent()
      const current = currentUser$.getValue() as PublicUser | null
      const others = getSuggested().filter(user => !recent.includes(user) && matches(user))
      const isNobodyFound = !others.length && !recent.some(matches) && !(current && matches(current))
      return (
        <>
          <DialogHeader title={text('SELECT_USER')} />
          <DialogContent>
            <SearchField value$={query$} autofocus />
            {isNobodyFound && <NothingFound search={query$.getValue()} onClear={() => query$.setValue('')} />}
            <ListSection>{current && matches(current) && draw(current)}</ListSection>
            <ListSection header={recent.some(matches) && text('ADD_ENTRY_CONTROL.RECENTLY_SELECTED')}>
              {recent.filter(matches).map(draw)}
            </ListSection>
            <ListSection>{others.slice(0, limit$.getValue()).map(draw)}</ListSection>
            {others.length > limit$.getValue() && (
              <Button kind="quiet" isWide onPress={() => limit$.setValue(limit$.getValue() + step)}>
                {text('ASSIGNMENTS.SHOW_MORE')}
              </Button>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserAssignmentsFilterDialog: typeof UserAssignmentsFilterDialog
  }
}
