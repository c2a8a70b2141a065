/**
 * Entries show titles of other lists as far as their reader may see those lists. When that changes, no entry does: those
 * that refer there are fetched again.
 */
import { uniq } from 'es-toolkit'
import type { Watermark } from '#contract/synchronization'
import { takeEntries } from '../storage/merge'
import { defineReplicas } from './replicas'

/** Of entries that came under several. No server gives it that name, so they are fetched again. */
const severalSights = 'several'

/** The one sight of other lists under which all titles stand here, as the server names it. Not every server does. */
export function joinReadScopes(sights: readonly (string | null | undefined)[]): string | null {
  const [first = null, ...others] = uniq(sights.filter(sight => sight !== undefined))
  return others.length ? severalSights : first
}

export default defineReplicas({
  list: {
    references: {
      isOutdated: ({ references = null }, times) => references !== (times.references ?? null),
      async update({ subject: { listId }, ask, getRecord, note, pageLength, write }, times) {
        if (!times) return
        const { created_at, references = null } = getRecord()
        // The entries of a new copy have just come, as their reader sees them now.
        if (references === (times.references ?? null)) return
        const sights: (string | null)[] = []
        let watermark: Watermark | undefined
        for (let isLast = false; !isLast; ) {
          const body = { watermark, limit: pageLength, excludeDeprecatedBefore: created_at, onlyReferring: true }
          const answer = await ask('POST lists/:listAllId/entries/sync', body, { listAllId: listId })
          const { listEntries, nextWatermark } = answer
          sights.push(answer.references === undefined ? times.references : answer.references)
          await write(
            step => takeEntries(step, listId, listEntries),
            listEntries.map(({ uuid }) => uuid),
          )
          watermark = nextWatermark ?? undefined
          isLast = listEntries.length < pageLength || !nextWatermark
        }
        await note({ references: joinReadScopes(sights) })
      },
    },
  },
})
