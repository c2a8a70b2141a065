/** The outside services that files come from and events go to. */
import type { ValueOf } from './value-of'

/** The `provider` of a file that is linked, not stored. */
export const thirdPartyFileProviders = {
  LINK: 'Link',
  BOX: 'Box',
  DROPBOX: 'Dropbox',
  GOOGLE_DRIVE: 'Google Drive',
  ONE_DRIVE: 'OneDrive',
} as const
export type ThirdPartyFileProvider = ValueOf<typeof thirdPartyFileProviders>

/** The webhook providers that are shown by their names; the rest stands together as other connectors. */
export const webhookProviders = {
  zapier: { id: 'zapier', name: 'Zapier', iconClassNames: 'ti ti-zapier' },
  msteams: { id: 'msteams', name: 'Microsoft Teams', iconClassNames: 'ti ti-msteams' },
} as const

/** The event that fires a webhook. Label and description: TRIGGER_TYPES.<name> and TRIGGER_TYPE_DESCRIPTIONS.<name>. */
export const triggerTypes = {
  NEW_ENTRIES: 0,
  NEW_ACTIVITIES: 1,
  NEW_NOTIFICATIONS: 2,
  NEW_ACTIVITIES_WITH_FILTER_SYSTEM_MESSAGES: 3,
  NEW_ACTIVITIES_WITH_FILTER_COMMENTS: 4,
  ENTRIES_CHANGED_FOR_ELEMENT: 5,
} as const
export type TriggerType = ValueOf<typeof triggerTypes>
