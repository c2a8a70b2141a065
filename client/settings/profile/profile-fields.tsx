import { component, ObservableValue, peek, text } from '#client/core'
import { ListRow, ListRowInput } from '#client/ui'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { validUsernameRegex } from '#shared/formats/usernames'
import { replaceDiacriticsWithAsciiCharacters } from '#shared/text/ascii'

const minUsernameLength = 4
const maxUsernameLength = 100
const maxInitials = 4

function usernameError(typed: string): string | undefined {
  const username = replaceDiacriticsWithAsciiCharacters(typed)
  if (!username) return text('PROFILE.SETTINGS.USERNAME_ERRORS.REQUIRED')
  if (username.length > maxUsernameLength)
    return text('PROFILE.SETTINGS.USERNAME_ERRORS.ABOVE_MAX', { max: maxUsernameLength })
  if (username.length < minUsernameLength)
    return text('PROFILE.SETTINGS.USERNAME_ERRORS.BELOW_MIN', { min: minUsernameLength })
  return validUsernameRegex.test(username) ? undefined : text('PROFILE.SETTINGS.USERNAME_ERRORS.INVALID_CHARACTERS')
}
function initialsError(initials: string): string | undefined {
  if (!initials.trim()) return text('PROFILE.SETTINGS.INITIALS_ERRORS.REQUIRED')
  return [...initials].length > maxInitials
    ? text('PROFILE.SETTINGS.INITIALS_ERRORS.ABOVE_MAX', { max: maxInitials })
    : undefined
}

const fields = {
  username: {
    label: 'PROFILE.SETTINGS.USERNAME',
    errorOf: usernameError,
    normalize: replaceDiacriticsWithAsciiCharacters,
  },
  initials: { label: 'PROFILE.SETTINGS.INITIALS', errorOf: initialsError, normalize: (typed: string) => typed.trim() },
} as const

interface ProfileFieldProps {
  name: keyof typeof fields
  user: User
  /** Without the right to change it, it is only shown. */
  canEdit?: boolean
  /** Rejects with what the server says. */
  save: (updates: { username?: string; initials?: string }) => Promise<unknown>
}

/** One of the short names of a person. What the server refuses stays, and the field says why. */
export const ProfileField = component<ProfileFieldProps>(
  'tavrikProfileField',
  ({ name$, user$, canEdit$, save }, scope) => {
    const name = peek(name$)
    const { label, errorOf, normalize } = fields[name]
    const stored = () => peek(user$)[name] ?? ''
    const typed$ = ObservableValue(stored())
    const refused$ = ObservableValue<{ value: string; why: string } | null>(null)
    const refusal$ = scope.ComputedObservableValue(() => {
      const refused = refused$.getValue()
      return refused?.value === normalize(typed$.getValue()) ? refused.why : undefined
    })
    /** What the server has not accepted yet. Refused, it gives way to the former name, which is no change from elsewhere. */
    let sent: string | undefined
    scope.own(
      user$.onChange((user, previous) => {
        const former = previous?.[name] ?? ''
        if (peek(typed$) === former && former !== sent) typed$.setValue(user[name] ?? '')
      }),
    )
    function takeBack(): void {
      refused$.setValue(null)
      typed$.setValue(stored())
    }
    function tellRefusal(value: string, error: unknown): void {
      const isTaken = TavrikError.from(error).key === 'RESOURCE_ALREADY_EXISTS'
      const why = text(isTaken ? 'PROFILE.SETTINGS.USERNAME_ERRORS.TAKEN' : 'PROFILE.SETTINGS.NOT_SAVED')
      // The field may be gone by now.
      if (scope.isEnded)
        scope.service('ToastService').error(text('PROFILE.SETTINGS.NAME_NOT_SAVED'), { message: value })
      else refused$.setValue({ value, why })
    }
    async function commit(): Promise<void> {
      const value = normalize(peek(typed$))
      if (errorOf(peek(typed$)) || value === stored()) return takeBack()
      sent = value
      typed$.setValue(value)
      refused$.setValue(null)
      await save({ [name]: value }).then(
        () => {
          sent = undefined
        },
        error => tellRefusal(value, error),
      )
    }
    // A page that is loaded anew takes the focus from nothing.
    scope.own(scope.service('TavrikGlobalEventService').saveBeforeUnload(commit))
    return () =>
      canEdit$.getValue() === false ? (
        <ListRow title={text(label)} subTitle={text('PROFILE.SETTINGS.MANAGED')} right={user$.getValue()[name]} />
      ) : (
        <ListRowInput
          label={text(label)}
          value$={typed$}
          error={errorOf(typed$.getValue()) ?? refusal$.getValue()}
          onCommit={() => void commit()}
          onEsc={takeBack}
        />
      )
  },
)
