import { partition, pick, uniq, uniqBy } from 'es-toolkit'
import { checked } from '#contract/check'
import type { PayloadOf } from '#contract/define'
import { elementActions, elementKeys, type NewElementPrototype } from '#contract/elements'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ElementData, ListElement } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { availableMigrations } from '#shared/constants/data-model/fields'
import { elementcategoriesById, type FieldTypeId, type FieldTypeName } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { getColorForNewCategory } from '#shared/formats/colors'
import { findChosenOptions } from '#shared/forms/choices'
import type { ChoiceOption } from '#shared/forms/controls'
import { controlsOf, type FormSettings } from '#shared/forms/pages'
import { seesElement } from '#shared/lists/sees-element'
import { buildRuleTemplateKeysForElements } from '#shared/recurrence/templates'
import { foldName } from '#shared/text/fold-name'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { type ActionCall, defineAction, type ResourceChange } from '../../action'
import { getVisibleList } from '../../entries/visible-list'
import { fillTemplates } from '../../recurrence/fill-templates'
import { permits } from '../../rights/rights'
import { listViews } from '../../views/shelves'
import { type ConversionTarget, convert, makeSay, makeSplit, makeSplitOfNames } from '../convert'
import { addElementBehind, getElementFor, readArchivedElements, readSeenElements } from '../elements'
import { fillEntries } from '../fill'
import { hideLike } from '../hide-like'
import { addMirror } from '../mirrors'

type Call = ActionCall<'MIGRATE_LIST_ELEMENT'>

/** A board with more columns helps nobody, and every device gets them with the field. */
const maxCategories = 1000
const [maxExamples, maxLetters] = [3, 40]
const shorten = (text: string) => (text.length > maxLetters ? `${text.slice(0, maxLetters)}…` : text)

function readPrototype(
  original: ListElement,
  given: Partial<NewElementPrototype> = {},
): { type: FieldTypeName; prototype: PayloadOf<'CREATE_LIST_ELEMENT'> } {
  const values = {
    name: original.name,
    description: original.description,
    ...pick(given, [...elementKeys, 'elementcategory']),
  }
  const prototype = checked(values, elementActions.CREATE_LIST_ELEMENT.payload)
  const type = elementcategoriesById[prototype.elementcategory as FieldTypeId]?.name
  const offered = availableMigrations[typeNameOf(original)] ?? []
  const isWorkedOut = Boolean((original.formulaData as { expression?: unknown } | null)?.expression)
  if (isWorkedOut || type === typeNameOf(original) || !offered.includes(type))
    throw new TavrikError('NOT_ELIGIBLE', 'The field can’t become of this type')
  return { type, prototype }
}

interface SaidName {
  name: string
  /** Only archived entries say it, such as lines that were pasted by mistake: nobody wants to be offered that. */
  isArchived: boolean
}
function findNames(entries: readonly ListEntry[], textsOf: (entry: ListEntry) => readonly string[]): SaidName[] {
  const [archived, live] = partition(entries, ({ deprecated_at }) => Boolean(deprecated_at))
  const namesIn = (some: readonly ListEntry[], isArchived: boolean) =>
    some.flatMap(entry => textsOf(entry).map(name => ({ name, isArchived })))
  return uniqBy([...namesIn(live, false), ...namesIn(archived, true)], ({ name }) => foldName(name))
}

/** A category for each name that has none yet. */
function withCategories(elementData: ElementData, names: readonly SaidName[], now: string): ElementData {
  const given = Array.isArray(elementData.predefinedCategories) ? elementData.predefinedCategories : []
  const taken = new Set(given.map(category => foldName(String(category?.name))))
  const missing = names.filter(({ name }) => !taken.has(foldName(name)))
  if (missing.length > maxCategories)
    throw new TavrikError('NOT_ELIGIBLE', `The field holds more than ${maxCategories} different values`)
  const made = missing.map(({ name, isArchived }, place) => ({
    uuid: createUUID(),
    name,
    colorHex: getColorForNewCategory(given.length + place).colorHex,
    ...(isArchived && { deprecated_at: now }),
  }))
  return { ...elementData, predefinedCategories: [...given, ...made] }
}

function getReferencedList(call: Call, { elementData }: ListElement) {
  const listId = elementData?.childList?.id
  if (listId === undefined) throw new TavrikError('API_VALIDATION_FAILED', 'childListUUID names no list')
  return { listId, ...getVisibleList(call, listId) }
}

/**
 * The entries of the other list by their titles, and none where several have one: of two vintages nobody knows which is
 * meant. Those that are missing are made, where this person may.
 */
function findReferenced(call: Call, element: ListElement, names: readonly SaidName[]): Map<string, string | undefined> {
  const { elementData } = element
  const { listId, list, sees, right, elements } = getReferencedList(call, element)
  // Where no other has the name, an archived one is meant: a second would be an empty twin.
  const known = [...list.values()]
    .filter(sees)
    .sort((a, b) => Number(!a.deprecated_at) - Number(!b.deprecated_at) || (b.id ?? 0) - (a.id ?? 0))
  const uuids = new Map<string, string | undefined>()
  const present = new Set<string>()
  for (const { displayString, uuid, deprecated_at } of known) {
    const name = foldName(displayString ?? '')
    uuids.set(name, present.has(name) ? undefined : uuid)
    if (!deprecated_at) present.add(name)
  }
  const title = elements.find(({ isPrimary }) => isPrimary)
  if (!title || elementData?.allowCreation === false || !permits(right, 'createListEntries')) return uuids
  const missing = names.filter(({ name, isArchived }) => !isArchived && !uuids.has(foldName(name)))
  const entries = missing.map(({ name }) => ({ name, uuid: createUUID() }))
  for (const { name, uuid } of entries) uuids.set(foldName(name), uuid)
  if (entries.length)
    call.act(
      'CREATE_LIST_ENTRIES_BULK',
      { listId },
      { entries: entries.map(({ name, uuid }) => ({ uuid, [`${title.uuid}_text`]: name })) },
    )
  return uuids
}

/** The text may have been labels before, whose field is archived now. */
function findKnownNames(call: Call, referring: ListElement | undefined, given: ElementData): string[] {
  if (!referring) {
    const { listId } = call.identifiers
    const { right, elements } = getVisibleList(call, listId)
    const archived = readArchivedElements(call.database, listId).filter(element => seesElement(right, element))
    const fields = [given, ...[...elements, ...archived].map(({ elementData }) => elementData)]
    return fields.flatMap(field => field?.predefinedCategories ?? []).map(({ name }) => String(name))
  }
  const { list, sees } = getReferencedList(call, referring)
  return [...list.values()].flatMap(entry => (sees(entry) && !entry.deprecated_at && entry.displayString) || [])
}

/** What people could choose from in forms. Such an answer can hold a comma itself. */
function findChoices({ database }: Call, listId: number, { id }: ListElement): ChoiceOption[] {
  const forms = listViews.table.findAll(database, 'listId = ? AND type = ?', listId, viewTypes.FORM)
  return forms
    .flatMap(({ settings }) => controlsOf((settings as FormSettings | null)?.pages ?? []))
    .flatMap(({ elementId, options }) => (elementId === id && options) || [])
}

function migrate(call: Call) {
  const { user, identifiers, payload } = call
  const { listId } = identifiers
  const original = getElementFor(call, neededRights.MIGRATE_LIST_ELEMENT, listId, identifiers.uuid)
  const { right, list, show } = getVisibleList(call, listId)
  // The new field's categories would tell what the entries hold that are hidden from this person.
  if (right.entryRestrictions) throw new TavrikError('FORBIDDEN')
  const { type, prototype } = readPrototype(original, payload.newElementPrototype)
  const settings = (prototype.elementData ?? {}) as ElementData
  const holdsNames = type === 'Categories' || type === 'References'

  const add = (elementData: ElementData) =>
    addMirror(call, addElementBehind(call, original, createUUID(), { ...prototype, elementData }))
  // The names in the other list are known once the field leads there.
  const referring = type === 'References' ? add(settings) : undefined
  const entries = [...list.values()].sort((a, b) => (a.id ?? 0) - (b.id ?? 0))
  const sayWhole = makeSay(original, user)
  const findSplit = () => {
    const known = new Set(findKnownNames(call, referring?.[0], settings).map(foldName))
    const texts = entries.flatMap(entry => sayWhole(show(entry)).texts)
    const split = (referring ? makeSplitOfNames : makeSplit)(texts, name => known.has(foldName(name)))
    const choices = findChoices(call, listId, original)
    return (text: string) => {
      const chosen = choices.length ? findChosenOptions(text, choices) : undefined
      return chosen?.length ? chosen.map(({ value }) => value) : split(text)
    }
  }
  const say = holdsNames && settings.multiple !== false ? makeSay(original, user, findSplit()) : sayWhole
  const said = new Map(entries.map(entry => [entry.uuid, say(show(entry))]))
  const names = holdsNames ? findNames(entries, ({ uuid }) => said.get(uuid)?.texts ?? []) : []

  const [element, ...mirrors] =
    referring ?? add(type === 'Categories' ? withCategories(settings, names, call.now) : settings)
  const hidden = hideLike(call, original, element)
  const named: ReadonlyMap<string, number | string | undefined> =
    type === 'References'
      ? findReferenced(call, element, names)
      : new Map(element.elementData?.predefinedCategories?.map(({ name, id }) => [foldName(name), id]))
  const target: ConversionTarget = {
    element,
    reader: user,
    parameters: payload.migrationParameters ?? {},
    findNamed: name => named.get(foldName(name)),
  }
  const values = convert([...said.values()], target)
  const converted = new Map([...said.keys()].map((uuid, place) => [uuid, values[place]]))
  const filled = fillEntries(call, listId, ({ uuid }) => converted.get(uuid) as EntryValues | undefined)
  // A template holds what entries hold, but for the names that their ids stand for.
  const keys = buildRuleTemplateKeysForElements({ elements: [original] }) as (keyof ListEntry)[]
  const valueIn = (entry: ListEntry) => JSON.stringify(keys.map(key => entry[key] ?? null))
  const byValue = new Map(entries.map(entry => [valueIn(entry), converted.get(entry.uuid)]))
  const planned = fillTemplates(
    call,
    listId,
    template => (byValue.get(valueIn(template)) ?? convert([say(template)], target)[0]) as EntryValues | undefined,
  )
  const isEmpty = (value: unknown) => value === null || (Array.isArray(value) && !value.length)
  const unread = entries.flatMap(({ uuid, deprecated_at }) => {
    const texts = said.get(uuid)?.texts ?? []
    const isRead = holdsNames
      ? texts.every(name => !foldName(name) || target.findNamed(name) !== undefined)
      : !Object.values(converted.get(uuid) ?? {}).every(isEmpty)
    return texts.join('') && !deprecated_at && !isRead ? texts.join(', ') : []
  })
  return { element, mirrors, filled: [...filled, ...planned], hidden, unread }
}

export default defineAction(
  'MIGRATE_LIST_ELEMENT',
  call => {
    const { element, mirrors, filled, hidden, unread } = migrate(call)
    const added: ResourceChange[] = [element, ...mirrors].map(after => ({ resource: 'LIST_ELEMENT', after }))
    return {
      result: {
        elements: readSeenElements(call, element.listId),
        createdElement: element,
        ...(unread.length > 0 && {
          unread: { count: unread.length, examples: uniq(unread).slice(0, maxExamples).map(shorten) },
        }),
      },
      changes: [...hidden, ...added, ...filled],
    }
  },
  {
    onRepeat(call) {
      const elements = readSeenElements(call, call.identifiers.listId)
      const { elementcategory } = call.payload.newElementPrototype as NewElementPrototype
      const [newest] = elements
        .filter(element => element.elementcategory === elementcategory)
        .sort((a, b) => (b.id ?? 0) - (a.id ?? 0))
      if (!newest) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
      return { elements, createdElement: newest }
    },
  },
)
