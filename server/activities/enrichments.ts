/** What comments carry, as it is stored. */
import { randomUUID } from 'node:crypto'
import type { Enrichment } from '#contract/activities'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { madeAt } from '../clock'
import { findAttachable, findReadable } from '../files/rights'
import type { WriteContext } from '../rights/rights'

export function toStored(commenting: WriteContext, given: Enrichment): Enrichment {
  const { type, uuid, created_at, fileId, listId, listEntryUUID, data } = given
  const common = { type, uuid: uuid ?? randomUUID(), created_at: madeAt(created_at, commenting.now) }
  if (type === enrichmentTypes.LINK) return { ...common, data: { url: data?.url } }
  if (type === enrichmentTypes.LIST_ENTRY) return { ...common, listId, listEntryUUID }
  if (type !== enrichmentTypes.FILE) return { ...common, data }
  if (typeof fileId !== 'number')
    throw new TavrikError('API_VALIDATION_FAILED', 'A file is uploaded before the comment that carries it')
  const file = findAttachable(commenting, fileId)
  return { ...common, fileId: file.id, file }
}

/** A file that was deleted since does not hold up the rest. */
export function isStillThere(from: WriteContext, { fileId }: Enrichment): boolean {
  try {
    return fileId === undefined || Boolean(findReadable(from, fileId))
  } catch (error) {
    if (error instanceof TavrikError) return false
    throw error
  }
}

export const copyEnrichments = (commenting: WriteContext, enrichments: readonly Enrichment[] = []): Enrichment[] =>
  enrichments
    .filter(each => isStillThere(commenting, each))
    .map(each => toStored(commenting, { ...each, uuid: undefined }))
