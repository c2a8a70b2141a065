/**
 * A References field can have a mirror in the list that it refers to: when an entry here refers to one there, that one
 * refers back.
 * Each side holds a short copy of the other, which follows its title and whether it is archived.
 */
import { isEqual } from 'es-toolkit'
import type { EntryReference, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { EntryStep } from './data'
import {
  getMinimalEntryForReferencesSort,
  type ReferenceKeys,
  referenceKeysOf,
  withoutReferences,
  withReferences,
} from './references'
import { findEntries, type ListRules, readRules, typeNameOf, writeEntry } from './rules'

interface Mirror {
  readonly element: ListElement
  readonly own: ReferenceKeys
  /** The other list, and the field there. */
  readonly listId: number
  readonly theirs: ReferenceKeys
}
function mirrorOf(element: ListElement): Mirror | undefined {
  const { childList, mirrorElementUUID } = element.elementData ?? {}
  if (typeNameOf(element) !== 'References' || !childList || typeof mirrorElementUUID !== 'string') return undefined
  return {
    element,
    own: referenceKeysOf(element),
    listId: childList.id,
    theirs: referenceKeysOf({ uuid: mirrorElementUUID }),
  }
}

const refersTo = (step: EntryStep, entry: ListEntry, uuid: string): boolean =>
  readRules(step, entry.listId).elements.some(
    element => typeNameOf(element) === 'References' && entry[referenceKeysOf(element).references]?.includes(uuid),
  )

/**
 * Without `before` the entry is new, without `after` it is gone. `original`: whatever the new one copies or repeats. What
 * refers to that also refers to the new one, even where whoever makes it doesn't know the other list. The same holds for
 * what already refers to an entry that they see: they can put theirs beside it, such as into its group of a table. And
 * what they have taken away they can bring back. Both only as long as whoever led the field there may refer there: an owner
 * of their list need not have agreed to anything.
 */
export function updateMirrorReferencesForEntry(
  step: EntryStep,
  { elements, listId: ownListId }: ListRules,
  before: ListEntry | undefined,
  after: ListEntry | undefined,
  original?: ListEntry,
): void {
  const copy = after && getMinimalEntryForReferencesSort(after)
  const isCopyNew = !before || !isEqual(getMinimalEntryForReferencesSort(before), copy)

  for (const { element, own, listId, theirs } of elements.flatMap(element => mirrorOf(element) ?? [])) {
    const old = new Set(before?.[own.references])
    const held = new Set(after?.[own.references])
    const referring = [...held].filter(uuid => isCopyNew || !old.has(uuid))
    const left = [...old].filter(uuid => !held.has(uuid))
    const mayRefer = step.mayReferTo?.(listId) ?? true
    const isKnownTo = (other: ListEntry) =>
      other[theirs.references]?.includes(after?.uuid ?? '') || (original && refersTo(step, other, original.uuid))
    const mayAuthorRefer = !mayRefer && step.mayAuthorRefer?.(element)
    const isBesideSeen = (other: ListEntry) => other[theirs.references]?.some(uuid => step.sees?.(ownListId, uuid))
    const isInReach = (other: ListEntry, { uuid }: EntryReference) =>
      mayAuthorRefer && (isBesideSeen(other) || step.hasTakenFrom?.(other, uuid))
    if (copy)
      for (const other of findEntries(step, listId, referring))
        if (mayRefer || isKnownTo(other) || isInReach(other, copy))
          writeEntry(step, other, withReferences(other, theirs, [copy]))
    if (before)
      for (const other of findEntries(step, listId, left))
        writeEntry(step, other, withoutReferences(other, theirs, [before.uuid]))
  }
}

/** What an entry has left when it lets go of everything that these References fields hold. */
export const withoutReferencesIn = (elements: readonly ListElement[]): Partial<ListEntry> =>
  Object.fromEntries(
    elements
      .filter(element => typeNameOf(element) === 'References')
      .flatMap(element => Object.values(referenceKeysOf(element)).map(key => [key, [] as unknown[]])),
  )
