/**
 * The settings of this build. They never change while the page lives.
 * One build serves everywhere: whoever hosts it writes what is different there into the page, as JSON in the element
 * `tavrik-globals`.
 */
import type { FilePickerSettings } from '#client/ui'
import type { AppHosts, PlatformServices } from '#contract/page-settings'
import { type AppType, apps, type LegacyAppType, legacyApps } from '#shared/apps/apps'
import { validateParameters } from '#shared/utils/validate'

const environments = ['production', 'staging', 'development']
const webAddress = {
  type: 'string',
  default: '',
  customCheck: (url: string) => url === '' || /^https?:\/\//.test(url),
} as const
const described = {
  version: { type: 'string', default: import.meta.env.TAVRIK_VERSION },
  environment: {
    type: 'string',
    default: import.meta.env.DEV ? 'development' : 'production',
    customCheck: (name: string) => environments.includes(name),
  },
  serverUrl: webAddress,
  marketingUrl: webAddress,
  captchaScriptUrl: webAddress,
  captchaSiteKey: { type: 'string', default: '' },
  changelogUrl: webAddress,
  emojiFontUrl: webAddress,
  integrationDirectoryUrl: webAddress,
  integrationWidgetUrl: webAddress,
  supportEmail: { type: 'string', default: '' },
  signInProviders: { type: 'array', default: [] },
  services: { type: 'object', default: {} },
  isMobileApp: { type: 'boolean', default: false },
  pretendToBeOffline: { type: 'boolean', default: false },
  appType: { type: 'string', default: 'base', customCheck: (type: string) => Object.hasOwn(apps, type) },
  appHosts: { type: 'object', default: {} },
  legacyAppType: {
    type: ['string', 'null'],
    default: null,
    customCheck: (type: string | null) => type === null || Object.hasOwn(legacyApps, type),
  },
  filePickers: { type: 'object', default: {} },
} as const

export interface Globals {
  readonly version: string
  readonly environment: 'production' | 'staging' | 'development'
  /** Where the platform answers, without a slash at the end. */
  readonly serverUrl: string
  /** The site that tells of the product, without a slash at the end. Where it is empty nothing links there. */
  readonly marketingUrl: string
  /** Where the changes of each version are told, and who helps. What is empty is not offered. */
  readonly changelogUrl: string
  readonly supportEmail: string
  /** A stylesheet with the font "Noto Color Emoji". Without it Windows draws flags as letters. */
  readonly emojiFontUrl: string
  /** The site that lists apps to connect with, and the script that shows one of them. Without them its links stay links. */
  readonly integrationDirectoryUrl: string
  readonly integrationWidgetUrl: string
  /** Those with which the platform lets people sign in, such as "google". Our own server knows none. */
  readonly signInProviders: readonly string[]
  /** What the server is connected with. The rest is not offered. */
  readonly services: PlatformServices
  /** Of the outside provider of captchas; where they are empty it is not offered. */
  readonly captchaScriptUrl: string
  readonly captchaSiteKey: string
  /** The page lies in the phone app: its addresses are hash addresses, and the server is elsewhere. */
  readonly isMobileApp: boolean
  /** For trying out: requests fail as if there were no connection. */
  readonly pretendToBeOffline: boolean
  readonly appType: AppType
  /** The apps to which people can go from here, this one among them. A platform elsewhere may not say. */
  readonly appHosts: AppHosts
  /** Takes the place of `appType` where devices register for push notifications. */
  readonly legacyAppType: LegacyAppType | null
  /** The pickers of outside stores of files. */
  readonly filePickers: FilePickerSettings
}

declare module '#client/core' {
  interface Services {
    globals: Globals
  }
}

declare global {
  /** Set by a start page for old browsers. */
  var tavrikIsInLegacyBrowser: unknown
}

export function readGlobals(page: Document = document): Globals {
  const written = page.getElementById('tavrik-globals')?.textContent?.trim() || '{}'
  const { serverUrl, marketingUrl, ...settings } = validateParameters(JSON.parse(written), described)
  const trimmed = (url: string) => url.replace(/\/+$/, '')
  return {
    ...settings,
    serverUrl: trimmed(serverUrl || location.origin),
    marketingUrl: trimmed(marketingUrl),
  } as Globals
}
