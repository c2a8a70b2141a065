import type { TargetedKeyboardEvent } from 'preact'
import {
  anyStringMatches,
  component,
  directive,
  type Observable,
  ObservableValue,
  peek,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import {
  Button,
  Count,
  classes,
  Icon,
  makeVirtualScroller,
  movesAmong,
  rowsOf,
  SearchField,
  tip,
  VirtualScroller,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { PageGroup } from './group-pages'
import type { WikiController } from './wiki-controller'

type Row =
  | { key: string; is: 'home' }
  | { key: string; is: 'group'; group: PageGroup; isOpen: boolean }
  | { key: string; is: 'page'; entry: ListEntry; level: number }

/** In pixels, as a row of the navigation has them. */
const rowHeight = tavrikIsOnMobile ? 44 : 28
/** From so many pages on there is a search. */
const fewPages = 8
/** Deeper pages stand as far in as these, else there is no room for their names. */
const maxLevel = 6

interface WikiNavigationProps {
  wiki: WikiController
  /** After somebody chose a page. */
  onChosen?: () => void
  /** Then nothing leads there. */
  isOnStart?: boolean
}

/** All pages of the list, in their groups. */
export const WikiNavigation = component<WikiNavigationProps>(
  'tavrikWikiViewNavigation',
  ({ wiki$, isOnStart$, onChosen }, scope) => {
    const wiki = peek(wiki$)
    const { groups$, current$, currentId$, list$, nameOf, depthOf } = wiki
    const folded$ = scope.PersistedObservableValue<readonly string[]>({
      key: `tavrik-wiki-folded--list-${peek(list$).id}`,
      value: [],
    })
    const query$ = ObservableValue('')
    const isNamed = (query: string) => (entry: ListEntry) => anyStringMatches([nameOf(entry)], query)

    function rowsIn(group: PageGroup, folded: ReadonlySet<string>, query: string): Row[] {
      const children = query ? group.children.filter(isNamed(query)) : group.children
      const isItselfNamed = group.listEntry !== undefined && isNamed(query)(group.listEntry)
      if (query && !children.length && !isItselfNamed) return []
      const isOpen = query !== '' || !folded.has(group.id)
      const levelOf = (entry: ListEntry) =>
        group.listEntry ? Math.min(depthOf(entry) - depthOf(group.listEntry), maxLevel) : 1
      const pages = isOpen
        ? children.map((entry): Row => ({ key: `${group.id} ${entry.uuid}`, is: 'page', entry, level: levelOf(entry) }))
        : []
      return [{ key: `group ${group.id}`, is: 'group', group, isOpen }, ...pages]
    }
    const rows$ = scope.ComputedObservableValue(
      [groups$, folded$, query$, isOnStart$],
      (groups, folded, typed, isOnStart) => {
        const query = typed.trim().toLowerCase()
        const hidden = new Set(folded)
        const start: Row[] = isOnStart ? [] : [{ key: 'home', is: 'home' }]
        return rowsOf([...start, ...groups.flatMap(group => rowsIn(group, hidden, query))], 'key')
      },
    )
    const scroller = makeVirtualScroller<Row>(scope, { rows$, rowHeight })
    const count$ = scope.ComputedObservableValue(() => wiki.all.entries$.getValue().length)

    const fold = ({ id }: PageGroup) => {
      const folded = peek(folded$)
      folded$.setValue(folded.includes(id) ? folded.filter(each => each !== id) : [...folded, id])
    }
    const moves = directive(movesAmong(scope, '.ui-nav-row'))
    /** The arrow in its direction opens a group, the other one closes it, as in a tree. */
    const foldByKey = (event: TargetedKeyboardEvent<HTMLElement>, group: PageGroup, isOpen: boolean) => {
      const isRightToLeft = getComputedStyle(event.currentTarget).direction === 'rtl'
      const wanted = isOpen === isRightToLeft ? 'ArrowRight' : 'ArrowLeft'
      if (event.key !== wanted || !group.children.length) return
      event.preventDefault()
      fold(group)
    }
    const choose = (open: () => void) => () => {
      open()
      onChosen()
    }
    const isOpen = (entry: ListEntry) => current$.getValue()?.uuid === entry.uuid || undefined
    const attributesOf = (entry: ListEntry) => ({
      'aria-current': isOpen(entry) && ('page' as const),
      onClick: choose(() => wiki.openPage(entry)),
    })

    const { getTranslateValues } = scope.service('AppRules')
    const drawCount = ({ children, total }: PageGroup, isOpen: boolean) => {
      const filteredCount = children.length
      if (total === undefined) return !isOpen && <Count value={filteredCount} />
      const values = { ...getTranslateValues({ list: list$.getValue() }), filteredCount, count: total }
      return (
        <span class="ui-count tavrik-wiki-view__filter-badge" {...tip(text('FILTERED_ENTRIES_COUNT', values))}>
          {filteredCount}/{total}
        </span>
      )
    }
    const drawGroup = ({ group, isOpen }: Row & { is: 'group' }) => {
      const { listEntry, children, groupName } = group
      const title = (
        <span class="ui-truncate tavrik-wiki__group" dir="auto">
          {groupName}
        </span>
      )
      return (
        <div class="tavrik-wiki__group-row">
          <Button
            kind="quiet"
            size="s"
            icon={isOpen ? 'chevron-down' : 'chevron-right'}
            label={text(isOpen ? 'WIKI_VIEW.FOLD' : 'WIKI_VIEW.UNFOLD', { name: groupName })}
            disabled={!children.length}
            onPress={() => fold(group)}
          />
          <button
            type="button"
            class="ui-nav-row"
            onKeyDown={event => foldByKey(event, group, isOpen)}
            {...(listEntry ? attributesOf(listEntry) : { onClick: () => fold(group) })}
          >
            {title}
            {drawCount(group, isOpen)}
          </button>
        </div>
      )
    }
    const drawRow = (row$: Observable<Row>) => {
      const row = row$.getValue()
      if (row.is === 'group') return drawGroup(row)
      if (row.is === 'page')
        return (
          <button
            type="button"
            class="ui-nav-row tavrik-wiki__page-row"
            style={{ '--ui-level': row.level }}
            {...attributesOf(row.entry)}
          >
            <span class="ui-truncate" dir="auto">
              {nameOf(row.entry)}
            </span>
          </button>
        )
      return (
        <button
          type="button"
          class="ui-nav-row"
          aria-current={currentId$.getValue() === null ? 'page' : undefined}
          onClick={choose(wiki.goToHome)}
        >
          <Icon name="home" />
          <span class="ui-truncate">{text('WIKI_VIEW.START')}</span>
        </button>
      )
    }
    return () => (
      <nav class="tavrik-wiki__navigation" aria-label={text('WIKI_VIEW.NAVIGATION')} ref={moves}>
        {count$.getValue() >= fewPages && (
          <SearchField value$={query$} placeholder={text('WIKI_VIEW.SEARCH', { count: count$.getValue() })} />
        )}
        <VirtualScroller scroller={scroller} role="list" label={list$.getValue().name} kindOf={row => row.is}>
          {(row$, placed) => (
            <div ref={placed} class={classes('ui-virtual-rows__row', 'tavrik-wiki__row')} {...listItem}>
              {drawRow(row$)}
            </div>
          )}
        </VirtualScroller>
      </nav>
    )
  },
)
/** A list element would place its items itself. */
const listItem = { role: 'listitem' } as const
