/**
 * The entries of copied lists, as the person sees them, without their history. What they are to each other holds among
 * the copies.
 */
import { chunk, pick, pickBy } from 'es-toolkit'
import type { EntryReference, EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { findCategory } from '#shared/elements/find-category'
import { findCarriedFields } from '#shared/entries/carried-fields'
import { getReferenceInList } from '#shared/entries/references'
import { byUser, getEntry, readRules, typeNameOf } from '#shared/entries/rules'
import type { CopiedList, CopyingCall, FilledList } from '../../belongings/define-belongings'
import type { Translation } from '../../belongings/translation'
import { changeEntries, type EntryWriteStep } from '../../entries/step'
import type { CloningSteps } from './cloning'

export interface CopiedEntries extends CopiedList {
  entries: readonly ListEntry[]
}
type Values = Record<string, unknown>
type CopiedFields = Pick<CopiedList, 'elements' | 'translation'>
type FindLinks = (entry: ListEntry) => Values

/** As with a single duplicate, but what others assign to an entry comes along where their list does. */
function fieldsToFill(step: EntryWriteStep, copied: CopiedList, copiedListIds: ReadonlySet<number>): CopiedFields {
  const carried = new Set(findCarriedFields(step, readRules(step, copied.sourceListId)).map(({ uuid }) => uuid))
  const comesAlong = ({ elementData }: ListElement) => copiedListIds.has(elementData?.childList?.id ?? Number.NaN)
  const elements = copied.elements.filter(([original, copy]) => carried.has(original.uuid) || comesAlong(copy))
  return { elements, translation: copied.translation }
}

function valuesOf(original: ListEntry, { elements, translation }: CopiedFields): EntryValues {
  const fields = new Set(elements.map(([{ uuid }]) => uuid))
  const values: EntryValues = translation.apply(
    pickBy(original, (_, key) => fields.has(key.slice(0, key.indexOf('_')))),
  )
  for (const [, { uuid, elementData, listId }] of elements) {
    const categories = values[`${uuid}_categories`]
    const files = values[`${uuid}_filesData`]
    if (categories) {
      const ids = categories.flatMap(id => translation.find('category', id) ?? [])
      values[`${uuid}_categories`] = ids
      values[`${uuid}_categories_sort`] = ids.flatMap(id => findCategory({ elementData }, id) ?? [])
    }
    if (files) values[`${uuid}_filesData`] = files.map(file => ({ ...file, listId, workspaceId: null }))
  }
  return values
}

/** Each list of uuids that a field can hold, with the short copies beside it. */
const linkKeys = ['references', 'references_parents', 'parents'] as const

/** Only now that all copies have their ids. Whatever was not copied along drops out. */
function linkAnew(
  step: EntryWriteStep,
  entry: ListEntry,
  { uuid }: ListElement,
  targetListId: number,
  describe: (entry: ListEntry) => EntryReference,
): Values {
  const held = entry as unknown as Values
  const values = {} as Values
  for (const key of linkKeys.map(name => `${uuid}_${name}`)) {
    const uuids = held[key] as string[] | null | undefined
    if (!uuids?.length) continue
    const linked = uuids.flatMap(each => step.entries(targetListId).get(each) ?? [])
    values[key] = linked.map(each => each.uuid)
    if (held[`${key}_sort`]) values[`${key}_sort`] = linked.map(describe)
    if (typeof held[`${key}_count`] === 'number') values[`${key}_count`] = linked.length
  }
  return values
}

/** For a list whose copies all have their ids: what one of them holds of the others. */
function linking(
  step: EntryWriteStep,
  { targetListId: listId, elements }: CopiedList,
  copiedListIds: ReadonlySet<number>,
): FindLinks {
  const { taskData } = readRules(step, listId)
  const links = elements.flatMap(([, element]) => {
    const isAcross = typeNameOf(element) === 'References'
    const target = isAcross ? element.elementData?.childList?.id : listId
    return target !== undefined && copiedListIds.has(target)
      ? [{ element, target, tasks: isAcross ? null : taskData }]
      : []
  })
  return entry =>
    Object.assign(
      {},
      ...links.map(({ element, target, tasks }) =>
        linkAnew(step, entry, element, target, each => getReferenceInList(each, tasks)),
      ),
    )
}

/** A part of a list, in one write. */
function link(
  step: EntryWriteStep,
  { targetListId: listId }: CopiedList,
  uuids: readonly string[],
  findLinks: FindLinks,
): void {
  for (const uuid of uuids) {
    const entry = getEntry(step, listId, uuid)
    const values = findLinks(entry)
    if (Object.keys(values).length) step.put({ ...entry, ...values })
  }
}

/** They are copied in about a twentieth of a second. */
const atOnce = 250

/**
 * Says nothing of the single entries: they come with their list, which nobody has seen yet. Answers with the lists for
 * those who copy what else belongs to entries.
 */
export function* cloneEntries(
  begun: CopyingCall,
  lists: readonly CopiedEntries[],
  translation: Translation,
): CloningSteps<FilledList[]> {
  const copiedListIds = new Set(lists.map(({ targetListId }) => targetListId))
  let call = begun
  for (const copied of lists) {
    const listId = copied.targetListId
    const fieldIds = new Map(copied.elements.map(([original, copy]) => [original.id, copy.id]))
    for (const entries of chunk(copied.entries, atOnce)) {
      changeEntries(call, step => {
        const made = {
          ...byUser(step, 'created'),
          ...byUser(step, 'updated'),
          created_at: call.now,
          deprecated_at: null,
          comment_count: 0,
        }
        const fields = fieldsToFill(step, copied, copiedListIds)
        for (const entry of entries) {
          const own = translation.apply(pick(entry, ['sortOrder', 'displayString', 'checklists']))
          const uuid = translation.uuidOf(entry.uuid)
          const copy = step.put({ ...valuesOf(entry, fields), ...own, ...made, listId, uuid })
          step.noteOrigin(copy, { entry, by: 'copy', fields: fieldIds })
          translation.add('entry', entry, copy)
        }
      })
      call = yield []
    }
  }
  for (const copied of lists) {
    for (const entries of chunk(copied.entries, atOnce)) {
      changeEntries(call, step => {
        const uuids = entries.map(({ uuid }) => translation.uuidOf(uuid))
        link(step, copied, uuids, linking(step, copied, copiedListIds))
      })
      call = yield []
    }
  }
  return lists.map(copied => ({
    ...copied,
    findCopy: (step, { uuid }) => step.entries(copied.targetListId).get(translation.uuidOf(uuid)),
    copyValues(step, values) {
      const fields = fieldsToFill(step, copied, copiedListIds)
      const copy = valuesOf(values as ListEntry, fields)
      return { ...copy, ...linking(step, copied, copiedListIds)(copy as ListEntry) }
    },
  }))
}

const hasLink = /\/[cfw]\/[\w-]/

/** Texts may lead to what was copied after them: to entries, views and folders. Says nothing either. */
export function leadLinks(call: CopyingCall, { targetListId, entries, elements, translation }: FilledList): void {
  const leading = entries.filter(entry =>
    elements.some(([{ uuid }]) => hasLink.test(String(entry[`${uuid}_text`] ?? ''))),
  )
  const texts = elements.flatMap(([, { uuid }]) => [`${uuid}_text`, `${uuid}_searchText`] as const)
  if (!leading.length) return
  changeEntries(call, step => {
    for (const { uuid } of leading) {
      const copy = getEntry(step, targetListId, translation.uuidOf(uuid))
      step.put({
        ...copy,
        ...translation.apply(pick(copy, ['displayString', ...texts])),
      })
    }
  })
}
