/** What the first screens need to know of activities. Those who sign in would load all kinds of them else. */

/** Which activities a load asks for. */
export const activityFilters = {
  NONE: 0,
  SYSTEM_MESSAGES: 1,
  COMMENTS: 2,
  /** Only the server can answer this one. */
  DELETED_AT: 3,
  CHAT: 4,
  PRIVATE_CHAT: 5,
} as const

/** What a comment carries besides its text. */
export const enrichmentTypes = {
  LIST_ENTRY: 'ListEntry',
  FILE: 'File',
  LINK: 'Link',
  /** A remark on a passage of a shared document. */
  DOCUMENT_COMMENT: 'DocumentComment',
} as const
