/** `OutlineService`: the syntax of references, and links made of plain mentions. */
import { pickBy } from 'es-toolkit'
import { type Needs, peek } from '#client/core'
import { isPage } from '#shared/notebook/outline'
import * as references from '#shared/notebook/references'
import { planText } from '#shared/notebook/save-text'
import { createUUID } from '#shared/utils/random'
import type { OutlineService } from './types'

export const outlineServiceNeeds = ['TavrikStore', 'QuillbrookEntriesService'] as const

type Mention = Omit<Parameters<OutlineService['replaceDisplayStringWithReference']>[0], 'transactionId'>

/** Makes references of the places where the entry's text names the other one. */
export function linkMention(
  { TavrikStore, QuillbrookEntriesService: entries }: Needs<(typeof outlineServiceNeeds)[number]>,
  { listEntry, listEntryToReference }: Mention,
) {
  const { listId, uuid } = listEntry
  const keys = peek(entries.keys$)
  const elements = peek(entries.elements$)
  // The text as it is now: somebody may have written in it since it was shown.
  const held = peek(entries.connectedListEntriesByUuid$).get(uuid) ?? listEntry
  const title = listEntryToReference[keys.text] ?? ''
  const reference = isPage(listEntryToReference, keys)
    ? references.getSyntaxForPageReferenceWithoutHashtag(title)
    : references.getSyntaxForBlockReference(listEntryToReference.uuid)
  const text = references.replaceMentions(held[keys.text] ?? '', title, reference)
  const { values } = planText(text, {
    keys,
    createUUID,
    findPageByTitle: entries.findPageByTitle,
    findTaskTitle: entries.findTaskTitle,
  })
  // Somebody can have archived the fields of references.
  const present = pickBy(
    values,
    (_, key) =>
      (key !== keys.mentions || elements.selfReferencingElement !== undefined) &&
      (key !== keys.tasks || elements.taskElement !== undefined),
  )
  return TavrikStore.entry({ listId, uuid }).update(present)
}

export function makeOutlineService(needed: Needs<(typeof outlineServiceNeeds)[number]>): OutlineService {
  const { TavrikStore, QuillbrookEntriesService: entries } = needed
  return {
    ...references,
    async replaceDisplayStringWithReference({ transactionId, ...mention }) {
      await TavrikStore.dispatch(linkMention(needed, mention), { transactionId })
    },
    getPlainDisplayStringForEntry: ({ entry }) => entries.plainTextOf(entry),
  }
}
