/**
 * Where the apps of the suite are. One address has one app, since a browser stores one device's data for each. Notebooks
 * have theirs.
 */
import { type AppType, apps } from '#shared/apps/apps'
import { installation } from '../mail/installation'
import type { Runtime } from '../runtime'

const { base, quillbrook } = apps
const isOwnMachine = (hostname: string) => /^(localhost|.+\.localhost|127\.0\.0\.1|\[::1\])$/.test(hostname)
const hasLabel = (hostname: string, { subdomain }: { subdomain: string }) => hostname.startsWith(`${subdomain}.`)

export const appTypeAt = (hostname: string): AppType => (hasLabel(hostname, quillbrook) ? quillbrook.type : base.type)

/**
 * The host of each app that people can go to from there. Apart from the own machine only hosts beside TAVRIK_ADDRESS
 * count: whoever sends a request can make up its host.
 */
export function findAppHosts(runtime: Runtime, { hostname }: URL): Partial<Record<AppType, string>> {
  const here = { [appTypeAt(hostname)]: hostname }
  if (isOwnMachine(hostname)) return { base: 'localhost', quillbrook: `${quillbrook.subdomain}.localhost`, ...here }
  const { address } = installation(runtime)
  const main = address && new URL(address).hostname
  if (!main || !hasLabel(main, base)) return here
  const hosts = { base: main, quillbrook: `${quillbrook.subdomain}${main.slice(base.subdomain.length)}` }
  return Object.values(hosts).includes(hostname) ? hosts : here
}
