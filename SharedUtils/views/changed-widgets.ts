/**
 * The widgets of a dashboard lie in the settings of its view. A change names those that it is about, so that of two who
 * work on the same dashboard nobody takes away what the other adds. It also says how its user saw them: one can move a
 * note on which the other writes.
 */
import { isEqual, isPlainObject, mapValues } from 'es-toolkit'
import { joinParts } from '../utils/join-parts'

interface Widget {
  uuid: string
}
/** Each by its uuid as it is to be; null removes it. */
export type WidgetChanges = Readonly<Record<string, Widget | null>>

export const maxWidgets = 1000

const isWidget = (given: unknown): given is Widget =>
  isPlainObject(given) && typeof (given as Partial<Widget>).uuid === 'string'
export const areWidgetChanges = (given?: unknown): boolean =>
  given === undefined ||
  (isPlainObject(given) &&
    Object.entries(given as object).every(
      ([uuid, value]) => value === null || (isWidget(value) && value.uuid === uuid),
    ))

const read = (stored: unknown): readonly unknown[] => (Array.isArray(stored) ? stored : [])
const byUuid = (widgets: unknown) =>
  new Map(
    read(widgets)
      .filter(isWidget)
      .map(widget => [widget.uuid, widget]),
  )

/** What leads from one state to the other. The order says nothing: each widget knows its place. */
export function findWidgetChanges(before: unknown, after: unknown): WidgetChanges {
  const was = byUuid(before)
  const is = byUuid(after)
  const changed = [...is.values()].filter(widget => !isEqual(widget, was.get(widget.uuid)))
  const removed = [...was.keys()].filter(uuid => !is.has(uuid))
  return Object.fromEntries([
    ...changed.map(widget => [widget.uuid, widget] as const),
    ...removed.map(uuid => [uuid, null] as const),
  ])
}

/** Of the widgets in `before` those that the change is about. */
export const findSeenWidgets = (before: unknown, changes: WidgetChanges): unknown[] =>
  [...byUuid(before).values()].filter(({ uuid }) => changes[uuid])

/**
 * `seen`: the changed widgets as they were for the user. One that is not among them is replaced.
 * `isUndo`: one that somebody else has changed, removed or put back since stays so.
 */
export function changeWidgets(
  stored: unknown,
  given: object,
  seen?: unknown,
  { isUndo = false } = {},
): readonly unknown[] {
  const changes = new Map<string, Widget | null>(Object.entries(given))
  const known = byUuid(stored)
  const before = byUuid(seen)
  const kept = read(stored).flatMap(widget => {
    const change = isWidget(widget) ? changes.get(widget.uuid) : undefined
    if (change === undefined) return [widget]
    const began = before.get((widget as Widget).uuid)
    if (change && began) return [joinParts(widget as object, began, change, isUndo)]
    return isUndo && !isEqual(widget, began) ? [widget] : (change ?? [])
  })
  const isNew = (widget: Widget | null) => widget && !known.has(widget.uuid) && !(isUndo && before.has(widget.uuid))
  return [...kept, ...[...changes.values()].filter(isNew)]
}

export function undoOfWidgetChanges(stored: unknown, changes: object): WidgetChanges {
  const known = byUuid(stored)
  return mapValues(changes as WidgetChanges, (_, uuid) => known.get(uuid as string) ?? null)
}
