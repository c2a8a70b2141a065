/** What an export tells of each entry, as texts: its fields, and what it has besides. */
import { uniq } from 'es-toolkit'
import type { Activity } from '#contract/activities'
import type { AllId } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import { hasAllId, type ListElement } from '#contract/lists'
import { nameAuthor } from '#shared/activities/author'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'
import { type Manner, makeValueWriter, writeDate } from '#shared/exchange/write-values'
import type { RecurrenceRule } from '#shared/recurrence/rule'
import type { Translate } from '../texts'
import type { GatheredList } from './gather'

export interface ExportColumn {
  name: string
  write(entry: ListEntry): string
  isNumber?: boolean
  isTitle?: boolean
}

/** Views go on naming fields that are gone, or hidden from this person. */
export const findElements = (elements: readonly ListElement[], ids: readonly unknown[] = []): ListElement[] =>
  uniq(ids.flatMap(id => elements.find(element => hasAllId(element, id as AllId)) ?? []))

/**
 * Those that the order leaves out stand behind the others. Who made and changed an entry, and when, is exported only
 * where the order names it: every list has these fields, and few people read them.
 */
export function arrange(
  elements: readonly ListElement[],
  order?: readonly unknown[],
  hiddenIds?: readonly unknown[],
): ListElement[] {
  const hidden = findElements(elements, hiddenIds)
  const filledByPeople = elements.filter(({ elementcategory }) => !elementcategoriesById[elementcategory].isStatic)
  return uniq([...findElements(elements, order), ...filledByPeople]).filter(element => !hidden.includes(element))
}

/** Not the field of a mind map: it holds no value. */
export const columnsOfFields = (elements: readonly ListElement[], manner: Manner): ExportColumn[] =>
  elements
    .filter(element => typeNameOf(element) !== 'Hierarchy')
    .map(element => ({
      name: element.name,
      write: makeValueWriter(element, manner),
      isNumber: ['Number', 'Formula'].includes(typeNameOf(element)),
      isTitle: element.isPrimary,
    }))

/**
 * Exported files lie in a folder for each entry, named by its id: phones call every photo alike, and nobody would know
 * whose receipt is whose. Only where there are some.
 */
export function columnsOfFolders(elements: readonly ListElement[], entries: readonly ListEntry[]): ExportColumn[] {
  const fields = elements.filter(element => typeNameOf(element) === 'Files')
  const hasFiles = (entry: ListEntry) => fields.some(({ uuid }) => entry[`${uuid}_files`]?.length)
  return entries.some(hasFiles) ? [{ name: 'Id', write: entry => (hasFiles(entry) ? String(entry.id) : '') }] : []
}

/** As calendars write it. */
function writeRule({ frequency, interval, byDay, byMonthDay, count, until }: RecurrenceRule): string {
  const parts = {
    FREQ: frequency.toUpperCase(),
    INTERVAL: interval,
    BYDAY: byDay?.map(({ weekday, nth }) => `${nth || ''}${weekday}`).join(),
    BYMONTHDAY: byMonthDay?.join(),
    COUNT: count,
    UNTIL: until?.slice(0, 'YYYY-MM-DD'.length).replaceAll('-', ''),
  }
  return Object.entries(parts)
    .flatMap(([name, value]) => (value ? `${name}=${value}` : []))
    .join(';')
}

/** Each only where some entry has something for it. */
export function columnsBesides(
  { entries, comments, recurrenceRules = [] }: GatheredList,
  manner: Manner,
  translate: Translate,
): ExportColumn[] {
  const writeComment = (comment: Activity) => {
    const time = writeDate(comment.origin_created_at ?? comment.created_at, true, manner)
    return `${nameAuthor(comment, translate)} (${time}): ${comment.message ?? ''}`.trim()
  }
  const rules = new Map(recurrenceRules.map(rule => [rule.id, writeRule(rule)]))
  const columns: ExportColumn[] = [
    {
      name: translate('EXCHANGE.REPEATS'),
      write: ({ occurrence }) => (occurrence && rules.get(occurrence.ruleId)) ?? '',
    },
    { name: translate('EXCHANGE.ARCHIVED'), write: ({ deprecated_at }) => writeDate(deprecated_at, true, manner) },
    { name: translate('EXCHANGE.COMMENTS'), write: entry => comments?.about(entry).map(writeComment).join('\n') ?? '' },
  ]
  return columns.filter(({ write }) => entries.some(write))
}
