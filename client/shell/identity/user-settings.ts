/**
 * What the person has chosen, filled with what the app and the language suggest. A guest's choices last as long as the
 * tab.
 */
import { getLanguage, type Needs, type Observable, peek, type Scope, writeDayFirst } from '#client/core'
import type { User } from '#contract/users'
import { mergeSettings, type SettingsChange } from '#shared/settings/chat-settings'
import {
  getLocalizedUserSettings,
  getUserSettingsForAppWithDefaults,
  type StoredSettings,
  type UserSettings,
} from '#shared/settings/settings'

declare module '#shared/settings/settings' {
  interface UserSettings {
    /** Which parts of the navigation are unfolded. */
    navigationContentVisibility?: Record<string, boolean>
  }
}

type DispatchOptions = Parameters<Needs<'TavrikStore'>['TavrikStore']['dispatch']>[1]
export type UserSettingsService = ReturnType<typeof makeUserSettings>

export const deviceTimezone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone

function findTimezone(name: string | undefined): string | undefined {
  try {
    return name && new Intl.DateTimeFormat('en', { timeZone: name }).resolvedOptions().timeZone
  } catch {
    return undefined
  }
}

export function makeUserSettings(
  scope: Scope,
  user$: Observable<User | null>,
  { TavrikStore, SessionStorageService, globals }: Needs<'TavrikStore' | 'SessionStorageService' | 'globals'>,
) {
  const ofGuest$ = scope.PersistedObservableValue<StoredSettings>({
    key: 'tavrik-guest-user-settings',
    value: {},
    storage: SessionStorageService,
  })
  const userSettings$: Observable<UserSettings> = scope.DistinctObservableValue(() => {
    const user = user$.getValue()
    const chosen = (user ? user.settings : ofGuest$.getValue()) ?? {}
    const userSettings = {
      ...getLocalizedUserSettings(chosen.language ?? getLanguage(), user ? null : navigator.language),
      ...chosen,
    }
    return getUserSettingsForAppWithDefaults({ appType: globals.appType, userSettings })
  })

  scope.own(userSettings$.stream(({ dateFormat }) => writeDayFirst(dateFormat.startsWith('D'))))

  /** By itself: whatever writes a date follows it, and the user changes with each setting. */
  const timezone$ = scope.DistinctObservableValue(() => user$.getValue()?.timezone)

  /** Merged by top-level key, and chats by their `uuid`. */
  async function updateUserSettings(settings: SettingsChange, options?: DispatchOptions): Promise<User | null> {
    if (peek(user$))
      return TavrikStore.dispatch(TavrikStore.currentUser().updateSettings(settings), {
        addToUndoStack: false,
        ...options,
      })
    ofGuest$.setValue({ ...peek(ofGuest$), ...mergeSettings(peek(ofGuest$), settings) })
    return null
  }

  const isNavigationContentVisible = (key: string): boolean =>
    userSettings$.getValue().navigationContentVisibility?.[key] ?? true

  return {
    userSettings$,
    /** A drawing that reads them follows them. */
    getUserSettings: (): UserSettings => userSettings$.getValue(),
    updateUserSettings,
    isNavigationContentVisible,
    toggleNavigationContentVisible: (key: string) =>
      updateUserSettings({
        navigationContentVisibility: {
          ...peek(userSettings$).navigationContentVisibility,
          [key]: !isNavigationContentVisible(key),
        },
      }),

    getTimezone: (): string => timezone$.getValue() ?? deviceTimezone(),
    /** Without a name that is known, the device's zone. */
    async setTimezone(name?: string): Promise<User | null> {
      const user = peek(user$)
      const timezone = findTimezone(name) || deviceTimezone()
      return user && timezone && timezone !== user.timezone ? TavrikStore.changeTimezone({ timezone }) : user
    },
  }
}
