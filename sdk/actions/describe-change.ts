/**
 * What people know a change of an entry by, in their own notation. It is worked out while entry and fields are there:
 * by the time that the server refuses the change, somebody may have deleted them.
 */
import type { ListEntry } from '#contract/entries'
import type { ChangedEntry, QueuedAction } from '#contract/store'
import { typeNameOf } from '#shared/entries/rules'
import { betweenValues } from '#shared/exchange/cells'
import { type Manner, makeValueWriter } from '#shared/exchange/write-values'
import { decimalFormats } from '#shared/formats/numbers'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import { shorten } from '#shared/text/shorten'
import type { AppliedAction, Data } from '../interfaces'
import { findRepeating } from './recurrence.handlers'

/** Their words stand in the change itself, and can be long. */
const typedFields: readonly string[] = ['Textfield', 'Link']

export function findManner(data: Data): Manner {
  const user = data.get('CURRENT_USER', {})
  const { dateFormat, timeFormat, decimalFormat, language } = getUserSettingsWithDefaults(user?.settings)
  return {
    dateFormat,
    timeFormat,
    timezone: user?.timezone,
    hasDecimalComma: decimalFormat === decimalFormats.DECIMAL_COMMA,
    betweenValues,
    yes: '✓',
    no: '✗',
    readersLanguage: language ?? 'en',
  }
}

type Change = Pick<QueuedAction, 'action' | 'resource' | 'identifiers' | 'payload'>

function findEntry(data: Data, change: Change): ListEntry | undefined {
  if (change.action === 'CREATE_RECURRENCE_RULE')
    return findRepeating(data, change as unknown as AppliedAction<'CREATE_RECURRENCE_RULE'>)
  const named = change.identifiers as { listId?: number; uuid?: string; listEntryUuid?: string }
  const { listId, listEntryUuid: uuid = change.resource === 'LIST_ENTRY' ? named.uuid : undefined } = named
  return listId !== undefined && uuid ? data.get('LIST_ENTRY', { listId, uuid }) : undefined
}

/** `data` shows the change already. */
export function describeChange(data: Data, change: Change): ChangedEntry | undefined {
  const { payload } = change
  const entry = findEntry(data, change)
  if (!entry) return undefined
  const { listId } = entry
  const changed = new Set(Object.keys(payload ?? {}).map(name => name.slice(0, name.indexOf('_'))))
  const fields = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {}).filter(field => changed.has(field.uuid))
  const manner = fields.length ? findManner(data) : undefined
  return {
    uuid: entry.uuid,
    title: shorten(entry.displayString),
    ...(entry.deprecated_at && { isArchived: true }),
    fields: fields.map(field => ({
      uuid: field.uuid,
      name: field.name,
      ...(manner &&
        !typedFields.includes(typeNameOf(field)) && {
          value: shorten(makeValueWriter(field, manner)(entry as ListEntry)),
        }),
    })),
  }
}
