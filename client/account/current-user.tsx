/** The person at the screen, as other screens show them: their face, and their name with how things stand. */
import './current-user.css'
import { component, type Observable, ObservableValue, peek, type Scope, stringifyConnection, text } from '#client/core'
import { Avatar } from '#client/ui'

/** Beside their name, or inside a control that has one. */
export const CurrentUserAvatar = component<{ size?: 'm' | 'l' }>('tavrikCurrentUserAvatar', ({ size$ }, scope) => {
  const [{ currentUser$, getFullname }, { fileUrl }] = [
    scope.service('AuthenticationService'),
    scope.service('TavrikUrlService'),
  ]
  return () => {
    const user = currentUser$.getValue()
    const src = user?.isImagePreferred && user.imageLink ? fileUrl({ fileShortId: user.imageLink }) : undefined
    return (
      <Avatar
        name={getFullname(user)}
        initials={user?.initials}
        src={src}
        icon={user ? undefined : 'user'}
        size={size$.getValue()}
        isDecoration
      />
    )
  }
})

/** A synchronisation that is over sooner is not worth a word. */
const slowSync = 2000

/** What is worth saying of the connection or the synchronisation; mostly nothing. */
export function followStatusLine(scope: Scope): Observable<string> {
  const store = scope.service('TavrikStore')
  const connection$ = ObservableValue(store.getConnection())
  const isSynchronizing$ = ObservableValue(false)
  scope.own(store.onConnectionChanged(connection => connection$.setValue(connection)))
  scope.own(store.onSyncStatusChanged(status => isSynchronizing$.setValue(status.inProgress)))
  const hasLasted$ = scope.DebouncedObservableValue(isSynchronizing$, slowSync)
  return scope.ComputedObservableValue(() => {
    const connection = connection$.getValue()
    if (!connection.onLine) return stringifyConnection(connection)
    return isSynchronizing$.getValue() && hasLasted$.getValue() ? text('SYNCHRONIZING') : ''
  })
}

interface StatusHeaderProps {
  size?: 'm' | 'l'
  /** Of who names it as well. Two that are followed apart begin and end at different moments. */
  statusLine$?: Observable<string>
  /** Beside a text that says the same. */
  isDecoration?: boolean
}

/** Face, name and status line: the content of a row or a button. */
export const CurrentUserStatusHeader = component<StatusHeaderProps>(
  'tavrikCurrentUserStatusHeader',
  ({ size$, statusLine$, isDecoration$ }, scope) => {
    const { currentUser$, getFullname } = scope.service('AuthenticationService')
    const status$ = peek(statusLine$) === undefined ? followStatusLine(scope) : statusLine$
    return () => (
      <span class="tavrik-current-user" aria-hidden={isDecoration$.getValue()}>
        <CurrentUserAvatar size={size$.getValue()} />
        <span class="tavrik-current-user__words">
          <span class="ui-truncate" dir="auto">
            {getFullname(currentUser$.getValue())}
          </span>
          {status$.getValue() && <span class="tavrik-current-user__status ui-truncate">{status$.getValue()}</span>}
        </span>
      </span>
    )
  },
)
