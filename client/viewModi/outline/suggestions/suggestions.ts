/**
 * What is offered while a block is written: behind a "/" what can be inserted, and inside of a reference the pages, blocks
 * and tasks that fit it. The first kind that knows the place of the caret answers alone.
 */
import { peek, type Scope, text } from '#client/core'
import { type Autocomplete, makeAutocomplete, type Suggestion } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { isPage, pageUuidOf } from '#shared/notebook/outline'
import {
  type CaretInText,
  getSyntaxForAlias,
  isUUID,
  matchPartialActionForAutocomplete,
  matchPartialBlockNameForAutocomplete,
  matchPartialPageNameForAutocomplete,
  matchPartialTaskNameForAutocomplete,
  type PartialMatch,
} from '#shared/notebook/references'
import { createUUID } from '#shared/utils/random'
import { rectAtCharacter } from '../editor/caret-lines'
import { replaceRange } from '../editor/text-edits'
import type { OutlineController } from '../outline-controller'
import { makeInsertions } from './insertions'
import { findFitting, type NamedItem } from './matching'

/**
 * Undefined means that the caret is not in the place of this kind, so the next kind is asked. An
 * empty list is an answer too: it ends the search with nothing to offer.
 */
type Answer = readonly Suggestion[] | undefined

/**
 * Keeps one menu for the block that is being written and replaces it whenever the focus moves. The
 * caller gets back only what works on the menu of the moment. findPaintedText is asked anew at
 * each measurement, so the element it returns may change or be absent in between.
 */
export function suggestWhileWriting(
  scope: Scope,
  outline: OutlineController,
  { findPaintedText }: { findPaintedText(): Element | undefined },
) {
  const { writing, notes } = outline
  const entries = scope.service('QuillbrookEntriesService')
  const insertions = makeInsertions(scope, outline)

  // Writes over the whole match, what stands before and after the query included. Callers
  // therefore put beforeQuery and afterQuery back into the words themselves.
  const replace = ({ fullMatchStart, fullMatchEnd }: PartialMatch, words: string) =>
    writing.edit(replaceRange(writing.read(), fullMatchStart, fullMatchEnd, words))
  // Leaves the text as it is and sets the caret behind the match, with nothing selected.
  const goToEnd = ({ fullMatchEnd }: PartialMatch) => {
    const { text: written } = writing.read()
    writing.edit({ text: written, start: fullMatchEnd, end: fullMatchEnd })
  }
  // The start of the query stays put while the query grows, so the position does not depend on how
  // much was typed.
  const at = ({ queryStart }: PartialMatch) => ({ characterIndexForPositioning: queryStart })

  function suggestActions(caret: CaretInText): Answer {
    const match = matchPartialActionForAutocomplete(caret)
    // What the insertion offers is spread last and may therefore override the position. If no
    // insertion fits, the empty list still keeps the other kinds from being asked.
    return match && insertions.find(match.query).map(insertion => ({ ...at(match), ...insertion.offer(match) }))
  }

  // Names are trimmed here because the same name is later written into the reference. Pages
  // without a title are left out.
  function* pagesByName(): Generator<NamedItem<ListEntry>> {
    for (const item of peek(entries.pages$)) {
      const name = outline.textOf(notes.get(item.uuid)).trim()
      if (name) yield { item, name }
    }
  }
  // With an empty query every name counts as beginning with it, so the ten shortest titles are
  // offered.
  function suggestPages(caret: CaretInText): Answer {
    const match = matchPartialPageNameForAutocomplete(caret)
    if (!match) return undefined
    const { query, beforeQuery, afterQuery } = match
    const found = findFitting(pagesByName(), query)
    // A new page is offered only if no title contains the query. A query of nothing but spaces
    // gets an empty list, since it would make no title.
    if (!found.length)
      return query.trim()
        ? [
            {
              ...at(match),
              key: 'new',
              title: text('CREATE_PAGE', { title: query }),
              iconClassNames: 'ti ti-plus',
              // The page is made when the block is saved.
              onSelect: () => goToEnd(match),
            },
          ]
        : []
    return found.map(({ item, name }) => ({
      ...at(match),
      key: item.uuid,
      title: name,
      iconClassNames: 'ti ti-hash',
      // A name with whitespace needs brackets unless they were typed already. With "#" before the
      // query and nothing after it, "Road map" becomes "#[[Road map]]" and "Ideas" becomes "#Ideas
      // " with a space that ends the reference. With "#[[" before and "]]" after, the first
      // becomes "#[[Road map]] ".
      onSelect: () =>
        replace(
          match,
          /\s/.test(name) && !beforeQuery.includes('[[')
            ? `${beforeQuery}[[${name}]]${afterQuery}`
            : `${beforeQuery}${name}${afterQuery} `,
        ),
    }))
  }

  // Pages get an empty name and drop out with the blocks that have no text. The block being
  // written is left out as well, so it is not offered as a reference to itself.
  function* blocksByName(): Generator<NamedItem<ListEntry>> {
    for (const item of peek(entries.connectedListEntries$)) {
      const name = isPage(item, notes.keys) ? '' : outline.textOf(notes.get(item.uuid))
      if (name && item.uuid !== peek(writing.focused$)) yield { item, name }
    }
  }
  const htmlOf = (listEntry: ListEntry) =>
    entries.getHtmlTitleForListEntry({ listEntry, renderLinks: false, renderMarkdown: true, renderLatex: false })
  function suggestBlocks(caret: CaretInText): Answer {
    const match = matchPartialBlockNameForAutocomplete(caret)
    // A UUID as the query means that the reference is already filled in, so there is nothing left
    // to look for.
    if (!match || isUUID(match.query)) return undefined
    const found = findFitting(blocksByName(), match.query)
    if (!found.length)
      return [
        {
          ...at(match),
          key: 'none',
          title: text('BLOCK_NOT_FOUND_BY_TITLE', { title: match.query }),
          iconClassNames: 'ti ti-search-off',
          onSelect: () => goToEnd(match),
        },
      ]
    return found.map(({ item }) => {
      // The page that the block belongs to tells blocks with similar words apart. If it is not
      // found, the suggestion has no second line.
      const page = notes.get(pageUuidOf(item, notes.keys))
      return {
        ...at(match),
        key: item.uuid,
        titleHtml: htmlOf(item),
        ...(page && { subtitleHtml: htmlOf(page) }),
        iconClassNames: 'ti ti-blockquote',
        // The UUID is written, not the words that were searched for, so the reference does not
        // depend on the block's text.
        onSelect: () => replace(match, match.beforeQuery + item.uuid + match.afterQuery),
      }
    })
  }

  const { context } = outline
  // Goes by the column that holds the task list's titles. Tasks without a title and deprecated
  // ones are not offered.
  function* tasksByName(titleKey: `${string}_text`): Generator<NamedItem<ListEntry>> {
    for (const item of peek(entries.taskListEntriesByUuid$).values()) {
      const name = item[titleKey]
      if (name && !item.deprecated_at) yield { item, name }
    }
  }
  // The alias goes behind afterQuery, so it follows the finished reference and is no part of it.
  // It carries the title as it is at this moment.
  const refer = (match: PartialMatch, uuid: string, title: string) =>
    replace(match, match.beforeQuery + uuid + match.afterQuery + getSyntaxForAlias(title))
  // The UUID is made here so that the entry and the reference share it. The reference is written
  // only after the store has taken the entry: if that fails, the text does not change.
  async function createTask(match: PartialMatch, title: string): Promise<void> {
    const { taskList } = context
    if (!taskList) return
    const store = scope.service('TavrikStore')
    const uuid = createUUID()
    await store.dispatch(store.entry({ listId: taskList.id, uuid }).create(toValue(taskList.titleKey, title)))
    refer(match, uuid, title)
  }
  function suggestTasks(caret: CaretInText): Answer {
    const match = matchPartialTaskNameForAutocomplete(caret)
    const { taskList } = context
    // Without a task list there is neither anything to search nor a place for a new task.
    if (!match || !taskList || isUUID(match.query)) return undefined
    const { query } = match
    const offerNew = (key: string, label: string, title: string) => ({
      ...at(match),
      key,
      title: label,
      iconClassNames: 'ti ti-plus',
      onSelect: () => createTask(match, title),
    })
    // With no tasks and nothing typed, a search and a name in the label would both be empty, so a
    // plain offer stands alone.
    if (!query && !peek(entries.taskListEntriesByUuid$).size)
      return [offerNew('no-tasks-and-no-query', text('NEW_TASK'), text('NEW_TASK'))]
    // Up to ten tasks that fit, and the offer of a new one always last, even if a title matches
    // exactly. That makes eleven at most, well below the menu's limit.
    return [
      ...findFitting(tasksByName(taskList.titleKey), query).map(({ item, name }) => ({
        ...at(match),
        key: item.uuid,
        title: name,
        iconClassNames: 'ti ti-circle-check',
        onSelect: () => refer(match, item.uuid, name),
      })),
      offerNew('new-task', text('OUTLINE.CREATE_TASK', { name: query }), query || text('NEW_TASK')),
    ]
  }

  // Both belong to the block that has the focus and are undefined while none has it.
  let menu: Autocomplete | undefined
  let life: Scope | undefined
  scope.own(
    writing.focused$.stream(uuid => {
      // The old menu ends before the next one is made, because both are tied to the same field.
      life?.end()
      menu = undefined
      life = uuid === null ? undefined : scope.child('suggestions')
      if (!life) return
      menu = makeAutocomplete(life, {
        element: writing.field,
        limit: 25,
        getMobileOffsetBottomAnchor: () => document.querySelector('.tavrik-outline__keyboard-bar'),
        getSuggestions(caret) {
          // The order decides: a kind further back is asked only if all before it returned
          // undefined.
          const kinds = [suggestActions, suggestPages, suggestBlocks, suggestTasks]
          for (const suggest of kinds) {
            const answer = suggest(caret)
            if (answer) return answer
          }
          return []
        },
        measureCharacterAt(index) {
          // Measured on the painted text, not on the field. While nothing is painted, or the
          // character has no place there, the result is undefined.
          const painted = findPaintedText()
          const place = painted && rectAtCharacter(painted, index)
          return place && { left: place.left, top: place.top }
        },
      })
    }),
  )
  return {
    refresh: () => menu?.refresh(),
    /** For buttons that stand for a key. */
    open(trigger: string): void {
      // Writes the trigger as if it had been typed, in place of any selected words, and then has
      // the menu look at the new text.
      const { text: written, start, end } = writing.read()
      // After "see" a space is put in between, so that the trigger does not stick to the word. At
      // the very start or after whitespace none is needed.
      const space = start > 0 && !/\s/.test(written[start - 1] ?? '') ? ' ' : ''
      // A "|" in the trigger marks where the caret is to stand. Without one, everything goes
      // before the caret.
      const [before, behind = ''] = trigger.split('|')
      const edited = replaceRange(writing.read(), start, end, `${space}${before}${behind}`)
      // With "see", the caret at 3 and the trigger "((|))", the text becomes "see (())". The
      // inserted part ends at 8, less the 2 characters behind the caret gives 6, between the
      // brackets.
      const caret = edited.end - behind.length
      writing.edit({ ...edited, start: caret, end: caret })
      menu?.refresh()
    },
  }
}
