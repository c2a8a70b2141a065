import type { Enrichment } from '#contract/activities'
import { enrichmentTypes } from '../constants/data-model/activity-basics'
import { mimetypeIs } from '../files/mimetypes'

/** The most telling name that fits all of them comes first. */
const fileSummaries = [
  ['image', 'IMAGE_COUNT'],
  ['video', 'VIDEO_COUNT'],
  ['audio', 'AUDIO_COUNT'],
  ['pdf', 'PDF_FILE_COUNT'],
] as const

/** What a comment carries, in short: "3 images". */
export function getEnrichmentSummary(enrichments: readonly Enrichment[]) {
  const isAll = (test: (enrichment: Enrichment) => boolean) => enrichments.every(test)
  const summary = isAll(({ type }) => type === enrichmentTypes.LIST_ENTRY)
    ? 'LIST_ENTRY_COUNT'
    : fileSummaries.find(([kind]) =>
        isAll(({ type, file }) => type === enrichmentTypes.FILE && mimetypeIs[kind](file?.mimetype)),
      )?.[1]
  return {
    translateId: `ACTIVITY_ENRICHMENTS.${summary ?? 'ENRICHMENT_COUNT'}` as const,
    translateValues: { count: enrichments.length },
  }
}
