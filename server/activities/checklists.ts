/** What happened to the checklists of an entry. They arrive as a whole, and their items have no ids. */
import { isEqual, sortBy } from 'es-toolkit'
import type { Activity } from '#contract/activities'
import type { Checklist } from '#contract/entries'
import { activityTypes } from '#shared/constants/data-model/activities'

const { TYPE } = activityTypes
type ChecklistActivity = Pick<Activity, 'type' | 'changedData'>
type Items = Checklist['items']

/** What is left of both when their common beginning and end are taken off. */
function findDiffering(before: Items, after: Items): [Items, Items] {
  const most = Math.min(before.length, after.length)
  let [start, end] = [0, 0]
  while (start < most && isEqual(before[start], after[start])) start++
  while (start + end < most && isEqual(before.at(-1 - end), after.at(-1 - end))) end++
  return [before.slice(start, before.length - end), after.slice(start, after.length - end)]
}

function describeItems({ items: before }: Checklist, { uuid, name, items: after }: Checklist): ChecklistActivity[] {
  const [gone, come] = findDiffering(before, after)
  if (isEqual(sortBy(gone, ['text', 'checked']), sortBy(come, ['text', 'checked']))) return []
  const told = (type: ChecklistActivity['type'], more?: object) => [
    { type, changedData: { checklist: { uuid, name }, ...more } },
  ]
  const [[from], [to]] = [gone, come]
  if (gone.length > 1 || come.length > 1)
    return told(TYPE.UPDATED_MULTIPLE_CHECKLIST_ITEMS, { checklistItemsFrom: before, checklistItemsTo: after })
  if (!from) return told(TYPE.ADDED_CHECKLIST_ITEM, { checklistItem: to })
  if (!to) return told(TYPE.REMOVED_CHECKLIST_ITEM, { checklistItem: from })
  return [
    ...(from.text === to.text ? [] : told(TYPE.CHANGED_CHECKLIST_ITEM_TEXT, { from, to })),
    ...(from.checked === to.checked
      ? []
      : told(to.checked ? TYPE.CHECKED_CHECKLIST_ITEM : TYPE.UNCHECKED_CHECKLIST_ITEM, { checklistItem: to })),
  ]
}

export function describeChecklists(
  before: readonly Checklist[] = [],
  after: readonly Checklist[] = [],
): ChecklistActivity[] {
  if (before === after) return []
  const whole = (type: ChecklistActivity['type'], { uuid, name }: Checklist): ChecklistActivity => ({
    type,
    changedData: { checklist: { uuid, name } },
  })
  const removed = before
    .filter(({ uuid }) => !after.some(other => other.uuid === uuid))
    .map(checklist => whole(TYPE.REMOVED_CHECKLIST, checklist))
  const others = after.flatMap((checklist): ChecklistActivity[] => {
    const former = before.find(({ uuid }) => uuid === checklist.uuid)
    if (!former) return [whole(TYPE.ADDED_CHECKLIST, checklist)]
    const renamed = {
      type: TYPE.CHANGED_CHECKLIST_NAME,
      changedData: { from: { name: former.name }, to: { name: checklist.name } },
    }
    return [...(former.name === checklist.name ? [] : [renamed]), ...describeItems(former, checklist)]
  })
  return [...removed, ...others]
}
