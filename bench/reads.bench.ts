/**
 * Reading and keeping up, in the built app with the real server. `npm run bench -- reads resync` or `… long-list`
 * measures one part.
 */
import type { Figure } from './measure'
import { measureLongList } from './reads/long-list'
import { measureResync } from './reads/resync'

export default async function reads([part]: string[]): Promise<Figure[]> {
  return [...(part === 'long-list' ? [] : await measureResync()), ...(part === 'resync' ? [] : await measureLongList())]
}
