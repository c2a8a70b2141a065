/**
 * Several people change the settings of one field at the same time, or without a connection. Each change brings all
 * settings along, as its maker saw them, and names those that it is about: all others stay as they are stored.
 *
 * Categories count one by one: a new one is named by its `uuid`, of the others each part by itself, `<uuid>_name`. The
 * name of their setting stands for their order.
 *
 * Whoever takes a change back leaves what others have set up anew since, setting by setting.
 */
import { isEqual, isPlainObject, omit, omitBy, pick, union, uniq, without } from 'es-toolkit'
import { type Based, baseOf } from '#contract/base'
import { maxChangedSettings } from '#contract/elements'
import type { Category, ElementData, ListElement } from '#contract/lists'
import { noteLeftAlone } from '../utils/left-alone'
import { mergeValues } from '../utils/merge'
import { replaceSettings } from '../views/map-nodes'

type Settings = Readonly<Record<string, unknown>>
interface FieldChange extends Based {
  name?: string | undefined
  description?: string | null | undefined
  formulaData?: object | null | undefined
  elementData?: object | null | undefined
  businessData?: object | null | undefined
  changedSettings?: unknown[] | undefined
}
type FieldSettings = Pick<ListElement, 'elementData' | 'businessData'> & Partial<Pick<ListElement, 'description'>>

const parts = ['elementData', 'businessData'] as const
const order = 'predefinedCategories'
const categoriesOf = (settings: object | null | undefined): readonly Category[] =>
  (settings as ElementData | null | undefined)?.predefinedCategories ?? []
const isWellFormed = (settings: object): boolean => {
  const categories: unknown = categoriesOf(settings)
  return Array.isArray(categories) && categories.every(isPlainObject)
}
const byUuid = (categories: readonly Category[]) => new Map(categories.map(each => [each.uuid, each]))

const categoryParts = ['name', 'colorHex', 'deprecated_at', 'resourceRole'] as const
const nameOfPart = (uuid: string | undefined, part: (typeof categoryParts)[number]) => `${uuid}_${part}`

function findChangedParts(before: Category | undefined, after: Category): string[] {
  if (!before) return [after.uuid]
  return categoryParts
    .filter(part =>
      part === 'deprecated_at'
        ? Boolean(before[part]) !== Boolean(after[part])
        : (after[part] ?? before[part]) !== before[part],
    )
    .map(part => nameOfPart(after.uuid, part))
}

function findChangedCategories(held: readonly Category[], given: readonly Category[]): string[] {
  const heldByUuid = byUuid(held)
  const givenByUuid = byUuid(given)
  const inFormerOrder = [
    ...held.filter(({ uuid }) => givenByUuid.has(uuid)),
    ...given.filter(({ uuid }) => !heldByUuid.has(uuid)),
  ]
  const isMoved = inFormerOrder.some(({ uuid }, place) => uuid !== given[place]?.uuid)
  const changed = given.flatMap(category => findChangedParts(heldByUuid.get(category.uuid), category))
  return [...(isMoved ? [order] : []), ...changed]
}

/** Leaves out what is no change of this field, and names the settings that are. */
export function narrowFieldChange<Change extends FieldChange>(held: FieldSettings, change: Change): Change {
  const settings = parts.filter(part => change[part])
  const areNamed = categoriesOf(change.elementData).every(({ uuid }) => uuid)
  if (change.changedSettings || !areNamed) return change
  const changedSettings = settings.flatMap(part => {
    const before = (held[part] ?? {}) as Settings
    const after = change[part] as Settings
    const names = union(Object.keys(before), Object.keys(after)).filter(
      name => name !== order && !isEqual(before[name] ?? null, after[name] ?? null),
    )
    return order in after ? [...names, ...findChangedCategories(categoriesOf(before), categoriesOf(after))] : names
  })
  const narrowed = omitBy(change, (value, name) => isEqual(value, held[name as keyof FieldSettings])) as Change
  const isNamed = settings.length > 0 && changedSettings.length <= maxChangedSettings
  return isNamed ? { ...narrowed, changedSettings } : narrowed
}

function changeCategories(held: readonly Category[], given: readonly Category[], changed: ReadonlySet<unknown>) {
  // Other programs may leave the uuids to the server, and then mean all that they bring.
  if (!given.every(({ uuid }) => uuid)) return given
  const heldByUuid = byUuid(held)
  const givenByUuid = byUuid(given)
  const choose = (uuid: string) => {
    const theirs = heldByUuid.get(uuid)
    const mine = givenByUuid.get(uuid)
    if (!theirs || !mine || changed.has(uuid)) return mine ?? theirs
    return {
      ...theirs,
      ...pick(
        mine,
        categoryParts.filter(part => changed.has(nameOfPart(uuid, part))),
      ),
    }
  }
  const inOrder = changed.has(order) ? [...given, ...held] : [...held, ...given]
  return uniq(inOrder.map(({ uuid }) => uuid)).flatMap(uuid => choose(uuid) ?? [])
}

const described = ['name', 'description', 'formulaData'] as const
type DescribedSetting = (typeof described)[number]
const settingsIn = (change: FieldChange): string[] => [
  ...described.filter(name => change[name] !== undefined),
  ...((change.changedSettings ?? []) as string[]),
]

/** One of them, so that it can be compared. */
function readSetting(field: FieldChange, name: string): unknown {
  if (name === 'formulaData') return (field.formulaData as { expression?: object } | null)?.expression ?? null
  if (described.includes(name as DescribedSetting)) return field[name as 'name']?.trim() ?? null
  const categories = categoriesOf(field.elementData)
  if (name === order) return categories.map(({ uuid }) => uuid)
  const category = categories.find(({ uuid }) => name === uuid || name.startsWith(`${uuid}_`))
  if (!category) return parts.map(part => (field[part] as Settings | null | undefined)?.[name] ?? null)
  return categoryParts
    .filter(part => name === category.uuid || name === nameOfPart(category.uuid, part))
    .map(part => (part === 'deprecated_at' ? Boolean(category[part]) : (category[part] ?? null)))
}

/** Settings that are no longer, or not yet, what these values say. New categories say nothing of the order of the others. */
const findOther = (field: FieldChange, values: Settings): string[] =>
  Object.entries(values).flatMap(([name, value]) => {
    const held = readSetting(field, name)
    const known = name === order ? (held as unknown[]).filter(uuid => (value as unknown[]).includes(uuid)) : held
    return isEqual(known, value) ? [] : name
  })

/** What an undo still takes back. */
function leaveToOthers<Change extends FieldChange>(held: FieldChange, change: Change): Change {
  const { undoes, values } = baseOf<Settings>(change)
  const left = undoes && values ? findOther(held, values) : []
  if (!left.length) return change
  if (left.some(name => !isEqual(readSetting(change, name), readSetting(held, name)))) noteLeftAlone(held.name)
  const changedSettings = change.changedSettings?.filter(name => !left.includes(name as string))
  return { ...omit(change, left as never[]), ...(changedSettings && { changedSettings }) } as Change
}

/** What takes back a change of this field. Null where it replaces all settings, whatever they are. */
export function undoOfFieldChange(held: ListElement, change: FieldChange, now: string): FieldChange | null {
  if (!change.changedSettings && parts.some(part => change[part])) return null
  const names = settingsIn(change)
  const made: FieldChange = { ...held, ...withOtherSettings(held, change) }
  const before = byUuid(categoriesOf(held.elementData))
  const added = categoriesOf(made.elementData).filter(({ uuid }) => !before.has(uuid) && names.includes(uuid))
  const isMeant = ({ uuid }: Category) =>
    names.some(name => name === order || name === uuid || name.startsWith(`${uuid}_`))
  const categories = [
    ...categoriesOf(held.elementData).filter(isMeant),
    ...added.map(category => ({ ...category, deprecated_at: now })),
  ]
  const partsBefore = parts.flatMap(part => {
    const settings = pick((held[part] ?? {}) as Settings, without(names, order))
    return change[part]
      ? [[part, categories.length && part === 'elementData' ? { ...settings, [order]: categories } : settings]]
      : []
  })
  return {
    ...Object.fromEntries(described.filter(name => names.includes(name)).map(name => [name, held[name] ?? null])),
    ...Object.fromEntries(partsBefore),
    ...pick(change, ['changedSettings']),
    base: { undoes: 'step', values: Object.fromEntries(names.map(name => [name, readSetting(made, name)])) },
  }
}

/** The change with all settings that the field has after it. */
export function withOtherSettings<Change extends FieldChange>(
  held: FieldSettings,
  given: Change,
): Omit<Change, 'changedSettings'> {
  const { changedSettings, ...wanted } = leaveToOthers(held, given)
  // What an undo brings back is decided by now.
  const words = baseOf(given).undoes ? {} : mergeValues(held, pick(given, ['description']), baseOf(given))
  const change = { ...wanted, ...words }
  if (!changedSettings) return change
  const changed = new Set<unknown>(changedSettings)
  const settings = parts.flatMap(part => {
    const given = change[part]
    // Whoever checks the settings afterwards refuses what is no list of categories.
    if (!given || !isWellFormed(given)) return []
    const all = replaceSettings(held[part] ?? {}, { settings: given, changedSettings })
    const categories = changeCategories(categoriesOf(held[part]), categoriesOf(given), changed)
    return [[part, categories.length ? { ...all, [order]: categories } : all]]
  })
  return { ...change, ...Object.fromEntries(settings) }
}

/**
 * Two changes of the same field as one. Where one of them replaces all settings, so do both. The later one may lack what
 * the earlier one has made: new categories are seen once the server has them.
 */
export function joinFieldChanges<Change extends FieldChange>(earlier: Change, later: Change): Change {
  const { changedSettings: _, ...joined } = { ...earlier, ...later }
  const both = [earlier, later]
  const isPartial = both.every(change => change.changedSettings || !parts.some(part => change[part]))
  const changedSettings = both.flatMap(change => change.changedSettings ?? [])
  if (!isPartial || !changedSettings.length) return joined as Change
  return {
    ...joined,
    ...withOtherSettings({ ...later, ...earlier } as FieldSettings, later),
    changedSettings,
  } as Change
}
