/** The add-ons of lists and of people. One with a `key` keeps its settings there, and is on while they are set. */

interface Addon {
  readonly id: string
  readonly key?: string
  readonly iconClassNames: string
  readonly iconContainerClassNames: string
  /** Keys of texts. */
  readonly name: string
  readonly description: string
}

export const listAddons = {
  /** On while the list has a background. */
  THEMES: {
    id: 'themes',
    iconClassNames: 'fa fa-paint-brush',
    iconContainerClassNames: 'tavrik-list-addon-themes',
    name: 'LIST_ADD_ONS.THEMES.NAME',
    description: 'LIST_ADD_ONS.THEMES.DESCRIPTION',
  },
  /** Switched off by disconnecting the calendar. */
  CALENDAR_SYNC: {
    id: 'calendar-sync',
    key: 'calendarSync',
    iconClassNames: 'ti ti-updated',
    iconContainerClassNames: 'tavrik-list-addon-calendar-sync',
    name: 'LIST_ADD_ONS.CALENDAR_SYNC.NAME',
    description: 'LIST_ADD_ONS.CALENDAR_SYNC.DESCRIPTION',
  },
  ICAL_LINK: {
    id: 'ical-link',
    key: 'icalLink',
    iconClassNames: 'ti ti-calendar',
    iconContainerClassNames: 'tavrik-list-addon-ical-link',
    name: 'LIST_ADD_ONS.ICAL_LINK.NAME',
    description: 'LIST_ADD_ONS.ICAL_LINK.DESCRIPTION',
  },
  EMAILS: {
    id: 'emails',
    key: 'emails',
    iconClassNames: 'ti ti-mail',
    iconContainerClassNames: 'tavrik-list-addon-emails',
    name: 'LIST_ADD_ONS.EMAIL_TO_LIST.NAME',
    description: 'LIST_ADD_ONS.EMAIL_TO_LIST.DESCRIPTION',
  },
  COLORFUL_ENTRIES: {
    id: 'colorfulEntries',
    key: 'colorfulEntries',
    iconClassNames: 'ti ti-labels',
    iconContainerClassNames: 'tavrik-list-addon-colorful-entries',
    name: 'LIST_ADD_ONS.COLORFUL_ENTRIES.NAME',
    description: 'LIST_ADD_ONS.COLORFUL_ENTRIES.DESCRIPTION',
  },
} as const satisfies Record<string, Addon>

export const userAddons = {
  USER_CALENDAR: {
    id: 'user-calendar',
    key: 'userCalendarSettings',
    iconClassNames: 'ti ti-mode-calendar-number',
    iconContainerClassNames: 'tavrik-user-addon-calendar',
    name: 'USER_ADD_ONS.USER_CALENDAR.NAME',
    description: 'USER_ADD_ONS.USER_CALENDAR.DESCRIPTION',
  },
  USER_TAGS: {
    id: 'favorites',
    key: 'userTagsSettings',
    iconClassNames: 'ti ti-favorites-o',
    iconContainerClassNames: 'tavrik-user-addon-favorites',
    name: 'USER_ADD_ONS.USER_TAGS.NAME',
    description: 'USER_ADD_ONS.USER_TAGS.DESCRIPTION',
  },
  USER_ASSIGNMENTS: {
    id: 'assignments',
    key: 'assignmentsViewSettings',
    iconClassNames: 'ti ti-members-o',
    iconContainerClassNames: 'tavrik-user-addon-assignments',
    name: 'USER_ADD_ONS.USER_ASSIGNMENTS.NAME',
    description: 'USER_ADD_ONS.USER_ASSIGNMENTS.DESCRIPTION',
  },
  /** On while the person signs in with a second factor. */
  TWO_FACTOR_AUTHENTICATION: {
    id: 'two-fa',
    iconClassNames: 'ti ti-private',
    iconContainerClassNames: 'tavrik-user-addon-two-factor-authentication',
    name: '2FA.TITLE',
    description: '2FA.DESCRIPTION',
  },
  USER_FILES: {
    id: 'user-files',
    key: 'userFilesSettings',
    iconClassNames: 'ti ti-attachment',
    iconContainerClassNames: 'tavrik-user-addon-files',
    name: 'QUOTAS.FILES',
    description: 'USER_ADD_ONS.USER_FILES.DESCRIPTION',
  },
} as const satisfies Record<string, Addon>

/** The parts of a mail that the add-on EMAILS writes into fields. Its settings map each to a field. */
export const emailFields = {
  SUBJECT: 'subject',
  BODY: 'body',
  SENDER: 'sender',
  DATE: 'date',
  ASSIGN_TO: 'assignTo',
  ATTACHMENTS: 'attachments',
} as const
export type EmailField = (typeof emailFields)[keyof typeof emailFields]
