import { findService, type Scope } from '#client/core'
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { valuesFor } from '../field-view'

/** What an entry gets by its typed title. "#category" sets that category, as wherever entries are typed. */
export function valuesOfTitle(scope: Scope, typed: string, listElements: readonly ListElement[]): NewEntry {
  const primary = listElements.find(({ isPrimary }) => isPrimary)
  if (!primary) return {}
  const collection = findService(scope, 'CollectionService')
  return {
    ...(collection?.getListEntryUpdateOrCreateParams({ text: typed, listElements }) ??
      valuesFor(primary, { text: typed })),
    ...valuesFor(primary, { textType: 'plain' }),
  }
}
