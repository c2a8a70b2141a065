/** The entries of several lists as one: each list through its own filter, all in one order. */
import type { ListEntry } from '#contract/entries'
import type { EntriesOfSources, ListSource } from '#contract/global-entries'
import type { ListElement } from '#contract/lists'
import { makeTextReader } from '../search/readable-values'
import { readSearchQuery } from '../search/scores'
import { readSearchedText } from '../search/searched-text'
import { compileOrderForSources } from '../sorting/entry-order'
import type { KeptEntries } from '../sorting/kept-entries'
import { getListEntrySortingHandlerForSources } from '../sorting/sorting-handler'
import { spendLetters } from '../utils/effort'
import { typeNameOf } from './numbers'
import { askedOf, compileListFilter, keepFor, type ReadableList } from './readable-list'

/** Every word must stand somewhere in the entry's texts, links, categories or checklists. */
function compileWords(query: string, elements: readonly ListElement[]): (entry: ListEntry) => boolean {
  const words = readSearchQuery(query).lowerQueryWords
  if (!words.length) return () => true
  const searched = elements.filter(element => ['Textfield', 'Link', 'Categories'].includes(typeNameOf(element)))
  const readers = searched.flatMap(element => makeTextReader(element) ?? [])
  return entry => {
    const items = (entry.checklists ?? []).flatMap(({ items }) => items.map(({ text }) => text))
    // No word holds a line break, so none is found across two texts.
    const text = [...readers.flatMap(read => read(entry)), ...items].join('\n')
    const textFor = readSearchedText(text)
    return words.every(word => {
      spendLetters(text)
      return textFor(word).includes(word)
    })
  }
}

/**
 * Each list keeps its share in the order of the whole, so a page costs no more than the beginnings of the shares.
 * `prepare` works one share out ahead, for whoever lets others have their turn in between. Sources without a list are
 * left out.
 */
export function openSources(
  lists: readonly ReadableList[],
  sources: readonly ListSource[],
  query: string | null | undefined,
) {
  const listElementsByListId = Object.fromEntries(lists.map(({ listId, elements }) => [listId, elements]))
  const context = { sources, listElementsByListId, query: query ?? '' }
  const { directions } = getListEntrySortingHandlerForSources(context)
  const order = compileOrderForSources({ ...context, currentUser: lists[0]?.currentUser })

  function prepare(list: ReadableList): KeptEntries {
    // Of two sources of one list the later one holds.
    const place = sources.findLastIndex(({ listId }) => listId === list.listId)
    const { filter, orderBy } = sources[place] as ListSource
    return keepFor(list, filter, ['share', orderBy, context.query, directions], () => {
      const matches = compileListFilter(list, filter)
      const holdsWords = askedOf(list, compileWords(context.query, list.elements))
      return { order, isWanted: entry => !entry.deprecated_at && matches(entry) && holdsWords(entry) }
    })
  }

  return {
    prepare,
    read({ skip = 0, limit = Number.POSITIVE_INFINITY } = {}): EntriesOfSources {
      const shares = lists.map(prepare)
      const beginnings = shares.flatMap(share => share.slice(0, skip + limit))
      return {
        filteredTotal: shares.reduce((total, { length }) => total + length, 0),
        listEntries: (shares.length > 1 ? order.sort(beginnings) : beginnings).slice(skip, skip + limit),
      }
    },
  }
}
