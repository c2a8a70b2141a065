import type { ListElement } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { type ActionCall, defineAction } from '../../action'
import { readSeenElements } from '../../elements/elements'
import { changeEntries } from '../../entries/step'
import { listTarget, requireRight } from '../../rights/rights'
import { growTreeFromMap } from '../mindmap'
import { at, change, getOne, listViews } from '../shelves'

type Call = ActionCall<'MIGRATE_MINDMAP_VIEW'>

const getView = (call: Call) => getOne(call, at(listViews, call.identifiers.listId), call.identifiers.uuid)
const findSubentries = (call: Call) =>
  readSeenElements(call, call.identifiers.listId).find(element => typeNameOf(element) === 'Subentries')

export default defineAction(
  'MIGRATE_MINDMAP_VIEW',
  call => {
    const { listId, uuid } = call.identifiers
    // The map names entries that such a person does not see.
    if (requireRight(call, listTarget(listId), neededRights.MIGRATE_MINDMAP_VIEW).entryRestrictions)
      throw new TavrikError('FORBIDDEN')
    const { type, settings } = getView(call)
    const maps = readSeenElements(call, listId).filter(element => typeNameOf(element) === 'Hierarchy')
    const hierarchy = maps.find(({ id }) => id === settings.selectedHierarchyListElementId) ?? maps[0]
    if (type !== viewTypes.MINDMAP || !hierarchy)
      throw new TavrikError('NOT_ELIGIBLE', 'This is no mind map of the former kind')

    const newField = { name: hierarchy.name, elementcategory: elementcategoriesByName.Subentries.id }
    const subentriesElement =
      findSubentries(call) ?? call.act('CREATE_LIST_ELEMENT', { listId, uuid: createUUID() }, newField)
    const grown = changeEntries(call, step => growTreeFromMap(step, hierarchy))
    const { result: mindmapView, changes } = change(call, at(listViews, listId), uuid, {
      type: viewTypes.MINDMAP_V2,
      settings: { ...settings, ...grown.result, subentriesElementShortId: subentriesElement.shortId },
    })
    return { result: { mindmapView, subentriesElement }, changes: [...grown.changes, ...changes] }
  },
  { onRepeat: call => ({ mindmapView: getView(call), subentriesElement: findSubentries(call) as ListElement }) },
)
