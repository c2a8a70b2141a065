/**
 * Which of a list's files somebody may open who is kept from entries or fields: those that they brought, and those that
 * stand in what they see. A file's number alone counts for nothing there, since everybody can write one into an entry.
 * Asks the database, not the list in memory: that may be in the middle of a change.
 */
import type { Activity, ValueChange } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import { compileStoredFilter } from '#shared/filters/stored-filter'
import { seesElement } from '#shared/lists/sees-element'
import { findActivities } from '../activities/records'
import { readElements } from '../elements/elements'
import { heldLists } from '../entries/held-lists'
import type { FoundFile } from '../files/records'
import type { ReadContext, Right } from '../rights/rights'

export function seesFile(
  { database, caller }: ReadContext,
  right: Right,
  { file: { id, shortId, listId }, userId }: FoundFile,
): boolean {
  if (listId === null || (!right.entryRestrictions && !right.elementRestrictions) || userId === caller.user?.id)
    return true
  const all = readElements(database, listId)
  const elements = all.filter(element => seesElement(right, element))
  const listElementsByUuid = Object.fromEntries(all.map(element => [element.uuid, element]))
  const sees = compileStoredFilter(right.entryRestrictions?.filter, {
    listElementsByUuid,
    currentUser: caller.user,
    userTagAssignments: [],
  })
  const findSeen = (uuid: string) => [heldLists(database).rows.find(listId, uuid)].find(entry => entry && sees(entry))

  const showsIt = (entry: ListEntry | undefined) =>
    elements.some(({ uuid }) =>
      JSON.stringify([entry?.[`${uuid}_filesData`], entry?.[`${uuid}_text`]]).includes(shortId),
    )
  const holders = database
    .prepare('SELECT uuid FROM entries WHERE listId = ? AND instr(fields, ?)')
    .all(listId, shortId) as { uuid: string }[]
  if (holders.some(({ uuid }) => showsIt(findSeen(uuid)))) return true

  /** A comment carries it, or it was taken out of an entry and may be put back. */
  function tellsOfIt({ listEntryUUID, elementId, enrichments, changedData }: Activity): boolean {
    const { valueFrom = [], valueFromAsStrings } = (changedData as { files?: ValueChange } | null)?.files ?? {}
    const wasHeld =
      valueFromAsStrings?.[(valueFrom as number[]).indexOf(id)] && elements.some(element => element.id === elementId)
    return Boolean(
      (wasHeld || enrichments?.some(({ fileId }) => fileId === id)) && (!listEntryUUID || findSeen(listEntryUUID)),
    )
  }
  return findActivities(
    database,
    `listId = ? AND (instr(content, ?) OR instr(content, '"files":{'))`,
    listId,
    shortId,
  ).some(tellsOfIt)
}
