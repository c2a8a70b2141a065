/** Which versions of the desktop app the page can work with. The app doesn't renew itself as the page does. */
import { type AppType, type LegacyAppType, legacyApps } from '#shared/apps/apps'

interface LowestVersions {
  /** The lowest that counts as up to date. */
  latest?: string
  /** The lowest that shows PDF files inside a frame. */
  pdf?: string
}

const lowestVersions: Partial<Record<AppType, LowestVersions>> = {
  base: { latest: '3.0.0', pdf: '1.1.1' },
  todos: { latest: '2.0.0' },
  chat: { latest: '2.0.0' },
  quillbrook: { latest: '2.0.0' },
  forms: { latest: '2.0.0' },
}
const lowestLegacyVersions: Record<LegacyAppType, LowestVersions> = { projects: { latest: '2.0.0' } }

/** An app that is no longer offered still has its host, and its own desktop app. */
export function findLowestVersions(appType: AppType, hostname: string): LowestVersions {
  const legacy = Object.values(legacyApps).find(({ subdomain }) => hostname.startsWith(`${subdomain}.`))
  return (legacy ? lowestLegacyVersions[legacy.type] : lowestVersions[appType]) ?? {}
}

/** Part by part, as numbers: 10.0 is newer than 9.1. */
export function isAtLeast(version: string, lowest: string | undefined): boolean {
  if (lowest === undefined) return true
  const [own = [], wanted = []] = [version, lowest].map(text =>
    text.split('.').map(part => Number.parseInt(part, 10) || 0),
  )
  const differs = wanted.findIndex((part, index) => part !== (own[index] ?? 0))
  return differs < 0 || (own[differs] ?? 0) > (wanted[differs] as number)
}
