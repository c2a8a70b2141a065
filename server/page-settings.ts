import type { PageSettings } from '#contract/page-settings'
import type { Runtime } from './runtime'

/**
 * What pages have to know of this server before they ask for anything. A file `<area>.page-settings.ts` exports its
 * share as its default. Everybody can read the page: no secret belongs in it. `page` is its address.
 */
export type ReadPageSettings = (runtime: Runtime, page: URL) => PageSettings
export const definePageSettings = (read: ReadPageSettings): ReadPageSettings => read
