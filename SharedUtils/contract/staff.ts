/**
 * What the platform's own staff see and change: figures, accounts, organizations, themes and first-party clients.
 * The server answers these requests to its administrators only, and only when they have signed in themselves.
 */
import type { EmailAddress } from '#contract/accounts'
import type { Background } from '#contract/backgrounds'
import { requests, string, type } from '#contract/define'
import type { Workspace } from '#contract/lists'
import { type OAuthClient, type OAuthCredentials, oauthRequests } from '#contract/oauth'
import { isAmong } from '#contract/place-values'
import { apps } from '#shared/apps/apps'
import {
  backgroundResourceRoles,
  backgroundStyles,
  backgroundThemes,
  backgroundTypes,
} from '#shared/constants/data-model/backgrounds'

/**
 * What staff see of anyone, within an organization as well as alone; StaffUser adds the fields of
 * the account itself.
 */
export interface StaffPerson {
  id: number
  fullname: string
  username: string
  /**
   * Picked from EmailAddress, so that its other fields stay out of these answers as far as the
   * compiler can tell.
   */
  emails: Pick<EmailAddress, 'email'>[]
  /** That of the organization which manages the account. */
  organizationId: number
  /** The role in the organization that is shown. Guests have none. */
  roleId?: string | null
}
/**
 * Answers the search by address and the one by id, both of which may also yield undefined.
 * Removing the two-factor setup answers with this record too.
 */
export interface StaffUser extends StaffPerson {
  isSuperAdmin: boolean
  isTwoFactorAuthenticationEnabled: boolean
  /** Null while somebody is invited and has not come yet. */
  registered_at: string | null
  last_seen: string | null
}
export interface StaffOrganization {
  id: number
  name: string
  showAsOrganization: boolean
  created_at: string
  /** Set while its lists lie in cold storage. */
  frozen_at: string | null
  users: StaffPerson[]
  externalUsers: StaffPerson[]
}
/**
 * Picked from Workspace, so a field renamed there fails to compile here instead of drifting apart.
 */
export type StaffWorkspace = Pick<Workspace, 'id' | 'name' | 'organizationId' | 'created_by'>

/**
 * Only the provider is sure to be there. It is a plain string and not an OriginProvider, so the
 * compiler does not hold it to the names in originProviders.
 */
export interface AccountOrigin {
  provider: string
  utm?: Record<string, string>
  invitedByEmail?: string
  invitedByUserId?: number
}
export interface RegisteredUser {
  id: number
  fullname: string
  language: string | null
  email: string | null
  isVerified: boolean
  apps: string[]
  origin: AccountOrigin | null
  organizationId: number
  organizationIds: number[]
  /**
   * All three outer keys are required, so a person without any access of a kind still needs an
   * empty object there. The inner keys are open: looking up one that is missing gives undefined.
   */
  accesses: Record<'Workspace' | 'List' | 'Organization', Record<string, { roleId: string }>>
  registered_at: string
}
export interface ActiveUser {
  registered_at: string
  last_seen: string
  apps: string[]
}

/** The names by which people may be chosen: whoever has none of the others came by themselves. */
export const originProviders = ['none', 'scim', 'saml', 'invitation'] as const
/**
 * Derived from the array, which also feeds the check of the retention request: a name added there
 * widens both at once.
 */
export type OriginProvider = (typeof originProviders)[number]
/**
 * Read twice: PeriodUnit is derived from it, and the retention request accepts no other unit.
 */
export const periodUnits = ['day', 'week', 'month', 'year'] as const
export type PeriodUnit = (typeof periodUnits)[number]
/** "2024-03-04", "2024-W09", "2024-03" or "2024". */
export type PeriodKey = string
/**
 * One row for each starting period. By months, the row "2024-03" begins its values with "2024-03"
 * and goes on with "2024-04". With a total of 40 and a count of 10 in the second value, a quarter
 * came back one month later. A total of 0 must be caught before dividing.
 */
export interface RetentionRow {
  date: PeriodKey
  /** Who registered in that period. */
  total: number
  /** The first are those who registered, the others who came back so many periods later. None lies in the future. */
  values: { date: PeriodKey; count: number }[]
}

/** As the drawing library takes it. */
export interface StaffChartData {
  /**
   * Labels and data belong together by position: the third number of each dataset stands at the
   * third label.
   */
  labels: string[]
  datasets: { label: string; data: number[]; backgroundColor: string }[]
}
/**
 * Kept apart from periodUnits because it also has hours, which the retention request refuses.
 */
export const automationUnits = ['hour', 'day', 'week', 'month', 'year'] as const

export interface LostUser {
  id: number
  fullname: string
  email: string | null
  activities: number
  last_seen: string | null
}
/** Why people have deleted their accounts. */
export interface LeavingReason {
  reason: string
  count: number
  /** As "2031-03". */
  lastMonth: string
}
/** How many there are with the same number. */
export interface GroupedCount {
  /**
   * For lists by member count, a value of 3 with a count of 12 means twelve lists with three
   * members each.
   */
  value: number
  count: number
}
/**
 * Lists and workspaces share this shape, and nothing in a row tells which it is: the request
 * decides that, and also what the amount measures.
 */
export interface RankedPlace {
  id: number
  name: string
  amount: number
}
export interface GeneralCounts {
  users: number
  organizations: number
  workspaces: number
  lists: number
  entries: number
  comments: number
  files: number
  automations: number
}

/** The most periods that one question may be about. */
export const maxPeriods = 400
/**
 * The default makes undefined pass as 0, which lets an optional number such as `skip` be left out.
 * Null, fractions, NaN and negative numbers fail.
 */
const isCount = (count = 0) => Number.isSafeInteger(count) && count >= 0
const periods = {
  type: 'number',
  // Here undefined fails after all: isCount takes it for 0, but comparing undefined with the
  // maximum is false. The cast only quiets the compiler. 0 and 400 pass, 401 does not.
  customCheck: (count?: number) => isCount(count) && (count as number) <= maxPeriods,
} as const
/**
 * Takes whatever Date.parse can read, with or without a time of day. A missing value becomes the
 * empty text, which does not parse, and is refused.
 */
const time = { type: 'string', customCheck: (text?: string) => !Number.isNaN(Date.parse(text ?? '')) } as const
const day = {
  type: 'string',
  // The pattern fixes the form and the parse rules out impossible months: "2024-3-4" fails the
  // first, "2024-13-01" the second. A text with a time of day, which `time` would take, fails
  // here.
  customCheck: (text?: string) => /^\d{4}-\d{2}-\d{2}$/.test(text ?? '') && !Number.isNaN(Date.parse(text ?? '')),
} as const
const optionalString = { type: ['string', 'absent'], max: 1000 } as const
/**
 * Unlike optionalString this also takes null, so a field can be sent as explicitly empty.
 */
const shortId = { type: ['string', 'null', 'absent'], max: 100 } as const

/**
 * Creating and changing a background share this one description, so a change has to send the type
 * and the theme again.
 */
const background = {
  body: {
    type: {
      type: 'number',
      // Both halves are needed: the first refuses numbers that are no background type, which the
      // second alone would let through. The second takes out the images that belong to a user, a
      // workspace or a list.
      customCheck: (given?: number) =>
        isAmong(backgroundTypes)(given) &&
        ![backgroundTypes.USER_IMAGE, backgroundTypes.WORKSPACE_IMAGE, backgroundTypes.LIST_IMAGE].some(
          own => own === given,
        ),
    },
    theme: { type: 'number', customCheck: isAmong(backgroundThemes) },
    /** It goes into the styles of everybody's page. */
    colorHex: {
      type: ['string', 'null', 'absent'],
      // Undefined, null and the empty text pass as no colour. Otherwise 3, 4, 6 or 8 hex digits
      // must follow the #: "#fff" passes, "#12345" and "red" fail. The anchors at both ends keep
      // further text from riding along behind a valid colour.
      customCheck: (color?: string | null) => !color || /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.test(color),
    },
    style: { type: ['number', 'absent'], customCheck: isAmong(backgroundStyles) },
    fileId: shortId,
    previewFileShortId: shortId,
    resourceRole: {
      type: ['string', 'null', 'absent'],
      // The empty text counts as no role, like null; only other texts are looked up among the
      // roles.
      customCheck: (role?: string | null) => !role || isAmong(backgroundResourceRoles)(role),
    },
  },
  answer: type<Background>(),
} as const
/**
 * Only the answer, so that requests which change an organization can spread it and add a body of
 * their own.
 */
const organization = { answer: type<StaffOrganization>() } as const
const groups = { answer: type<GroupedCount[]>() } as const
const ranking = { answer: type<RankedPlace[]>() } as const
/**
 * Only the query, shared so that the table and its CSV select by the same conditions; each adds
 * its own answer.
 */
const lostUsers = {
  query: { date: time, minActivities: { type: 'number', customCheck: isCount } },
} as const

/**
 * Each key is the method and the path, with a colon before the parts that vary. The keys and the
 * types of the answers also become part of the common Requests interface below, so changing one
 * here changes what callers everywhere may ask.
 */
export const staffRequests = requests({
  'GET admin/summary': { answer: type<{ users: number }>() },

  'GET users/find-user-by-email': { query: { email: string }, answer: type<StaffUser | undefined>() },
  'GET users/:userId': { answer: type<StaffUser | undefined>() },
  'DELETE users/:userId': { answer: type<void>() },
  'DELETE users/:userId/twofactor/setup': { answer: type<StaffUser>() },
  'GET users/:userId/workspaces': { answer: type<StaffWorkspace[]>() },

  /** A whole address finds the organizations of its owner, the one that manages the account first. */
  'GET admin/organizations': {
    query: {
      skip: { type: ['number', 'absent'], customCheck: isCount },
      email: optionalString,
    },
    answer: type<{ total: number; organizations: StaffOrganization[] }>(),
  },
  'GET admin/organizations/:organizationId': organization,
  'PUT admin/organizations/:organizationId': { ...organization, body: { showAsOrganization: { type: 'boolean' } } },
  'PUT admin/organizations/:organizationId/add-from-email-domain': { ...organization, body: { domain: string } },
  'PUT admin/organizations/:organizationId/freeze': { answer: type<void>() },
  'PUT admin/organizations/:organizationId/unfreeze': { answer: type<void>() },
  'PUT admin/transfer/organizations/:organizationId/users/:userId': organization,
  'PUT workspaces/:workspaceId/organizations/:organizationId': { answer: type<StaffWorkspace>() },
  'GET admin/cold-storage-data': { answer: type<{ graphConfig: { data: StaffChartData; options: object } }>() },

  'GET admin/backgrounds': { answer: type<Background[]>() },
  'POST admin/backgrounds': background,
  'PUT admin/backgrounds/:backgroundId': background,
  'DELETE admin/backgrounds/:backgroundId': { answer: type<void>() },

  'GET admin/oauth/first-party-clients': { answer: type<OAuthClient[]>() },
  'POST admin/oauth/first-party-clients': {
    body: oauthRequests['POST oauth/clients'].body,
    answer: type<OAuthCredentials>(),
  },

  'GET admin/active-user-data': {
    query: { activeAfter: time, includeHotTableCount: { type: ['boolean', 'absent'] } },
    answer: type<{ users: ActiveUser[]; hotTableCount: number | null }>(),
  },
  'POST admin/retention': {
    body: {
      language: optionalString,
      appType: { type: ['string', 'absent'], customCheck: isAmong(Object.keys(apps)) },
      periodEnd: day,
      periodX: periods,
      periodY: periods,
      periodUnit: { type: 'string', customCheck: isAmong(periodUnits) },
      originProviders: { type: 'array', items: { type: 'string', customCheck: isAmong(originProviders) } },
    },
    answer: type<{ retention: RetentionRow[] }>(),
  },
  'GET admin/registrations': {
    query: { sinceDays: { type: 'number', customCheck: (days?: number) => (days ?? 0) >= 1 } },
    answer: type<{ users: RegisteredUser[] }>(),
  },
  'GET admin/automations': {
    query: { durationUnit: { type: 'string', customCheck: isAmong(automationUnits) }, startDate: time, endDate: time },
    answer: type<{ data: StaffChartData }>(),
  },

  'GET admin/user-activity-info-from-date': {
    query: { date: time },
    answer: type<{ active: number; inactive: number; deprecated: number }>(),
  },
  'GET admin/lost-users': { ...lostUsers, answer: type<{ lostUsers: LostUser[] }>() },
  'GET admin/lost-users/csv': { ...lostUsers, answer: type<string>() },
  'GET admin/general-count-data': { answer: type<GeneralCounts>() },
  'GET admin/leaving-reasons': { answer: type<LeavingReason[]>() },
  'GET admin/emails-grouped-by-domain': { answer: type<{ domain: string; count: number }[]>() },
  'GET admin/lists-grouped-by-member-count': groups,
  'GET admin/workspaces-grouped-by-member-count': groups,
  'GET admin/count-workspaces-grouped-by-list-count': groups,
  'GET admin/count-workspace-accesses-grouped-by-owner': groups,
  'GET admin/lists-sorted-by-file-data': ranking,
  'GET admin/lists-sorted-by-entry-count': ranking,
  'GET admin/workspaces-sorted-by-entry-count': ranking,
})

/**
 * Merges these requests into the shared interface. It exists for the compiler alone and leaves
 * nothing at run time.
 */
declare module '#contract/define' {
  interface Requests extends StaffRequests {}
}
/**
 * The alias is needed because an interface can extend a named type, but not a `typeof` expression.
 */
type StaffRequests = typeof staffRequests
