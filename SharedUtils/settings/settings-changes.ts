/** Changes of a person's settings that store and server work out alike. Each answers the top-level keys to set. */
import { isUndefined, omitBy } from 'es-toolkit'
import type { PayloadOf } from '#contract/define'
import type { StoredSettings } from './settings'

export function withBackground(
  settings: StoredSettings | undefined,
  { deviceType, ...background }: PayloadOf<'UPDATE_CURRENT_USER_BACKGROUND'>,
): StoredSettings {
  const key = `${deviceType}Background`
  return { [key]: { ...(settings as Record<string, object> | undefined)?.[key], ...omitBy(background, isUndefined) } }
}

export const freshOnboarding = {
  textfieldInfoDismissed: false,
  listElementSettingsInfoDismissed: false,
  themeOnboardingDismissed: false,
  addElementExampleInDetailsViewDismissed: false,
  userAssignmentsInfoDismissed: false,
  userTagsInfoDismissed: false,
  inAppOnboardingCompleted: false,
} as StoredSettings
