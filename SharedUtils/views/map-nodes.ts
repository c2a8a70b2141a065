/**
 * Where the nodes of a mind map stand, and the colours of its branches. They lie in the settings of its view, by the
 * uuids of the entries.
 * Always true: a change names the entries that it is about, and the others keep what they have. So two people can move
 * different branches, and nobody takes away what belongs to entries that they do not see.
 */
import { isPlainObject, mapValues, omit, omitBy, pickBy, union } from 'es-toolkit'
import { type Based, baseOf } from '#contract/base'
import { joinParts } from '../utils/join-parts'

/** Of a node from its parent's node, or from the root, corner to corner. In pixels at full size. */
export interface NodeOffset {
  x: number
  y: number
}
export type NodeOffsets = Readonly<Record<string, NodeOffset>>
export type BranchColors = Readonly<Record<string, string>>

type Settings = Readonly<Record<string, unknown>>
/** Null takes away what an entry has. */
export interface SettingsChange extends Based {
  settings?: object | undefined
  /** Of the settings those that this change is about; absent: all. */
  changedSettings?: unknown[] | undefined
  /** A `NodeOffset` for each. */
  nodePositions?: object | undefined
  /** A colour for each entry at the top. */
  branchColors?: object | undefined
  /** The widgets of a dashboard, by their uuids. */
  changedWidgets?: object | undefined
  /** These as their user saw them. */
  seenWidgets?: unknown[] | undefined
}

export const mapNodeSettings = ['nodePositions', 'branchColors'] as const

/** In pixels. A map that needs more room is no map any more. */
export const maxOffsetPx = 1_000_000
const isNear = (value: unknown) => Number.isFinite(value) && Math.abs(value as number) <= maxOffsetPx

export const isNodeOffset = (given: unknown): given is NodeOffset =>
  isPlainObject(given) && isNear((given as Partial<NodeOffset>).x) && isNear((given as Partial<NodeOffset>).y)
export const isBranchColor = (given: unknown): given is string =>
  typeof given === 'string' && /^#[\da-f]{6}$/i.test(given)

/** Never a name that every object has. */
const isKey = (uuid: string) => /^[\w-]{1,100}$/.test(uuid) && !(uuid in {})
const checkEach = (isValue: (value: unknown) => boolean) => (given?: unknown) =>
  given === undefined ||
  (isPlainObject(given) &&
    Object.entries(given as object).every(([uuid, value]) => isKey(uuid) && (value === null || isValue(value))))
export const areNodeOffsets = checkEach(isNodeOffset)
export const areBranchColors = checkEach(isBranchColor)

/** What is stored may hold anything. */
export const readNodeOffsets = (settings: Settings): NodeOffsets => readEach(settings.nodePositions, isNodeOffset)
export const readBranchColors = (settings: Settings): BranchColors => readEach(settings.branchColors, isBranchColor)
function readEach<Value>(stored: unknown, isValue: (value: unknown) => value is Value): Record<string, Value> {
  if (!isPlainObject(stored)) return {}
  const values = stored as Record<string, unknown>
  // The same object for as long as nothing has changed.
  return (Object.values(values).every(isValue) ? values : pickBy(values, isValue)) as Record<string, Value>
}

/** What these say of the nodes, later ones over earlier ones. */
function mergeNodes(
  name: (typeof mapNodeSettings)[number],
  sources: readonly (object | undefined)[],
): Settings | undefined {
  const found = sources.map(source => (source as Settings | undefined)?.[name]).filter(isPlainObject)
  return found.length ? Object.assign({}, ...found) : undefined
}

/** Those that a change is not about stay as others have saved them. */
export function replaceSettings(stored: object, { settings = stored, changedSettings }: SettingsChange): object {
  if (!changedSettings) return settings
  const changed = new Set<unknown>(changedSettings)
  return Object.fromEntries([
    ...Object.entries(stored).filter(([name]) => !changed.has(name)),
    ...Object.entries(settings).filter(([name]) => changed.has(name)),
  ])
}

/** Of a form: several people change these part by part. */
export const settingsOfParts = ['successPage', 'confirmationEmailTemplate'] as const

/** The settings of a view after a change of it. */
export function changeViewSettings(stored: Settings, change: SettingsChange): Settings {
  const changed: Record<string, unknown> = { ...replaceSettings(stored, change) }
  const { values, undoes } = baseOf<{ settings?: Settings }>(change)
  for (const name of settingsOfParts) {
    const seen = values?.settings?.[name]
    if (isPlainObject(seen) && isPlainObject(changed[name]))
      changed[name] = joinParts(stored[name] ?? {}, seen as object, changed[name] as object, undoes !== undefined)
  }
  for (const name of mapNodeSettings) {
    const nodes = omitBy(mergeNodes(name, [stored, change.settings, change]) ?? {}, value => value === null)
    if (Object.keys(nodes).length) changed[name] = nodes
    else delete changed[name]
  }
  return changed
}

/** As they were before the first of both changes. */
function joinSeenWidgets(earlier: SettingsChange, later: SettingsChange): unknown[] | undefined {
  const changed = earlier.changedWidgets ?? {}
  const seenLater = later.seenWidgets?.filter(widget => !((widget as { uuid: string }).uuid in changed)) ?? []
  const seen = [...(earlier.seenWidgets ?? []), ...seenLater]
  return seen.length ? seen : undefined
}

/** Two changes of the same view as one. */
export function joinViewChanges<Change extends SettingsChange>(earlier: Change, later: Change): Change {
  const joined = { ...earlier, ...later } as Record<string, unknown>
  if (earlier.settings && later.settings) {
    joined.settings = replaceSettings(earlier.settings, later)
    if (earlier.changedSettings && later.changedSettings)
      joined.changedSettings = union(earlier.changedSettings, later.changedSettings)
    else delete joined.changedSettings
  }
  const replacesWidgets = later.settings && (later.changedSettings?.includes('widgets') ?? true)
  if (earlier.changedWidgets && replacesWidgets) joined.changedWidgets = later.changedWidgets
  else if (earlier.changedWidgets) joined.changedWidgets = { ...earlier.changedWidgets, ...later.changedWidgets }
  joined.seenWidgets = replacesWidgets ? later.seenWidgets : joinSeenWidgets(earlier, later)
  for (const name of mapNodeSettings) {
    const nodes = mergeNodes(name, [earlier.settings, earlier, later.settings, later])
    if (nodes) joined[name] = nodes
  }
  return joined as Change
}

/** Takes a change back: of the nodes only those that it named. */
export function undoOfViewChange(stored: Settings, change: SettingsChange): SettingsChange {
  const { settings, changedSettings } = change
  const undo: Record<string, unknown> = settings
    ? { settings: omit(stored, [...mapNodeSettings]), ...(changedSettings && { changedSettings }) }
    : {}
  for (const name of mapNodeSettings) {
    const named = mergeNodes(name, [change.settings, change])
    const before = (stored[name] ?? {}) as Settings
    if (named) undo[name] = mapValues(named, (_, uuid) => before[uuid] ?? null)
  }
  return undo
}
