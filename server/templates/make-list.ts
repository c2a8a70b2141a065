/** Makes a template's list by the actions that people use, and publishes it. */
import type { NewEntry } from '#contract/entries'
import { toISODateString } from '#shared/dates/days'
import { dayLength } from '#shared/dates/zones'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { euros, SampleList, type SampleListContext } from '../sample/lists'
import type { TextKey } from '../texts'
import type { EntryContent, FieldContent, ListContent, ViewContent } from './template-content'

export interface MadeList {
  list: SampleList
  listUuid: string
  /** Of its entries. */
  uuids: readonly string[]
}

type Value = NonNullable<EntryContent['is']>[string]

export function makeTemplateList(
  making: SampleListContext,
  workspaceId: number,
  content: ListContent,
  before?: MadeList,
): MadeList {
  const { act, translate } = making
  const listUuid = createUUID()
  const { name, itemName, itemNamePlural, resourceType, iconClassNames, fields, entries, views } = content
  const list = new SampleList(making, {
    uuid: listUuid,
    workspaceId,
    resourceType,
    iconClassNames,
    name: translate(name),
    ...(itemName && { itemName: translate(itemName) }),
    ...(itemNamePlural && { itemNamePlural: translate(itemNamePlural) }),
    defaultViewModus: viewTypes[views[0].type],
  })
  for (const [key, field] of Object.entries(fields)) addField(making, list, key, field, before)
  const ofTasks = ['tags', 'files', 'subtasks', 'dependencies']
  list.moveToEnd('notes', ...ofTasks.filter(role => list.field(role)))

  const uuids = entries.map(createUUID)
  const valuesOf = (key: string, value: Value): object => {
    const field = fields[key]
    switch (field?.type) {
      case 'Categories':
        return { categories: [list.categories(key)[Object.keys(field.options).indexOf(value as string)]] }
      case 'Number':
        return { number: value }
      case 'Date':
        return daysOf(making, value as EntryContent['due'])
      case 'Checkbox':
        return { checked: value }
      case 'Link':
        return { link: value }
      case 'References':
        return { references: [before?.uuids[value as number]] }
      default:
        return { text: translate((value as { text: TextKey }).text) }
    }
  }
  const isOfTasks = resourceType !== 'database'
  const made = list.fill(
    entries.map(
      ({ title, notes, stage = 'todo', due, after, hours, steps, is = {} }, place): NewEntry => ({
        uuid: uuids[place],
        ...(steps && { checklists: [checklistOf(making, steps)] }),
        ...list.values({
          title: { text: typeof title === 'number' ? String(title) : translate(title) },
          ...(notes && { notes: { text: asHtml(translate(notes)), textType: 'html' } }),
          ...(isOfTasks && {
            stage: { categories: [list.categories('stage')[['todo', 'doing', 'done'].indexOf(stage)]] },
            dueDate: daysOf(making, due),
            subtasks: { connected: true },
            ...(after && { dependencies: { references: after.map(other => uuids[other]) } }),
            ...(hours && list.field('workload') && { workload: { number: hours } }),
          }),
          ...Object.fromEntries(Object.entries(is).map(([key, value]) => [key, valuesOf(key, value)])),
        }),
      }),
    ),
  )
  for (const [place, { isWeekly }] of entries.entries())
    if (isWeekly) repeatWeekly(making, list, made.find(({ uuid }) => uuid === uuids[place])?.id as number)

  if (content.colorBy) {
    const colorfulEntries = { categoriesElementUuid: list.field(content.colorBy).uuid }
    act('UPDATE_LIST', { id: list.listId }, { settings: { colorfulEntries } })
  }
  for (const view of views) {
    const payload = { name: translate(view.name), type: viewTypes[view.type], settings: settingsOf(list, view) }
    act('CREATE_LIST_VIEW', { listId: list.listId, uuid: createUUID() }, { ...payload, isPublic: true })
  }
  act('PUBLISH_LIST', { id: list.listId }, {})
  return { list, listUuid, uuids }
}

const asHtml = (text: string) => (text.startsWith('<') ? text : `<p>${text}</p>`)

function addField(
  { translate }: SampleListContext,
  list: SampleList,
  key: string,
  field: FieldContent,
  before?: MadeList,
): void {
  const elementData = {
    Categories: () => ({
      multiple: false,
      predefinedCategories: Object.values(field.type === 'Categories' ? field.options : {}).map(option => ({
        name: translate(option.name),
        colorHex: option.colorHex,
      })),
    }),
    Number: () => (field.type === 'Number' && field.format === 'euros' ? euros : { format: { name: 'integer' } }),
    Date: () => ({ highlightOverdue: field.type === 'Date' && field.isDeadline === true }),
    References: () => ({ childListUUID: before?.listUuid }),
  }
  const data = field.type in elementData ? elementData[field.type as keyof typeof elementData]() : undefined
  list.add(key, field.name, field.type, data)
}

function daysOf({ now }: SampleListContext, days: EntryContent['due']): { date?: string; endDate?: string } {
  const dayIn = (count: number) => toISODateString({ date: Date.parse(now) + count * dayLength, timezone: 'UTC' })
  if (days === undefined) return {}
  return typeof days === 'number' ? { date: dayIn(days) } : { date: dayIn(days[0]), endDate: dayIn(days[1]) }
}

const checklistOf = ({ translate }: SampleListContext, steps: readonly TextKey[]) => ({
  uuid: createUUID(),
  name: translate('SAMPLES.STEPS'),
  items: steps.map(step => ({ text: translate(step), checked: false })),
})

function repeatWeekly({ act }: SampleListContext, list: SampleList, entryId: number): void {
  const rule = { type: 'task', frequency: 'weekly', interval: 1 }
  act('CREATE_RECURRENCE_RULE', { listId: list.listId }, { elementId: list.field('dueDate').id, entryId, rule })
}

function settingsOf(list: SampleList, { type, by, sum }: ViewContent): object {
  const aggregateBy = sum && { aggregateBy: list.field(sum).shortId }
  if (type === 'KANBAN') return { sortByX: by && list.field(by).shortId, maxNumberOfElementsInBadge: 3, ...aggregateBy }
  if (type === 'TABLE' && by) return { groupBy: [list.field(by).uuid] }
  if (type === 'GANTT') return { unit: 'week', [list.field('title').uuid]: { isHidden: false, width: '270px' } }
  return {}
}
