import type { Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { readValue } from '../field-view'

interface Question {
  element: ListElement
  entry: ListEntry
  /** Whether one before or one behind it is to be chosen. */
  mode: 'previous' | 'next'
}

/**
 * The entries that must not be offered: the entry itself, those that are linked already, and those that would close a
 * circle. Asks for the links one step after the other, so that a long list stays where it is.
 */
export async function findForbidden(scope: Scope, { element, entry, mode }: Question): Promise<string[]> {
  const entries = scope.service('TavrikStore').entries({ listId: element.listId })
  const { term, filterTree } = makeFilterTreeBuilder({ listElements: [element] })
  const waitsFor = (each: ListEntry) => readValue(each, element, 'references') ?? []

  const findBehind = async (uuids: string[]): Promise<string[]> => {
    const filter = filterTree({ terms: [term({ elementId: element.id, value: uuids })] })
    return (await entries.loadAll({ filter, orderBy: null })).map(({ uuid }) => uuid)
  }
  const findBefore = async (uuids: string[]): Promise<string[]> =>
    (await entries.loadViaUUID({ uuids, allowDeprecated: true })).flatMap(waitsFor)

  const found = new Set([entry.uuid])
  const findNext = mode === 'previous' ? findBehind : findBefore
  for (let step = [entry.uuid]; step.length; ) {
    step = (await findNext(step)).filter(uuid => !found.has(uuid))
    for (const uuid of step) found.add(uuid)
  }
  const linked = mode === 'previous' ? waitsFor(entry) : await findBehind([entry.uuid])
  return [...new Set([...found, ...linked])]
}
