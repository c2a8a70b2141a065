/** The products that one client is built as. The server and people's settings name them by `type`. */

/** Pages of the marketing website, by their numbers there. */
const DEFAULT_MARKETING_PAGE_IDS = {
  home: 1,
  features: 2,
  apps: 3,
  integrations: 4,
  privacyPolicy: 5,
  termsOfService: 6,
  tutorials: 7,
}

interface AppRow {
  readonly type: string
  readonly name: string
  /** Where it is missing, `name` serves. */
  readonly shortName?: string
  /** The first label of the host that serves the product. */
  readonly subdomain: string
  readonly iconClassNames: string
  /** Not offered to people, unless it is the product that they are using. */
  readonly hiddenInAppSelection?: true
  readonly marketingPageIds: Readonly<typeof DEFAULT_MARKETING_PAGE_IDS>
}

export const apps = {
  base: {
    type: 'base',
    name: 'Tavrik',
    subdomain: 'app',
    iconClassNames: 'ti ti-base',
    marketingPageIds: { ...DEFAULT_MARKETING_PAGE_IDS, home: 10, features: 11, apps: 12 },
  },
  todos: {
    type: 'todos',
    name: 'Tavrik To Do',
    shortName: 'To Do',
    subdomain: 'todo',
    iconClassNames: 'ti ti-to-do2',
    marketingPageIds: { ...DEFAULT_MARKETING_PAGE_IDS, home: 20, features: 21, apps: 22 },
  },
  chat: {
    type: 'chat',
    name: 'Tavchat',
    subdomain: 'chat',
    iconClassNames: 'ti ti-tavchat',
    marketingPageIds: { ...DEFAULT_MARKETING_PAGE_IDS, home: 30, features: 31, apps: 32 },
  },
  quillbrook: {
    type: 'quillbrook',
    name: 'Quillbrook',
    subdomain: 'quillbrook',
    iconClassNames: 'ti ti-quillbrook',
    marketingPageIds: { ...DEFAULT_MARKETING_PAGE_IDS, home: 40, features: 41, apps: 42 },
  },
  forms: {
    type: 'forms',
    name: 'Tavforms',
    subdomain: 'forms',
    iconClassNames: 'ti ti-tavforms',
    marketingPageIds: { ...DEFAULT_MARKETING_PAGE_IDS, home: 50, features: 51, apps: 52 },
  },
  recruiting: {
    type: 'recruiting',
    name: 'Tavrik Recruiting',
    shortName: 'Recruiting',
    subdomain: 'recruiting',
    iconClassNames: 'ti ti-resource6-o',
    hiddenInAppSelection: true,
    marketingPageIds: DEFAULT_MARKETING_PAGE_IDS,
  },
} as const satisfies Record<string, AppRow>

/** No longer offered, but still recognised. */
export const legacyApps = {
  projects: {
    type: 'projects',
    name: 'Tavrik Projects',
    shortName: 'Projects',
    subdomain: 'projects',
    iconClassNames: 'ti ti-gantt-sf',
    marketingPageIds: { ...DEFAULT_MARKETING_PAGE_IDS, home: 60, features: 61, apps: 62 },
  },
} as const satisfies Record<string, AppRow>

export type AppType = keyof typeof apps
export type LegacyAppType = keyof typeof legacyApps
export type App = AppRow & { readonly type: AppType | LegacyAppType }

/** The first label of the host that serves published content. Nobody signs in there. */
export const publicSubdomain = 'public'

const allApps: Readonly<Record<string, App>> = { ...legacyApps, ...apps }
/** For a text that is no app type there is none: what shows it falls back to the text itself. */
export const findApp = (type: string): App | undefined => (Object.hasOwn(allApps, type) ? allApps[type] : undefined)
