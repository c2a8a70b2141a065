/** The value of any field as one text, written so that `readColumn` gets it back where a text can say it. */
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { formatDateTime, getDateFormat } from '../dates/display'
import { getUniversalDateTime } from '../dates/zones'
import type { FieldTypeName } from '../elements/element-categories'
import { typeNameOf } from '../entries/rules'
import type { DateFormat, TimeFormat } from '../formats/dates'
import { makeTextReader } from '../search/readable-values'
import { withoutMarkup } from '../text/without-markup'
import { forDuration, untilEnd } from './cells'

/** How one person writes things. */
export interface Notation {
  dateFormat: DateFormat
  timeFormat: TimeFormat
  timezone: string | null | undefined
  hasDecimalComma: boolean
}
export interface Manner extends Notation {
  keepsMarkup?: boolean
  betweenValues: string
  yes: string
  no: string
}

export function writeDate(
  date: string | null | undefined,
  hasTime: boolean | null | undefined,
  notation: Notation,
): string {
  const moment = date ? getUniversalDateTime(notation)(date) : null
  return moment ? formatDateTime(moment, getDateFormat(hasTime ? 'full' : 'date', notation)) : ''
}

/** With all its digits and without marks between thousands, so that spreadsheets reckon with it. */
const writeNumber = (value: unknown, { hasDecimalComma }: Notation) =>
  typeof value === 'number' ? String(value).replace('.', hasDecimalComma ? ',' : '.') : ''

/** Of what was worked out, without the last digits of a binary fraction: 80 * 1.19 is 95.2, not 95.19999999999999. */
const writeResult = (value: unknown, notation: Notation) =>
  writeNumber(typeof value === 'number' ? Number(value.toPrecision(15)) : value, notation)

type Write = (entry: ListEntry, uuid: string, manner: Manner) => string | null | undefined

const writeTitles: Write = (entry, uuid, { betweenValues }) =>
  entry[`${uuid}_references_sort`]?.flatMap(({ displayString }) => displayString || []).join(betweenValues)

/** Null: the texts that its records show, or its one text, as `readable-values.ts` names them. */
const writeByType: { readonly [Name in FieldTypeName]: Write | null } = {
  Textfield(entry, uuid, { keepsMarkup }) {
    const text = entry[`${uuid}_text`]
    return text && !keepsMarkup && entry[`${uuid}_textType`] === 'html' ? withoutMarkup(text) : text
  },
  Number: (entry, uuid, manner) => writeNumber(entry[`${uuid}_number`], manner),
  Formula: (entry, uuid, manner) => writeResult(entry[`${uuid}_value`], manner),
  Checkbox: (entry, uuid, { yes, no }) => (entry[`${uuid}_checked`] ? yes : no),
  Date(entry, uuid, manner) {
    const [start, end] = [entry[`${uuid}_date`], entry[`${uuid}_endDate`]].map(date =>
      writeDate(date, entry[`${uuid}_hasTime`], manner),
    )
    const duration = entry[`${uuid}_duration`]
    if (start && end) return start + untilEnd + end
    return start && duration ? start + forDuration + duration : start
  },
  Created_at: (entry, _, manner) => writeDate(entry.created_at, true, manner),
  Updated_at: (entry, _, manner) => writeDate(entry.updated_at, true, manner),
  Deprecated_at: (entry, _, manner) => writeDate(entry.deprecated_at, true, manner),
  Created_by: entry => entry.created_by_displayname,
  Updated_by: entry => entry.updated_by_displayname,
  Deprecated_by: entry => entry.deprecated_by_displayname,
  Subentries: writeTitles,
  Dependencies: writeTitles,
  Link: null,
  Categories: null,
  Persons: null,
  Files: null,
  References: null,
  Hierarchy: null,
}

export function makeValueWriter(element: ListElement, manner: Manner): (entry: ListEntry) => string {
  const write = writeByType[typeNameOf(element)]
  if (write) return entry => write(entry, element.uuid, manner) ?? ''
  const readTexts = makeTextReader(element, 'username', 'initials')
  return entry => readTexts?.(entry).join(manner.betweenValues) ?? ''
}
