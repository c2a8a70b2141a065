/**
 * Where the platform answers. Hosted as a suite, each app and what is published have a host of their own, told apart by
 * the first label: app.example.com, public.example.com. Any other host serves all of it alone.
 */
import type { AllId } from '#contract/define'
import { filePath } from '#contract/file-path'
import type { AppHosts } from '#contract/page-settings'
import { type AppType, apps, findApp, legacyApps, publicSubdomain } from '#shared/apps/apps'
import { getLanguage } from '../text/texts'

export interface HostSettings {
  serverUrl: string
  appType: AppType
  /** Where the server names them, this one host serves a single app. */
  appHosts?: AppHosts
  isMobileApp: boolean
  marketingUrl: string
}
type FileAddress = ({ fileShortId: string } | { fileId: AllId }) & { listId?: number | null; relative?: boolean }

const knownLabels: readonly string[] = [
  publicSubdomain,
  ...Object.values({ ...apps, ...legacyApps }).map(({ subdomain }) => subdomain),
]
const marketingLanguages: Readonly<Record<string, string>> = { pt: 'pt-br', zh: 'zh-hant' }

function splitHostname(hostname: string): { label: string | undefined; base: string } {
  const [label = '', ...rest] = hostname.split('.')
  return rest.length && knownLabels.includes(label)
    ? { label, base: rest.join('.') }
    : { label: undefined, base: hostname }
}

export function makeHosts(
  { serverUrl, appType, appHosts, isMobileApp, marketingUrl }: HostSettings,
  page: Pick<Location, 'origin' | 'hostname'> = location,
) {
  const server = splitHostname(new URL(serverUrl).hostname)
  /** The phone app's own files have no address that others could open. */
  const appOrigin = isMobileApp ? new URL(serverUrl).origin : page.origin

  const withLabel = (href: string, label: string): string => {
    const url = new URL(href, appOrigin)
    const own = splitHostname(url.hostname)
    if (own.label && own.base === splitHostname(new URL(appOrigin).hostname).base) url.hostname = `${label}.${own.base}`
    return url.href
  }
  const getAbsolutePath = (path: string): string =>
    /^https?:\/\//i.test(path) ? path : `${serverUrl}/${path.replace(/^\/+/, '')}`
  const getStaticPath = (path: string): string => `${isMobileApp ? '.' : ''}/${path.replace(/^\/+/, '')}`

  return {
    getBaseHostname: (): string => server.base,
    isPublicSubdomain: (): boolean => splitHostname(page.hostname).label === publicSubdomain,
    /** False where one host serves everything: public links then lead to that one. */
    hasPublicHost: (): boolean => splitHostname(new URL(appOrigin).hostname).label !== undefined,
    convertToPublicHref: (href: string): string => withLabel(href, publicSubdomain),
    convertToNonPublicHref: (href: string): string => withLabel(href, apps[appType].subdomain),
    convertToAppUrl(href: string, { type }: { type: string }): string {
      const hostname = appHosts?.[type as AppType]
      if (!hostname) return withLabel(href, (findApp(type) ?? apps[appType]).subdomain)
      const url = new URL(href, appOrigin)
      if (url.origin === appOrigin) url.hostname = hostname
      return url.href
    },

    /** Whether this very app shows the address. */
    isInAppUrl(url: string): boolean {
      if (!URL.canParse(url, appOrigin)) return false
      const { origin, pathname } = new URL(url, appOrigin)
      return origin === appOrigin && !pathname.startsWith('/api/')
    },
    /** A path of the app's screens as others can open it. */
    getAppUrl: (path: string): string => new URL(path, appOrigin).href,
    /** A path on the server. */
    getAbsolutePath,
    /** A file that comes with the app. */
    getStaticPath,
    fileUrl(file: FileAddress): string {
      const path = filePath('fileShortId' in file ? file.fileShortId : file.fileId)
      return file.relative ? path : getAbsolutePath(path)
    },

    marketingPageIds: apps[appType].marketingPageIds,
    /** Nothing where no such site is set: whoever would link to it leaves the link out. */
    getAbsoluteMarketingPath: (pageId: number): string | undefined =>
      marketingUrl
        ? `${marketingUrl}/${marketingLanguages[getLanguage()] ?? getLanguage()}/?page_id=${pageId}`
        : undefined,
  }
}
export type Hosts = ReturnType<typeof makeHosts>
