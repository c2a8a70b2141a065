/**
 * The failures that the system tells apart. An error keeps its name on every road: server, store, page.
 * Codes, names and texts are a contract with servers and stored data: they never change.
 */
interface Row {
  /**
   * `errorKeyOf` searches by this and takes the first match, so a second row with the same code
   * could not be reached.
   */
  readonly code: string
  /**
   * Written into records by `toRecord`. `from` goes by the code and so ends up with the status of
   * the row in its own table.
   */
  readonly statusCode: number
  /** Its title, in English. */
  readonly name: string
  /**
   * A row may have both translate ids, one or none: `LIST_ELEMENT_NOT_FOUND` has one for its title
   * alone, `PASSWORD_MISMATCH` one for its text alone.
   */
  readonly nameTranslateId?: string
  /**
   * May have places such as `$1`, counted from 1, which `TavrikError.filled` replaces. An error
   * made with `new` from such a row shows them unreplaced. This is also the message where none is
   * given.
   */
  readonly description: string
  /**
   * Handed out by the getter of the same name as long as an error still has exactly this row's
   * description.
   */
  readonly descriptionTranslateId?: string
}

/**
 * `as const` keeps each code and translate id as a literal type, from which the types below the
 * table are drawn, and `satisfies` checks the rows against `Row` without widening them. Annotated
 * as a plain record instead, the table would have any string as its key, and a misspelt key would
 * compile. Keys are for code and do not stand in a record; the code does. A new row therefore
 * needs a code that no other row has.
 */
export const TavrikErrorCodes = {
  UNKNOWN_ERROR: {
    code: 'S1',
    statusCode: 500,
    name: 'Unknown Error',
    nameTranslateId: 'ERRORS.UNKNOWN_ERROR.NAME',
    description: 'Something went wrong, sorry about that.',
    descriptionTranslateId: 'ERRORS.UNKNOWN_ERROR.DESCRIPTION',
  },
  RESOURCE_CHANGE_FAILED: {
    code: 'S3',
    statusCode: 500,
    name: 'Resource could not be changed',
    description: 'Resource could not be changed.',
  },
  NOT_AVAILABLE_OFFLINE: {
    code: 'S6',
    statusCode: 500,
    name: 'Not available offline',
    nameTranslateId: 'ERRORS.NOT_AVAILABLE_OFFLINE.NAME',
    description: 'This feature is not available in offline mode.',
    descriptionTranslateId: 'ERRORS.NOT_AVAILABLE_OFFLINE.DESCRIPTION',
  },
  TIMEOUT: {
    code: 'S7',
    statusCode: 500,
    name: 'Operation timed out',
    description: 'The request took too long to complete. Please try again.',
  },
  MAINTENANCE: {
    code: 'S8',
    statusCode: 503,
    name: 'Maintenance',
    nameTranslateId: 'ERRORS.MAINTENANCE.NAME',
    description: 'Tavrik is currently unavailable due to scheduled maintenance. Please try again later.',
    descriptionTranslateId: 'ERRORS.MAINTENANCE.DESCRIPTION',
  },
  BAD_REQUEST: { code: 'C1', statusCode: 400, name: 'Bad Request', description: 'The request was malformed.' },
  MISSING_PARAMETERS: {
    code: 'C5',
    statusCode: 400,
    name: 'Missing parameters',
    nameTranslateId: 'ERRORS.MISSING_PARAMETERS.NAME',
    description: 'Some required parameters are missing from this request.',
    descriptionTranslateId: 'ERRORS.MISSING_PARAMETERS.DESCRIPTION',
  },
  SPREADSHEET_PARSING_ERROR: {
    code: 'C6',
    statusCode: 400,
    name: 'spreadsheet parsing failed',
    description: 'We were not able to parse this spreadsheet.',
  },
  MIGRATION_NOT_AVAILABLE: {
    code: 'C7',
    statusCode: 400,
    name: 'Conversion not available',
    description: 'This conversion is not offered, yet.',
  },
  MIGRATION_FAILED: {
    code: 'C8',
    statusCode: 400,
    name: 'Conversion failed',
    description: 'Your data might have the wrong format.',
  },
  LIST_IS_MIGRATING: {
    code: 'C9',
    statusCode: 400,
    name: 'Collection is converting',
    description: 'This collection is converting, please try again in a moment.',
  },
  LIST_IS_DEPRECATED: {
    code: 'C10',
    statusCode: 400,
    name: 'Collection is archived',
    description: 'This collection has been archived.',
  },
  DATABASE_IS_MIGRATING: {
    code: 'C11',
    statusCode: 400,
    name: 'Maintenance in progress',
    description:
      'We are doing some maintainance work right now. Sorry for the inconvenience, please check back again soon.',
  },
  LIST_IS_UPGRADING: {
    code: 'C12',
    statusCode: 400,
    name: 'Collection is upgrading',
    description:
      'The collection you are trying to access is currently being updated to the newest version of Tavrik. Please try again in a few minutes',
  },
  LIST_HAS_NO_TASK_ELEMENT: {
    code: 'C13',
    statusCode: 400,
    name: 'There is no task field',
    description:
      'The collection needs to have at least one label field with 2 or more labels in order to be a task collection',
  },
  RESOURCE_ALREADY_EXISTS: {
    code: 'C14',
    statusCode: 400,
    name: 'It seems like this resource has already been created.',
    description: 'There is already a resource that matches the given identifiers.',
  },
  LIST_ELEMENT_DESCRIPTION_TOO_LONG: {
    code: 'C15',
    statusCode: 400,
    name: 'Field description is too long.',
    description: "The field description can't be longer than 65535 characters.",
  },
  CANNOT_UPDATE_STATIC_LIST_ELEMENT: {
    code: 'C17',
    statusCode: 400,
    name: 'Field is static.',
    description: "You can't update static fields.",
  },
  LIST_HAS_NO_CALENDAR_SYNC_SETTINGS: {
    code: 'C18',
    statusCode: 400,
    name: 'Collection not synchronized',
    description: 'The collection has no calendar synchronization settings.',
  },
  RESOURCE_ALREADY_DEPRECATED: {
    code: 'C20',
    statusCode: 400,
    name: 'It seems like this resource has already been deprecated.',
    description: 'It seems like this resource has already been deprecated.',
  },
  /** Said by a proxy in front of the server, which knows no names of errors. */
  CONTENT_TOO_LARGE: {
    code: 'C413',
    statusCode: 413,
    name: 'Too large',
    description: 'This is too large for the server.',
  },
  API_VALIDATION_FAILED: {
    code: 'C21',
    statusCode: 400,
    name: 'Invalid parameters',
    nameTranslateId: 'ERRORS.API_VALIDATION_FAILED.NAME',
    description: 'Some parameters were missing or invalid. Please check our documentation.',
    descriptionTranslateId: 'ERRORS.API_VALIDATION_FAILED.DESCRIPTION',
  },
  ACTIVITY_ALREADY_HAS_ENTRY_ENRICHMENT: {
    code: 'C22',
    statusCode: 400,
    name: 'Activity already has an attached entry for the target list.',
    description: 'This probably means that the activity has already been converted to an entry.',
  },
  FEATURE_NOT_SUPPORTED_BY_APP: {
    code: 'C24',
    statusCode: 400,
    name: 'Feature not supported',
    description: 'This feature is not supported in this app.',
  },
  NOT_FOUND: {
    code: 'C2',
    statusCode: 404,
    name: 'Resource not found',
    nameTranslateId: 'ERRORS.NOT_FOUND.NAME',
    description: 'The requested resource could not be found.',
    descriptionTranslateId: 'ERRORS.NOT_FOUND.DESCRIPTION',
  },
  NO_PUBLIC_VIEW_FOUND: {
    code: 'C3',
    statusCode: 404,
    name: 'No public view found',
    description: 'There is no public view for this collection.',
  },
  LIST_ELEMENT_NOT_FOUND: {
    code: 'C16',
    statusCode: 404,
    name: 'Field not found.',
    nameTranslateId: 'ELEMENT_NOT_FOUND',
    description: 'We could not find the field.',
  },
  API_LIMIT_EXCEEDED: {
    code: 'D2',
    statusCode: 429,
    name: 'Limit reached',
    description: 'You have reached a fixed limit of the API (spam protection).',
  },
  TIMESTAMP_INVALID: {
    code: 'E1',
    statusCode: 400,
    name: 'Timestamp invalid',
    nameTranslateId: 'ERRORS.TIMESTAMP_INVALID.NAME',
    description: 'This link has expired. Please request a new link.',
    descriptionTranslateId: 'ERRORS.TIMESTAMP_INVALID.DESCRIPTION',
  },
  HASH_INVALID: {
    code: 'E2',
    statusCode: 400,
    name: 'Hash invalid',
    description: 'This link might have been disabled or was used already.',
  },
  NOT_ELIGIBLE: { code: 'E3', statusCode: 400, name: 'Not eligible', description: 'This resource is not eligible.' },
  /** What somebody would create is none of the entries that they see. */
  ENTRY_OUT_OF_SIGHT: {
    code: 'E4',
    statusCode: 400,
    name: 'Entry out of sight',
    description: 'Whoever creates this entry would not see it.',
  },
  SESSION_EXPIRED: {
    code: 'A1',
    statusCode: 401,
    name: 'Session not valid',
    description: 'Your session is not valid anymore, it might have expired. Please refresh your browser window.',
  },
  PASSWORD_CHECK_FAILED: {
    code: 'A3',
    statusCode: 400,
    name: 'Password was not accepted',
    nameTranslateId: 'ERRORS.PASSWORD_CHECK_FAILED.NAME',
    description:
      'Your password does not conform to the minimum requirements. Please use 8 characters or more and include at least one number.',
    descriptionTranslateId: 'ERRORS.PASSWORD_CHECK_FAILED.DESCRIPTION',
  },
  UNAUTHENTICATED: {
    code: 'UNAUTHENTICATED',
    statusCode: 401,
    name: 'Missing or invalid authentication',
    description: 'You need to be logged in to view this content.',
  },
  FORBIDDEN: {
    code: 'A5',
    statusCode: 403,
    name: 'Access denied',
    nameTranslateId: 'ERRORS.FORBIDDEN.NAME',
    description: 'Access denied',
    descriptionTranslateId: 'ERRORS.FORBIDDEN.DESCRIPTION',
  },
  MISSING_PERMISSIONS: {
    code: 'A7',
    statusCode: 403,
    name: 'Missing Permissions',
    nameTranslateId: 'ERRORS.MISSING_PERMISSIONS.NAME',
    description: 'Missing Permissions.',
    descriptionTranslateId: 'ERRORS.MISSING_PERMISSIONS.NAME',
  },
  API_KEY_INVALID: { code: 'A6', statusCode: 401, name: 'API key invalid', description: 'Your API key is not valid.' },
  PASSWORD_BLACKLISTED: {
    code: 'A8',
    statusCode: 400,
    name: 'Password is known',
    nameTranslateId: 'ERRORS.PASSWORD_BLACKLISTED.NAME',
    description: 'Your password is blacklisted because it is too commonly used. Please use a different one.',
    descriptionTranslateId: 'ERRORS.PASSWORD_BLACKLISTED.DESCRIPTION',
  },
  PASSWORD_MISMATCH: {
    code: 'A9',
    statusCode: 400,
    name: 'Password was not accepted',
    description: 'Incorrect password. Please try again.',
    descriptionTranslateId: 'ERRORS.PASSWORD_MISMATCH.DESCRIPTION',
  },
  SAML_LOGIN_REQUIRED: {
    code: 'A10',
    statusCode: 403,
    name: 'SSO Login',
    description: 'Login through SSO is required.',
  },
  SAML_INVALID_FORMAT: {
    code: 'A11',
    statusCode: 403,
    name: 'SSO Login',
    description: 'The name identifier format must be an email address.',
  },
  SAML_INVALID_EMAIL: {
    code: 'A12',
    statusCode: 403,
    name: 'SSO Login',
    description: 'The name identifier value must be a valid email address.',
  },
  SAML_EMAIL_CLAIM: {
    code: 'A13',
    statusCode: 403,
    name: 'SSO Login',
    description: 'The name identifier value did not match the email address claim.',
  },
  SAML_INVALID_SIGNATURE: {
    code: 'A14',
    statusCode: 403,
    name: 'SSO Login',
    description: 'Invalid signature in saml response.',
  },
  /** What an open browser must not be enough for. */
  PASSWORD_NEEDED: {
    code: 'A15',
    statusCode: 403,
    name: 'Password needed',
    description: 'Please confirm your password first.',
  },
  FILETYPE_NOT_SUPPORTED: {
    code: 'FT1',
    statusCode: 400,
    name: 'Filetype not supported',
    description: 'The filetype is not supported',
  },
  FILEPROCESSING_GETAWS_ERROR: {
    code: 'FP1',
    statusCode: 400,
    name: 'Jimp read file error',
    description: 'Jimp can nit read the give file',
  },
  FILEPROCESSING_RESIZE_ERROR: {
    code: 'FP2',
    statusCode: 400,
    name: 'Jimp resize error',
    description: 'Jimp can not resize given image',
  },
  FILEPROCESSING_CROP_ERROR: {
    code: 'FP3',
    statusCode: 400,
    name: 'Jimp crop error',
    description: 'Jimp can not crop given image',
  },
  FORMULA_CYCLIC: {
    code: 'FORM1',
    statusCode: 400,
    name: 'Cyclic formula',
    description:
      'Cyclic formula detected. One of the formulas you tried to use depends on this formula for its calculation.',
  },
  FORMULA_UNKNOWN_CHARACTER: {
    code: 'FORM2',
    statusCode: 400,
    name: 'Unexpected character',
    description: "Syntax error: Character '$2' is not allowed at position $1.",
  },
  FORMULA_UNKNOWN_ELEMENT: {
    code: 'FORM3',
    statusCode: 400,
    name: 'Unknown element',
    description: 'Field $1 does not exist in this collection.',
  },
  FORMULA_UNKNOWN_REFERENCE: {
    code: 'FORM4',
    statusCode: 400,
    name: 'Unknown reference',
    description: 'There is no reference field $1.',
  },
  FORMULA_UNKNOWN_ELEMENT_IN_REFERENCE: {
    code: 'FORM5',
    statusCode: 400,
    name: 'Unknown element in reference',
    description: 'Field $1 does not exist in entries referenced by $2.',
  },
  FORMULA_DEPRECATED_LIST: {
    code: 'FORM6',
    statusCode: 400,
    name: 'Deprecated Collection',
    description: 'Field $1 is pointing to a collection that has been deleted.',
  },
  FORMULA_DIVISION_BY_ZERO: {
    code: 'FORM7',
    statusCode: 400,
    name: 'Division by zero',
    description: 'You are attempting to perform a division by zero.',
  },
  DEPENDENCIES_CYCLE: {
    code: 'DEPENDENCIES_CYCLE',
    statusCode: 400,
    name: 'Cyclic dependencies',
    description: 'Cyclic dependencies detected.',
  },
  FORBIDDEN_BY_ORGANIZATION: {
    code: 'FORBIDDEN_BY_ORGANIZATION',
    statusCode: 400,
    name: 'Not allowed in organization',
    description: 'The organization does not allow this action.',
  },
  CAMPAIGN_MONITOR_INVALID_ADDRESS: {
    code: 'CAMPMON1',
    statusCode: 400,
    name: 'Invalid email address',
    description: 'Email address is missing or incorrectly formatted.',
  },
  CAMPAIGN_MONITOR_SUBSCRIBER_NOT_IN_LIST: {
    code: 'CAMPMON2',
    statusCode: 400,
    name: 'No such subscriber',
    description: "Couldn't find a subscriber with this email in the list.",
  },
  CAMPAIGN_MONITOR_UNKNOWN_PARAMETER: {
    code: 'CAMPMON3',
    statusCode: 400,
    name: 'Unknown parameter',
    description: 'The request contained an unknown parameter.',
  },
  CAMPAIGN_MONITOR_INVALID_REQUEST: {
    code: 'CAMPMON4',
    statusCode: 400,
    name: 'Failed to deserialize request',
    description: 'Could not deserialize the request. Check CampaignMonitor API Documentation.',
  },
  CAMPAIGN_MONITOR_SUBSCRIBER_NOT_CONFIRMED: {
    code: 'CAMPMON5',
    statusCode: 400,
    name: 'Subscriber not confirmed',
    description: 'The subscriber has not confirmed their subscription yet.',
  },
  CAMPAIGN_MONITOR_SUBSCRIBER_IN_SUPPRESSION_LIST: {
    code: 'CAMPMON6',
    statusCode: 400,
    name: 'Subscriber in exists suppression list',
    description:
      'Email Address has existed in the selected list before, and currently exists in suppression list. Subscriber is not added.',
  },
  CAMPAIGN_MONITOR_SUBSCRIBER_IN_DELETED_LIST: {
    code: 'CAMPMON7',
    statusCode: 400,
    name: 'Subscriber in exists deleted list',
    description: 'Email Address exists in deleted list. Subscriber is not added.',
  },
  CAMPAIGN_MONITOR_SUBSCRIBER_IN_UNSUBSCRIBED_LIST: {
    code: 'CAMPMON8',
    statusCode: 400,
    name: 'Subscriber in exists unsubscribed list',
    description: 'Email Address exists in unsubscribed list. Subscriber is not added.',
  },
  CAMPAIGN_MONITOR_SUBSCRIBER_IN_BOUNCED_LIST: {
    code: 'CAMPMON9',
    statusCode: 400,
    name: 'Subscriber in exists bounced list',
    description: 'Email Address exists in bounced list. Subscriber is not added.',
  },
  CAMPAIGN_MONITOR_ALREADY_SUBSCRIBED: {
    code: 'CAMPMON10',
    statusCode: 400,
    name: 'Email is already subscribed',
    description: 'New Email Address is already subscribed to the list. Subscriber not updated.',
  },
  CAMPAIGN_MONITOR_ALREADY_CONFIRMED: {
    code: 'CAMPMON11',
    statusCode: 400,
    name: 'Subscription is already confirmed',
    description: 'This subscription has already been confirmed.',
  },
  CAMPAIGN_MONITOR_UNKNOWN_WEBHOOK_TYPE: {
    code: 'CAMPMON12',
    statusCode: 400,
    name: 'Unknown webhook type',
    description: 'This type of webhook could not be handled.',
  },
  REMINDER_ALARM_DATE_IN_PAST: {
    code: 'REM1',
    statusCode: 400,
    name: 'Alarm date is in the past',
    description: 'Cannot create a reminder that is set to a time in the past.',
  },
  LIST_EMAIL_ADDRESS_INVALID: {
    code: 'EMAIL1',
    statusCode: 400,
    name: 'Email address invalid',
    description:
      'This email address is not a collection email address. Please go to your Email to Collection settings to find the right email address.',
  },
  LIST_EMAIL_HASH_INVALID: {
    code: 'EMAIL2',
    statusCode: 400,
    name: 'Email address hash does not match',
    description: 'The address hash does not match the collection hash.',
  },
  LIST_EMAIL_NO_FIELDS_MATCHED: {
    code: 'EMAIL3',
    statusCode: 400,
    name: 'Email data not matched to fields',
    description:
      'Email data has not been matched to Tavrik fields for this collection. Please go to your Email to Collection settings to match fields to email content.',
  },
  LIST_EMAIL_USER_NOT_FOUND: {
    code: 'EMAIL4',
    statusCode: 400,
    name: "User doesn't exist",
    description: 'This user does not exist.',
  },
  LIST_EMAIL_USER_NO_ACCESS: {
    code: 'EMAIL5',
    statusCode: 403,
    name: "User doesn't have access",
    description: 'This user does not have access to this collection.',
  },
  LIST_EMAIL_NOT_FOUND: {
    code: 'EMAIL6',
    statusCode: 404,
    name: 'Collection not found',
    description: "This collection or it's workspace doesn't exist or has been deleted.",
  },
  LIST_EMAIL_ATTACHMENT_CREATION_FAILED: {
    code: 'EMAIL7',
    statusCode: 500,
    name: 'Failed to create attachments',
    description: 'Something went wrong when creating attachment files.',
  },
  LIST_EMAIL_QUOTA_EXCEEDED: {
    code: 'EMAIL8',
    statusCode: 400,
    name: 'You quota has been exceeded',
    description: 'You have exceeded the maximum number of emails that can be sent per hour to this collection.',
  },
  TWO_FA_SECRET_EXPIRED: {
    code: '2FA1',
    statusCode: 400,
    name: 'Your 2FA secret expired',
    description: 'Your two factor secret expired.',
  },
  TWO_FA_INVALID_TOKEN: {
    code: '2FA2',
    statusCode: 400,
    name: 'Invalid 2FA token',
    nameTranslateId: 'ERRORS.TWO_FA_INVALID_TOKEN.NAME',
    description: 'Your code could not be verified.',
    descriptionTranslateId: 'ERRORS.TWO_FA_INVALID_TOKEN.DESCRIPTION',
  },
  TWO_FA_NO_TOKEN: {
    code: '2FA3',
    statusCode: 401,
    name: 'No 2FA token provided',
    description: 'Two Factor Authentication is enabled but no security code was provided.',
  },
  OAUTH_REQUEST_EXPIRED: {
    code: 'OAUTH1',
    statusCode: 400,
    name: 'Authorization Request Expired',
    description: 'Your authorization request expired.',
  },
  OAUTH_MISSING_EMAIL: {
    code: 'OAUTH2',
    statusCode: 400,
    name: 'Profile requires email',
    nameTranslateId: 'ERRORS.OAUTH_MISSING_EMAIL.NAME',
    description:
      'This OAuth account does not have a valid email address associated with it. Please add one to it or use a different login option.',
    descriptionTranslateId: 'ERRORS.OAUTH_MISSING_EMAIL.DESCRIPTION',
  },
  MS_TEAMS_INVALID_JWT: {
    code: 'TEAMS1',
    statusCode: 401,
    name: 'Invalid jwt received for MSTeams connector action callback.',
    description: 'Could not verify the authenticity of the connector action callback message.',
  },
  MS_TEAMS_UNKNOWN_USER: {
    code: 'TEAMS2',
    statusCode: 401,
    name: 'Could not find user for the provided MSTeams providerId.',
    description: 'You are not logged in to Tavrik. Please connect to Tavrik using the **/login** command.',
  },
  MEETING_ENDED: { code: 'MEETING1', statusCode: 400, name: 'Meeting has ended', description: 'Meeting has ended' },
} as const satisfies Readonly<Record<string, Row>>

/**
 * Follows the table: a new row is a valid key at once, and code that names a removed one no longer
 * compiles.
 */
export type ErrorKey = keyof typeof TavrikErrorCodes

/**
 * The rows as a union of their literal types. A translate id that a row lacks is no property of
 * that member, so it cannot simply be read from this union.
 */
type Rows = (typeof TavrikErrorCodes)[ErrorKey]
/**
 * Gives the optional ids back to every row, so that they can be read without asking first which
 * row it is. They are narrower than in `Row`: the ids that occur in the table instead of any
 * string.
 */
interface ErrorRow extends Row {
  /**
   * `Extract` keeps the rows that have the property, and reading it from those gives the union of
   * their ids, with `'ELEMENT_NOT_FOUND'` among them.
   */
  readonly nameTranslateId?: Extract<Rows, { nameTranslateId: string }>['nameTranslateId']
  /**
   * Drawn separately from the titles, because the rows with a translated text are not the same as
   * those with a translated title.
   */
  readonly descriptionTranslateId?: Extract<Rows, { descriptionTranslateId: string }>['descriptionTranslateId']
}
/**
 * Returns the very row of the table and changes nothing but its type. The two getters of
 * `TavrikError` need that to read the optional ids.
 */
const rowOf = (key: ErrorKey): ErrorRow => TavrikErrorCodes[key]

/** The error with this code. A code that no row has is an unknown error. */
export const errorKeyOf = (code: unknown): ErrorKey =>
  (Object.keys(TavrikErrorCodes) as ErrorKey[]).find(key => TavrikErrorCodes[key].code === code) ?? 'UNKNOWN_ERROR'

/** What crosses the network and the thread. */
export interface ErrorRecord {
  /**
   * The row's English title, for whoever reads the record itself. `from` passes over it and takes
   * the title from the table again.
   */
  name: string
  /**
   * The one value by which the receiving side recognises the error. If its table lacks the code,
   * the key becomes `UNKNOWN_ERROR`, while message and description still arrive.
   */
  code: string
  /**
   * Not read by `from`: another number here has no effect on the error that is made from the
   * record.
   */
  statusCode: number
  /**
   * May be more exact than the description. `new TavrikError('NOT_FOUND', 'There is no list 7')`
   * has that message and still the row's general description.
   */
  message: string
  /**
   * Sent in full and not looked up by the code, because it may have been filled in or written for
   * a single case.
   */
  description: string
  /**
   * Missing from the record, like the two marks below, when the error has none.
   */
  details?: ErrorDetails
  /** Of several actions that were sent together, the uuid of the one that was refused. */
  refusedAction?: string
  /** Whoever made the change was asked about it, and has dropped it or lets it wait: they need no notice of it. */
  isDecided?: true
}
/** For code that says more exactly what is wrong, such as which answers of a form. Never what was refused itself. */
export type ErrorDetails = readonly Readonly<Record<string, string>>[]

/**
 * Joins a row of the table, named by its key, with the texts of a single case. The class is lost
 * when an error is written as JSON, so it crosses as the plain record of `toRecord`, and `from`
 * builds an instance from that again. Title and translate ids then come from the receiver's table,
 * which is why both sides have to agree on the codes. The marks `refusedAction` and `isDecided`
 * are no parameters of the constructor but are set on the finished error.
 */
export class TavrikError extends Error {
  /** The row's key, by which code asks: `error.key === 'NOT_FOUND'`. */
  readonly key: ErrorKey
  /** What people read. The message may tell developers more. */
  readonly description: string
  /**
   * Has to be given to the constructor, as it is read-only, unlike the two marks that follow.
   */
  readonly details?: ErrorDetails
  /**
   * Can be set on an error that already exists, as `from` does. An empty string counts as absent
   * there and in `toRecord`.
   */
  refusedAction?: string
  /**
   * Its type knows `true` or absence, no `false`, so a plain test for truth is enough wherever it
   * is read.
   */
  isDecided?: true

  /**
   * The texts fall back on one another. With a key alone, both are the row's text; with a message,
   * the description stays the row's; with a description but no message, the message repeats it. A
   * parameter's default applies to `undefined`, so `from` can hand over properties that a record
   * lacks without asking for them first.
   */
  constructor(
    key: ErrorKey,
    message?: string,
    description: string = TavrikErrorCodes[key].description,
    details?: ErrorDetails,
  ) {
    // The default of `description` is already in place here, because parameters are settled before
    // the body runs.
    super(message ?? description)
    // Replaces the inherited `Error`, so that `toString()` begins with the row's title. It does
    // not tell errors apart: several rows are called `SSO Login`. Compare `key` for that.
    this.name = TavrikErrorCodes[key].name
    this.key = key
    this.description = description
    // An empty list passes this test and is kept; `toRecord` sends it, too.
    if (details) this.details = details
  }

  /** For a row whose text has places `$1` and `$2`: writes the values there. */
  static filled(key: ErrorKey, ...values: (string | number)[]): TavrikError {
    // The digit is captured as text, and subtracting 1 turns it into an index: `$1` is
    // `values[0]`. With the values 3 and `(`, the row `FORMULA_UNKNOWN_CHARACTER` reads "Syntax
    // error: Character '(' is not allowed at position 3.", whatever order the places have in the
    // text. The replacement is a function because its result is inserted literally; in a
    // replacement string, a value such as `$&` would be read as a pattern. A place without a value
    // becomes the word `undefined`.
    const description = TavrikErrorCodes[key].description.replace(/\$(\d)/g, (_, place) => String(values[place - 1]))
    // Developers and people get the same filled text. Where a place was replaced by something
    // else, it differs from the row's text, and `descriptionTranslateId` is therefore absent.
    return new TavrikError(key, description, description)
  }

  /**
   * Read from the table whenever it is asked for, so an error that came over a border has it
   * although no record carries it. It needs no comparison like the one for the description, since
   * the constructor takes no title for a single case.
   */
  get nameTranslateId(): ErrorRow['nameTranslateId'] {
    return rowOf(this.key).nameTranslateId
  }

  /** Absent also when the text is not the row's own: then it is shown as it came. */
  get descriptionTranslateId(): ErrorRow['descriptionTranslateId'] {
    const row = rowOf(this.key)
    // Compares the wording, since nothing records where a description came from. A record with
    // code `C2` and the row's own sentence gets the translate id; with "This link leads nowhere."
    // it gets `undefined`. It follows that a sender whose table words the row differently has its
    // text shown as it came.
    return this.description === row.description ? row.descriptionTranslateId : undefined
  }

  /**
   * `JSON.stringify` on the error itself would not do: the `message` of an `Error` is not
   * enumerable and would be left out, and code and status are no properties of the instance.
   */
  toRecord(): ErrorRecord {
    // The title is the row's here as well, even if `name` was changed on the error in the
    // meantime.
    const { name, code, statusCode } = TavrikErrorCodes[this.key]
    const { message, description, details, refusedAction, isDecided } = this
    // Spreading `undefined` adds nothing, so an absent part leaves no key behind. A key with the
    // value `undefined` would vanish in JSON but survive a structured clone, and the record would
    // look different depending on its road.
    return {
      name,
      code,
      statusCode,
      message,
      description,
      ...(details && { details }),
      ...(refusedAction && { refusedAction }),
      ...(isDecided && { isDecided }),
    }
  }

  /** Reads what came over a border. Whatever is not one of ours is unknown. */
  static from(thing: unknown): TavrikError {
    // Returns the same object, marks included, so calling `from` on its own result changes
    // nothing. Without this line an instance would be taken for a record, and as it has no `code`,
    // `NOT_FOUND` would turn into `UNKNOWN_ERROR`.
    if (thing instanceof TavrikError) return thing
    // Destructuring `undefined` or `null` would throw, hence the empty object. A thrown text is no
    // problem: it has none of these properties, and each of them is `undefined`.
    const { code, message, description, details, refusedAction, isDecided } = (thing ?? {}) as Partial<ErrorRecord>
    // A foreign error keeps its message: `new TypeError('x is undefined')` has no code that the
    // table knows, so it becomes `UNKNOWN_ERROR` with the message "x is undefined" for developers
    // and the row's general sentence for people. `{ code: 'X9' }` brings no text at all and gets
    // that sentence for both.
    const error = new TavrikError(errorKeyOf(code), message, description, details)
    // Both marks are written after construction and only if they came. Thus an error that passes
    // several borders, through `toRecord` and `from` each time, still tells which action was
    // refused and whether somebody has decided on it.
    if (refusedAction) error.refusedAction = refusedAction
    if (isDecided) error.isDecided = isDecided
    return error
  }
}
