/** Texts that follow from records and states. */

import type { List } from '#contract/lists'
import { getEnrichmentSummary } from '#shared/activities/enrichment-summary'
import { getEntryTranslateType } from '#shared/apps/app-rules'
import { unescapeHtml } from '#shared/text/escape'
import { getListEntryNameForList as nameOfEntries } from '#shared/text/names'
import { getLanguage, text } from '../text/texts'

type NamedList = Partial<Pick<List, 'itemName' | 'itemNamePlural' | 'resourceType'>> | null

/** What the entries of a list are called: by the list, else after its type. */
export function getListEntryNameForList(
  given: Parameters<typeof nameOfEntries>[0] & { list?: NamedList } = {},
): string {
  const type = { entryType: getEntryTranslateType(given.list?.resourceType ?? '') }
  return nameOfEntries({
    defaultName: text('LIST_ENTRIES.DEFAULT_ENTRY_NAME_SINGULAR', type),
    defaultNamePlural: text('LIST_ENTRIES.DEFAULT_ENTRY_NAME_PLURAL', type),
    ...given,
  })
}

/** What an entry is called: its own title, else "Task 17". Plain text: whoever builds HTML of it escapes it there. */
export function getEntryDisplayString(
  { displayString, id }: { displayString?: string | null; id?: number | null },
  list?: NamedList,
): string {
  if (displayString) return unescapeHtml(displayString)
  const name = getListEntryNameForList({ list })
  // One that the server does not know yet has none, or a negative one.
  return typeof id === 'number' && id >= 0 ? `${name} ${id}` : name
}

/** What the entries are called in the middle of a sentence: "New task", but "Neue Aufgabe". */
export function nameInSentence(list: NamedList | undefined, amount = 1): string {
  const name = getListEntryNameForList({ list, plural: amount !== 1 })
  return getLanguage() === 'de' ? name : name.charAt(0).toLocaleLowerCase(getLanguage()) + name.slice(1)
}

export function getEnrichmentSummaryDisplayString(enrichments: Parameters<typeof getEnrichmentSummary>[0]): string {
  const { translateId, translateValues } = getEnrichmentSummary(enrichments)
  return text(translateId, translateValues)
}

const connectionTexts = { 408: 'CONNECTION.TIMEOUT', [-1]: 'CONNECTION.OFFLINE' } as const

/** What is wrong with the connection to the server, by the status of the last attempt. */
export function stringifyConnection({ status }: { status: number }): string {
  if (status === 200) return ''
  return text(connectionTexts[status as keyof typeof connectionTexts] ?? 'CONNECTION.SERVICE_UNAVAILABLE')
}
