import { component, ObservableValue, peek, text } from '#client/core'
import { ListRowInput } from '#client/ui'
import type { User } from '#contract/users'
import { validUsernameRegex } from '#shared/formats/usernames'
import { replaceDiacriticsWithAsciiCharacters } from '#shared/text/ascii'

const [shortestUsername, longestUsername, mostInitials] = [4, 100, 4]

function usernameError(typed: string): string | undefined {
  const username = replaceDiacriticsWithAsciiCharacters(typed)
  if (!username) return text('PROFILE.SETTINGS.USERNAME_ERRORS.REQUIRED')
  if (username.length > longestUsername)
    return text('PROFILE.SETTINGS.USERNAME_ERRORS.ABOVE_MAX', { max: longestUsername })
  if (username.length < shortestUsername)
    return text('PROFILE.SETTINGS.USERNAME_ERRORS.BELOW_MIN', { min: shortestUsername })
  return validUsernameRegex.test(username) ? undefined : text('PROFILE.SETTINGS.USERNAME_ERRORS.INVALID_CHARACTERS')
}
function initialsError(initials: string): string | undefined {
  if (!initials.trim()) return text('PROFILE.SETTINGS.INITIALS_ERRORS.REQUIRED')
  return [...initials].length > mostInitials
    ? text('PROFILE.SETTINGS.INITIALS_ERRORS.ABOVE_MAX', { max: mostInitials })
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
  save: (updates: { username?: string; initials?: string }) => Promise<unknown>
}

/** One of the short names of a person. What can't be saved gives way to what was there. */
export const ProfileField = component<ProfileFieldProps>('tavrikProfileField', ({ name$, user$, save }, scope) => {
  const name = peek(name$)
  const { label, errorOf, normalize } = fields[name]
  const stored = () => peek(user$)[name] ?? ''
  const typed$ = ObservableValue(stored())
  scope.own(
    user$.onChange((user, previous) => {
      if (peek(typed$) === (previous?.[name] ?? '')) typed$.setValue(user[name] ?? '')
    }),
  )
  const takeBack = () => typed$.setValue(stored())
  async function commit(): Promise<void> {
    const value = normalize(peek(typed$))
    if (errorOf(peek(typed$)) || value === stored()) return takeBack()
    await save({ [name]: value }).catch(takeBack)
  }
  return () => (
    <ListRowInput
      label={text(label)}
      value$={typed$}
      error={errorOf(typed$.getValue())}
      onCommit={() => void commit()}
      onEsc={takeBack}
    />
  )
})
