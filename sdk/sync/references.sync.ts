/**
 * Entries show titles of other lists as far as their reader may see those lists. When that changes, no entry does: those
 * that refer there are fetched again.
 */
import type { Watermark } from '#contract/synchronization'
import { takeEntries } from '../storage/merge'
import { defineReplicas } from './replicas'

export default defineReplicas({
  list: {
    references: {
      isOutdated: ({ references = null }, times) => references !== (times.references ?? null),
      async update({ subject: { listId }, ask, getRecord, note, pageLength, write }, times) {
        if (!times) return
        const { created_at, wasSynchronizedAtLeastOnce } = getRecord()
        let watermark: Watermark | undefined
        // The entries of a new copy have just come, as their reader sees them now.
        for (let isLast = !wasSynchronizedAtLeastOnce; !isLast; ) {
          const body = { watermark, limit: pageLength, excludeDeprecatedBefore: created_at, onlyReferring: true }
          const { listEntries, nextWatermark } = await ask('POST lists/:listAllId/entries/sync', body, {
            listAllId: listId,
          })
          await write(
            step => takeEntries(step, listId, listEntries),
            listEntries.map(({ uuid }) => uuid),
          )
          watermark = nextWatermark ?? undefined
          isLast = listEntries.length < pageLength || !nextWatermark
        }
        await note({ references: times.references ?? null })
      },
    },
  },
})
