/** The apps that people can use on the server that they are on. */
import type { AppHosts } from '#contract/page-settings'
import { type App, type AppType, apps } from './apps'

/** A platform that doesn't say has them all. */
export const isAppServed = (hosts: AppHosts, type: string): boolean =>
  Object.keys(hosts).length === 0 || hosts[type as AppType] !== undefined

interface Choice {
  hosts: AppHosts
  /** The open one. */
  appType: AppType
  installed: readonly { readonly appType: string }[] | undefined
  canInstall: (type: AppType) => boolean
}

/** Where somebody can go from the open app: to those that they have, and to those that they may add. */
export function findOtherApps({ hosts, appType, installed = [], canInstall }: Choice): readonly App[] {
  const owned = new Set(installed.map(instance => instance.appType))
  return Object.values<App & { type: AppType }>(apps).filter(
    ({ type, hiddenInAppSelection }) =>
      type !== appType && isAppServed(hosts, type) && (owned.has(type) || (!hiddenInAppSelection && canInstall(type))),
  )
}
