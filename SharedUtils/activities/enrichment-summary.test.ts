import { expect, test } from 'vitest'
import { getEnrichmentSummary } from './enrichment-summary'

const files = (...mimetypes: (string | null)[]) => mimetypes.map(mimetype => ({ type: 'File', file: { mimetype } }))

test.each([
  ['nothing', [], 'LIST_ENTRY_COUNT', 0],
  ['entries', [{ type: 'ListEntry' }, { type: 'ListEntry' }], 'LIST_ENTRY_COUNT', 2],
  ['images', files('image/png', 'image/jpeg'), 'IMAGE_COUNT', 2],
  ['a PDF', files('application/pdf'), 'PDF_FILE_COUNT', 1],
  ['images and a PDF', files('image/png', 'image/png', 'application/pdf'), 'ENRICHMENT_COUNT', 3],
  ['a file of no known kind', files(null), 'ENRICHMENT_COUNT', 1],
  ['an image and an entry', [...files('image/png'), { type: 'ListEntry' }], 'ENRICHMENT_COUNT', 2],
])('%s', (_case, enrichments, summary, count) =>
  expect(getEnrichmentSummary(enrichments)).toEqual({
    translateId: `ACTIVITY_ENRICHMENTS.${summary}`,
    translateValues: { count },
  }),
)
