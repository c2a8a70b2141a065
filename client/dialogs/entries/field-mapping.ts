/** Which field of another list gets the values of which field here. */
import { countBy, keyBy } from 'es-toolkit'
import type { ElementMapSuggestions } from '#contract/list-exchange'
import type { List, ListElement } from '#contract/lists'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'

export type FieldMap = Readonly<Record<string, string | null>>

/** New since the mapping was saved, or led to a field that is gone: the user should look at them. */
export function findDoubtfulFields(suggestions: ElementMapSuggestions): ReadonlySet<string> {
  const { suggestionsMap, suggestionsMap_updated_at: savedAt, sourceListElements, targetListElements } = suggestions
  const targets = keyBy(targetListElements, ({ uuid }) => uuid)
  const isNew = ({ created_at }: ListElement) =>
    Boolean(savedAt && created_at && Date.parse(created_at) > Date.parse(savedAt))
  const isLost = ({ uuid }: ListElement) => {
    const target = suggestionsMap[uuid]
    return typeof target === 'string' && !targets[target]
  }
  return new Set(sourceListElements.filter(element => isNew(element) || isLost(element)).map(({ uuid }) => uuid))
}

/** Fields whose values would land in one and the same field. */
export function findDoubledFields(map: FieldMap): ReadonlySet<string> {
  const uses = countBy(Object.values(map), target => target ?? '')
  return new Set(Object.keys(map).filter(source => map[source] && (uses[map[source] as string] ?? 0) > 1))
}

/** Whether each field goes to its like: then nobody needs to look at them. */
export function isObvious(map: FieldMap, sources: readonly ListElement[], targets: readonly ListElement[]): boolean {
  const targetOf = keyBy(targets, ({ uuid }) => uuid)
  return sources.every(source => {
    const target = targetOf[map[source.uuid] ?? '']
    if (!target) return false
    const isSameRole = Boolean(source.resourceRole) && source.resourceRole === target.resourceRole
    return isSameRole || source.name.toLowerCase() === target.name.toLowerCase()
  })
}

/** The list that entries most probably go to: tasks to tasks, then the same kind of list, then the same workspace. */
export function proposeTarget(source: List, lists: readonly List[]): List | undefined {
  const scoreOf = (list: List) =>
    list.uuid === source.uuid
      ? -1
      : 4 * Number(isListSomeKindOfTaskList(list) === isListSomeKindOfTaskList(source)) +
        2 * Number(list.resourceType === source.resourceType) +
        Number(list.workspaceId === source.workspaceId)
  const best = Math.max(...lists.map(scoreOf))
  return best < 0 ? undefined : lists.find(list => scoreOf(list) === best)
}
