/**
 * Copies lists with what the person sees of them: fields, views and entries. Lists that are copied together refer to
 * each other afterwards. Accesses, history and whatever lets the outside in stay with the original.
 */
import { omit, pick } from 'es-toolkit'
import { type List, listFields } from '#contract/lists'
import { findAccesses } from '../../accesses/records'
import type { ResourceChange } from '../../action'
import { isOfPlatform } from '../../backgrounds/backgrounds'
import { answersTo } from '../../belongings/areas'
import type { CopyingCall } from '../../belongings/define-belongings'
import { Translation } from '../../belongings/translation'
import { refuseCopyingTooMany } from '../../entries/entry-action'
import { getVisibleList } from '../../entries/visible-list'
import { copyHolds } from '../../files/holds'
import { findRight, listTarget, permits, type ReadContext, requireRight } from '../../rights/rights'
import { at, findSeen, listFilters, listViews } from '../../views/shelves'
import { addList } from '../add-list'
import { type ListChange, readListsIn } from '../changing'
import { changeRecord, getRecord } from '../records'
import { keyedSettings } from '../show-list'
import { cloneElements, finishFields } from './clone-elements'
import { cloneEntries, leadLinks } from './clone-entries'
import type { CloningSteps } from './cloning'

export interface WantedCopy {
  id: number
  workspaceId: number
  uuid?: string
  name?: string
  /** Nobody opens it yet. */
  isBuilding?: boolean
}

/** Add-ons that hold an address or a key of their own. */
const keptKeys = [...Object.keys(listFields), 'resourceType', 'visibility', 'ownerAppType'] as (
  | keyof typeof listFields
  | 'resourceType'
  | 'visibility'
)[]

function readOriginal(call: CopyingCall, wanted: WantedCopy, withEntries: boolean, translation: Translation) {
  requireRight(call, listTarget(wanted.id), 'getListEntries')
  const list = getRecord(call.database, 'lists', wanted.id)
  const { elements, sees, show, list: held } = getVisibleList(call, wanted.id)
  const seen = withEntries ? [...held.values()].filter(entry => !entry.deprecated_at && sees(entry)) : []
  const entries = seen.sort((a, b) => (a.id ?? 0) - (b.id ?? 0)).map(show)
  translation.name(list.uuid, wanted.uuid)
  // Settings and texts name them before they are copied.
  const named = [...findSeen(call, at(listViews, wanted.id)), ...findSeen(call, at(listFilters, wanted.id))]
  for (const { uuid } of [
    ...elements,
    ...elements.flatMap(({ elementData }) => elementData?.predefinedCategories ?? []),
    ...entries,
    ...named,
  ])
    translation.name(uuid)
  return { wanted, list, elements, entries }
}

/** Whether fields or entries are kept from somebody else who works in the list. */
const hidesFromOthers = ({ database, user }: CopyingCall, listId: number): boolean =>
  findAccesses(database, listTarget(listId)).some(
    ({ userId, groupId, elementRestrictions, entryRestrictions }) =>
      (groupId || (userId && userId !== user.id)) && (elementRestrictions || entryRestrictions),
  )

function addCopy(
  call: CopyingCall,
  list: List,
  { id, workspaceId, name, isBuilding }: WantedCopy,
  translation: Translation,
): ListChange<List> {
  const { database } = call
  const { result, changes } = addList(call, call.user.id, {
    ...pick(list, keptKeys),
    // The copy has no restrictions: by way of the folder they would see all of it.
    ...(hidesFromOthers(call, id) && { visibility: 0 }),
    uuid: translation.uuidOf(list.uuid),
    name: name?.trim() ?? list.name,
    workspaceId,
    isBuilding,
    settings: translation.apply(omit(list.settings ?? {}, keyedSettings)),
    backgroundId: list.backgroundId && isOfPlatform(database, list.backgroundId) ? list.backgroundId : null,
  })
  const copy = changeRecord(database, 'lists', result.id, pick(list, ['imageId', 'coverImageId']))
  copyHolds(database, { holder: 'lists', holderId: list.id }, copy.id)
  translation.add('list', list, copy)
  return {
    result: copy,
    changes: changes.map(change => (change.resource === 'LIST' ? { ...change, after: copy } : change)),
  }
}

/** Answers with the copies, in the order asked. All show what the originals held in the beginning. */
export function* cloneStepwise(
  begun: CopyingCall,
  wanted: readonly WantedCopy[],
  withEntries: boolean,
  translation = new Translation(),
): CloningSteps<ListChange<List[]>> {
  const originals = wanted.map(each => readOriginal(begun, each, withEntries, translation))
  refuseCopyingTooMany(originals.reduce((count, { entries }) => count + entries.length, 0))
  const added = originals.map(({ list, wanted }) => addCopy(begun, list, wanted, translation))
  const copies = added.map(({ result }) => result)
  const fields = cloneElements(begun, {
    copies: originals.map(({ elements }, index) => [copies[index] as List, elements] as const),
    translation,
  })
  for (const [original, copy] of fields.flat())
    copyHolds(begun.database, { holder: 'elements', holderId: original.id }, copy.id)
  const copied = originals.map(({ wanted, entries }, index) => ({
    sourceListId: wanted.id,
    targetListId: copies[index]?.id as number,
    entries,
    translation,
    elements: finishFields(begun, fields[index] ?? [], translation),
  }))
  let call = yield [
    ...added.flatMap(({ changes }) => changes),
    ...copied.flatMap(({ elements }) => elements.map(([, after]) => ({ resource: 'LIST_ELEMENT' as const, after }))),
  ]
  const filled = yield* cloneEntries(call, copied, translation)
  call = yield []
  const changes = filled.flatMap(each => answersTo('list', 'copied').flatMap(copy => copy(call, each)))
  for (const each of filled) leadLinks(call, each)
  return { result: copies, changes }
}

export function inOneWrite<Result>(
  call: CopyingCall,
  steps: CloningSteps<ListChange<Result>>,
): { result: Result; changes: ResourceChange[] } {
  const changes: ResourceChange[] = []
  let step = steps.next()
  while (!step.done) {
    changes.push(...step.value)
    step = steps.next(call)
  }
  return { result: step.value.result, changes: [...changes, ...step.value.changes] }
}

/** All lists of one workspace that this person may read, for another one. */
export const allListsOf = (from: ReadContext, sourceId: number, workspaceId: number): WantedCopy[] =>
  readListsIn(from.database, sourceId).flatMap(({ id = 0 }) =>
    permits(findRight(from, listTarget(id)), 'getListEntries') ? [{ id, workspaceId }] : [],
  )
