import { baseOf } from '#contract/base'
import type { PayloadOf } from '#contract/define'
import type { ElementData, ListElement } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { noteLeftAlone } from '#shared/utils/left-alone'
import { defineAction } from '../../action'
import { heldLists } from '../../entries/held-lists'
import { withReplacedName } from '../../lists/replaced-name'
import type { WriteContext } from '../../rights/rights'
import { changeElement, getElementFor } from '../elements'

type Change = PayloadOf<'UPDATE_LIST_ELEMENT'>

/** Whoever takes back that they made a label would take it from the entries to which others have given it by now. */
function withoutUsedLabels({ database }: WriteContext, element: ListElement, change: Change): Change {
  const named = new Set(baseOf(change).undoes && change.changedSettings)
  const labels = (change.elementData as ElementData | undefined)?.predefinedCategories ?? []
  const gone = new Set(labels.flatMap(({ uuid, deprecated_at }) => (deprecated_at && named.has(uuid) ? uuid : [])))
  if (!gone.size) return change
  const used = new Set<unknown>()
  for (const entry of heldLists(database).open(element.listId).values())
    for (const id of entry[`${element.uuid}_categories`] ?? []) used.add(id)
  const held = element.elementData?.predefinedCategories ?? []
  const stays = new Set<unknown>(held.flatMap(({ uuid, id }) => (gone.has(uuid) && used.has(id) ? uuid : [])))
  if (stays.size) noteLeftAlone()
  return { ...change, changedSettings: change.changedSettings?.filter(name => !stays.has(name)) }
}

export default defineAction('UPDATE_LIST_ELEMENT', call => {
  const before = getElementFor(call, neededRights.UPDATE_LIST_ELEMENT, call.identifiers.listId, call.identifiers.uuid)
  const after = changeElement(call, before, withoutUsedLabels(call, before, call.payload))
  const changes = [{ resource: 'LIST_ELEMENT' as const, before, after }]
  return withReplacedName(call.payload, before, { result: after, changes })
})
