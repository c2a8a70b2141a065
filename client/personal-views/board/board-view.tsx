/** The tasks of many lists on one board, by what the lists have in common. */
import './board-view.css'
import { carryOut, component, directive, type Observable, ObservableValue, peek, text } from '#client/core'
import { EntryCard, holdEditedCards } from '#client/lists/card'
import {
  Avatar,
  Button,
  Dot,
  Empty,
  faceOf,
  Loaded,
  load,
  type MenuItems,
  MenuToggle,
  makeVirtualScroller,
  type RowDrags,
  rowDrags,
  SkeletonRows,
  VirtualScroller,
} from '#client/ui'
import { type ColumnRow, columnRows, contentOfGroups, EntryOfRow } from '#client/viewModi/framework'
import { BoardLayout, makeBoardLayout, type TrackDragging, trackDragging } from '#client/viewModi/kanban'
import type { PublicUser } from '#contract/accounts'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement, Workspace } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { combineFilterTrees } from '#shared/filters/filter-tree'
import type { SortCriterion } from '#shared/sorting/sorting-handler'
import { openGroupedEntries } from '../entries/grouped-entries'
import { makeSourceLine } from '../entries/source-line'
import { openPersonalView, type PersonalViewProps } from '../frame/open-view'
import { ViewFrame, type ViewTool } from '../frame/view-frame'
import type { VirtualElement } from '../virtual/virtual-elements'
import {
  arrangeColumns,
  type BoardColumn,
  type BoardSection,
  keysOfEntry,
  makeColumns,
  makeSections,
  noValueKey,
  orderBetween,
  valueForKey,
} from './board-columns'

const { Categories, Persons } = elementcategoriesByName
const canGroupBy = ({ elementcategory }: VirtualElement) =>
  elementcategory === Categories.id || elementcategory === Persons.id

/** What a column needs of its board. */
interface Board {
  /** Its column says that already. */
  isOnCard(field: { listElement: ListElement }): boolean
  sectionsOf(columnKey: string): readonly BoardSection[]
  drags: RowDrags<ColumnRow, string>
  listsById$: Observable<Readonly<Record<number, List>>>
  canDragColumns$: Observable<boolean>
  hide(column: BoardColumn): void
  canAddTo(column: BoardColumn): boolean
  add(column: BoardColumn): void
}

export const UserBoardView = component<PersonalViewProps>('tavrikUserKanbanView', ({ initialView$ }, scope) => {
  const frame = openPersonalView(scope, peek(initialView$))
  const { view, settings$, saveSettings, virtualElements$, lists$ } = frame
  const store = scope.service('TavrikStore')
  const virtual = scope.service('VirtualElementsService')
  const appConfig = scope.service('appConfig')
  const toasts = scope.service('ToastService')
  const { currentUser$ } = scope.service('AuthenticationService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const { workspaces$, allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')

  // ---- Columns
  async function loadUsers(): Promise<readonly PublicUser[]> {
    const organizationId = peek(allWorkspacesById$)[view.workspaceId ?? Number.NaN]?.organizationId
    if (organizationId)
      return (await scope.service('TavrikOrganizationService').loadUsersOfOrganization({ organizationId })) as never
    const others = (await store.users().loadSuggestionsForAssignmentsView({ limit: 500 })) as readonly PublicUser[]
    const me = peek(currentUser$)
    return me ? [me as PublicUser, ...others.filter(({ id }) => id !== me.id)] : others
  }
  const people = load(scope, loadUsers)
  scope.own(store.users().onReloadNeeded(people.reload))
  const users$ = scope.ComputedObservableValue((): readonly PublicUser[] => {
    const state = people.state$.getValue()
    return state.at === 'loaded' ? state.value : []
  })

  const options$ = scope.ComputedObservableValue(() => (virtualElements$.getValue() ?? []).filter(canGroupBy))
  const groupBy$ = scope.ComputedObservableValue(() => {
    const options = options$.getValue()
    return options.find(({ key }) => key === settings$.getValue().groupByElementKey) ?? options[0]
  })
  const sectionBy$ = scope.ComputedObservableValue(() => {
    const { secondaryGroupByElementKey } = settings$.getValue()
    return options$
      .getValue()
      .find(option => option.key === secondaryGroupByElementKey && option !== groupBy$.getValue())
  })
  const columns$ = scope.ComputedObservableValue(() => {
    const groupBy = groupBy$.getValue()
    const listIds = new Set(lists$.getValue().map(({ id }) => id))
    return groupBy ? makeColumns(groupBy, { users: users$.getValue(), listIds }) : []
  })
  type Keys = readonly (string | number)[]
  const readHidden = () => (settings$.getValue().hiddenGroupKeys ?? []) as Keys
  /** While a column is dragged: the order that it would leave behind. */
  const tried$ = ObservableValue<readonly string[] | null>(null)
  const shown$ = scope.ComputedObservableValue(() =>
    arrangeColumns(columns$.getValue(), {
      hidden: readHidden(),
      sorted: tried$.getValue() ?? ((settings$.getValue().sortedGroupKeys ?? []) as Keys),
    }),
  )
  const isHidden = ({ key }: BoardColumn) => readHidden().some(each => String(each) === key)
  const toggleColumn = (column: BoardColumn) =>
    saveSettings({
      hiddenGroupKeys: isHidden(column)
        ? readHidden().filter(key => String(key) !== column.key)
        : [...readHidden(), column.storedKey],
    })

  // ---- Entries
  const entries = openGroupedEntries(scope, {
    lists$,
    isReady$: frame.isReady$,
    getFilterTree: ({ listElements }) => frame.buildFilterTree([], listElements),
    getOrderBy: (): SortCriterion[] => [
      { column: 'sortOrder', direction: 'asc' },
      { column: 'uuid', direction: 'asc' },
    ],
  })
  // A board shows all of its columns at once, so all that belongs in them is fetched.
  entries.keepWhole()
  const fieldsOf = (entry: ListEntry) => entries.listElementsByListId$.getValue()?.[entry.listId] ?? []
  const byColumn$ = scope.ComputedObservableValue(() => {
    const [groupBy, columns] = [groupBy$.getValue(), new Map<string, ListEntry[]>()]
    if (!groupBy) return columns
    for (const entry of entries.entries$.getValue())
      for (const key of keysOfEntry(entry, groupBy, fieldsOf(entry)) ?? [noValueKey]) {
        const column = columns.get(key)
        if (column) column.push(entry)
        else columns.set(key, [entry])
      }
    return columns
  })
  /** What the sections are called, and how they follow each other. */
  const sectionColumns$ = scope.ComputedObservableValue(() => {
    const sectionBy = sectionBy$.getValue()
    const listIds = new Set(lists$.getValue().map(({ id }) => id))
    return sectionBy ? makeColumns(sectionBy, { users: users$.getValue(), listIds }) : []
  })
  function sectionsOf(columnKey: string): readonly BoardSection[] {
    const sectionBy = sectionBy$.getValue()
    const all = byColumn$.getValue().get(columnKey) ?? []
    if (!sectionBy) return [{ id: 'all', title: null, entries: all }]
    return makeSections(all, sectionBy, { columns: sectionColumns$.getValue(), fieldsOf })
  }

  // ---- Drops
  function tellMissing(key: string, list: List): void {
    const label = [...columns$.getValue(), ...sectionColumns$.getValue()].find(column => column.key === key)?.name || ''
    toasts
      .create({ title: text('USER_KANBAN_VIEW.NO_LABEL', { label, list: list.name }), uniqueKey: 'tavrik-no-label' })
      .setToastTimeout(3000)
  }
  const entryOf = (row: ColumnRow | undefined) => (row?.type === 'entry' ? row.entry : undefined)
  const sectionOf = (row: ColumnRow | undefined) =>
    row?.type === 'entry' ? row.groupId : row?.type === 'title' ? row.group.id : undefined
  const canEdit = ({ listId }: ListEntry) => hasPermissionsInResource({ listId, permissions: ['updateListEntries'] })
  const drags = rowDrags<ColumnRow, string>({
    canDrag: row => row.type === 'entry' && canEdit(row.entry),
    // Above its first heading a column has no place.
    accepts: (_row, { above, below }) => above !== undefined || below?.type !== 'title',
    async onDrop({ row, above, below, from, to, isAtOldPlace }) {
      const entry = entryOf(row)
      const list = entry && peek(entries.listsById$)[entry.listId]
      const groupBy = peek(groupBy$)
      const sectionBy = peek(sectionBy$)
      if (isAtOldPlace || !entry || !list || !groupBy) return
      const listElements = fieldsOf(entry)
      const section = sectionOf(above)
      const isOtherSection = section !== undefined && section !== sectionOf(row)
      const wanted: readonly [string, VirtualElement | undefined][] = [
        [to, from === to ? undefined : groupBy],
        [section ?? '', isOtherSection ? sectionBy : undefined],
      ]
      const values = wanted.map(([key, element]) => element && valueForKey(key, element, listElements))
      const missing = values.indexOf(null)
      // It glides back, since nothing has changed.
      if (missing >= 0) return tellMissing(wanted[missing]?.[0] ?? '', list)
      const [x, y] = values
      const move = {
        sortOrder: orderBetween(entryOf(above), entryOf(below)),
        ...(x && { elementIdX: x.elementId, valuesX: x.values }),
        ...(y && { elementIdY: y.elementId, valuesY: y.values }),
      }
      await store.dispatch(store.entry({ listId: entry.listId, uuid: entry.uuid }).reorder(move))
    },
  })

  // ---- New entries
  const { getWorkspacesWithLists } = scope.service('CreationPlacesService')
  /** The lists that have this column, and in which this person may add something. */
  function findPlacesFor({ key }: BoardColumn): readonly Workspace[] {
    const groupBy = groupBy$.getValue()
    const fields = entries.listElementsByListId$.getValue() ?? {}
    const ids = new Set(lists$.getValue().map(({ id }) => id))
    const takes = ({ id }: List) => {
      const listElements = fields[id]
      return (
        ids.has(id) &&
        Boolean(listElements && groupBy && (key === noValueKey || valueForKey(key, groupBy, listElements)))
      )
    }
    return getWorkspacesWithLists(
      workspaces$.getValue().map(workspace => ({ ...workspace, lists: workspace.lists?.filter(takes) })),
    )
  }
  function add(column: BoardColumn): void {
    const { key } = column
    const places = findPlacesFor(column)
    if (!places.length) return
    const groupBy = peek(groupBy$)
    const fields = peek(entries.listElementsByListId$) ?? {}
    const term = groupBy && {
      elementKey: groupBy.key,
      ...(key === noValueKey
        ? { modus: 'isEmpty' as const }
        : {
            modus: 'contains' as const,
            ...(groupBy.elementcategory === Persons.id
              ? { filterPersons: [Number(key)] }
              : { filterCategories: [key] }),
          }),
    }
    const opening = appConfig.getInContext('GlobalAddEntryDialog')?.({
      getWorkspacesWithLists: () => places,
      getFilterForList: ({ listId }: { listId: number }) =>
        virtual.concretizeVirtualFilterTree({
          virtualFilterTree: combineFilterTrees(
            peek(frame.filter.virtualFilterTree$) as never,
            (term ? { AND: { TERMS: [term] } } : null) as never,
          ),
          virtualElements: peek(virtualElements$) ?? [],
          listElements: fields[listId] ?? [],
        }),
    })
    carryOut(Promise.resolve(opening).then(dialog => dialog?.open()))
  }

  // ---- Layout
  const layout = makeBoardLayout(scope, {
    columns$: shown$,
    sections$: ObservableValue([{ key: 'all' }]),
    hasEnd$: ObservableValue(false),
  })
  const canDragColumns$ = ObservableValue(true)
  const arranging: TrackDragging = {
    canDrag$: canDragColumns$,
    tryPlace(_axis, key, index) {
      const others = peek(shown$).flatMap(column => (column.key === key ? [] : column.key))
      tried$.setValue(others.toSpliced(index, 0, key))
    },
    endTrying(isDropped) {
      const sortedGroupKeys = peek(shown$).map(({ storedKey }) => storedKey)
      if (isDropped) saveSettings({ sortedGroupKeys })
      tried$.setValue(null)
    },
  }
  const directives = [trackDragging(scope, layout, arranging), holdEditedCards(scope, entries)]
  const isOnCard = ({ listElement }: { listElement: ListElement }) =>
    [groupBy$.getValue(), sectionBy$.getValue()].every(by => by?.resourceRole !== listElement.resourceRole)
  const board: Board = {
    isOnCard,
    sectionsOf,
    drags,
    listsById$: entries.listsById$,
    canDragColumns$,
    hide: toggleColumn,
    canAddTo: column => findPlacesFor(column).length > 0,
    add,
  }

  // ---- Tools
  const groupItems = (): MenuItems => [
    ...options$.getValue().map(option => ({
      title: option.name,
      isSelected: option === groupBy$.getValue(),
      onPress: () =>
        saveSettings({
          groupByElementKey: option.key,
          ...(option === peek(sectionBy$) && { secondaryGroupByElementKey: null }),
        }),
    })),
  ]
  const sectionItems = (): MenuItems => [
    {
      title: text('USER_KANBAN_VIEW.NO_SECTIONS'),
      isSelected: !sectionBy$.getValue(),
      onPress: () => saveSettings({ secondaryGroupByElementKey: null }),
    },
    ...options$.getValue().map(option => ({
      title: option.name,
      isSelected: option === sectionBy$.getValue(),
      isDisabled: option === groupBy$.getValue(),
      onPress: () => saveSettings({ secondaryGroupByElementKey: option.key }),
    })),
  ]
  const tools = (): readonly ViewTool[] => [
    {
      key: 'columns',
      icon: 'layout-kanban',
      name: text('USER_KANBAN_VIEW.COLUMNS'),
      text: groupBy$.getValue()?.name,
      items: groupItems,
    },
    {
      key: 'sections',
      icon: 'layout-rows',
      name: text('USER_KANBAN_VIEW.SECTIONS'),
      text: sectionBy$.getValue()?.name ?? text('USER_KANBAN_VIEW.SECTIONS'),
      items: sectionItems,
    },
    {
      key: 'shown',
      icon: 'eye',
      label: text('USER_KANBAN_VIEW.SHOWN_COLUMNS'),
      items: () =>
        columns$.getValue().map(column => ({
          title: column.name,
          color: column.color,
          isSelected: !isHidden(column),
          staysOpen: true,
          onPress: () => toggleColumn(column),
        })),
    },
  ]
  function drawBoard() {
    if (shown$.getValue().length)
      return (
        <BoardLayout
          layout={layout}
          label={view.name}
          directives={directives}
          ignoresPress={() => ['.tavrik-badge']}
          renderCell={column => <UserBoardColumn board={board} columnKey={column.key} columns$={shown$} />}
        />
      )
    // The stages of these entries are still to come.
    if (!columns$.getValue().length && entries.entries$.getValue().length) return <SkeletonRows />
    return <Empty icon="layout-kanban" title={text('USER_KANBAN_VIEW.EMPTY')} />
  }
  /** Whoever is not known has no column, and neither have their tasks. */
  const needsPeople = () => groupBy$.getValue()?.elementcategory === Persons.id
  return () => (
    <ViewFrame frame={frame} tools={tools}>
      <Loaded of={entries.loading}>
        {() => (needsPeople() ? <Loaded of={people}>{drawBoard}</Loaded> : drawBoard())}
      </Loaded>
    </ViewFrame>
  )
})

interface ColumnProps {
  board: Board
  columnKey: string
  columns$: Observable<readonly BoardColumn[]>
}
/** A list element would place its items itself. */
const listItem = { role: 'listitem' } as const

const UserBoardColumn = component<ColumnProps>('tavrikUserBoardColumn', (props, scope) => {
  const board = peek(props.board$)
  const key = peek(props.columnKey$)
  const column$ = scope.ComputedObservableValue(() => props.columns$.getValue().find(each => each.key === key))
  const content$ = scope.ComputedObservableValue(() => contentOfGroups(board.sectionsOf(key)))
  const rows$ = scope.ComputedObservableValue(() => columnRows(content$.getValue()))
  const scroller = makeVirtualScroller<ColumnRow>(scope, { rows$, rowHeight: 84 })
  const drops = directive<HTMLElement>(board.drags.join(scope, scroller, key))

  return () => {
    const column = column$.getValue()
    if (!column) return null
    const items = (): MenuItems => [
      { title: text('USER_KANBAN_VIEW.HIDE_COLUMN'), icon: 'eye-off', onPress: () => board.hide(column) },
    ]
    return (
      <section class="tavrik-user-board__column" aria-label={column.name}>
        <header class="ui-board__header" data-track={board.canDragColumns$.getValue() ? `x ${key}` : undefined}>
          {column.person ? <Avatar {...faceOf(column.person)} isDecoration /> : <Dot color={column.color ?? 'grey'} />}
          <h2 class="ui-board__title ui-truncate" dir="auto">
            {column.name}
          </h2>
          <span class="ui-count">{content$.getValue().entries.total}</span>
          <span class="ui-push" />
          {board.canAddTo(column) && (
            <Button
              kind="quiet"
              size="s"
              icon="plus"
              label={text('USER_KANBAN_VIEW.ADD_TO', { name: column.name })}
              onPress={() => board.add(column)}
            />
          )}
          <MenuToggle items={items} heading={column.name}>
            <Button kind="quiet" size="s" icon="dots" label={text('NAVIGATION.MORE')} />
          </MenuToggle>
        </header>
        <div class="tavrik-user-board__cards" ref={drops}>
          <VirtualScroller scroller={scroller} role="list" label={column.name} kindOf={({ type }) => type}>
            {(row$, placed) => (
              <div
                ref={placed}
                class="ui-virtual-rows__row ui-virtual-rows__row--measured tavrik-user-board__row"
                {...listItem}
              >
                <BoardRow row$={row$} board={board} />
              </div>
            )}
          </VirtualScroller>
        </div>
      </section>
    )
  }
})

interface RowProps {
  row$: Observable<ColumnRow>
  board: Board
}
const BoardRow = component<RowProps>('tavrikUserBoardRow', ({ row$, board$ }) => () => {
  const row = row$.getValue()
  if (row.type === 'title') return <h3 class="tavrik-user-board__section">{row.group.title}</h3>
  if (row.type !== 'entry') return null
  return <EntryOfRow row$={row$}>{entry$ => <CardOfList entry$={entry$} board={peek(board$)} />}</EntryOfRow>
})

const CardOfList = component<{ entry$: Observable<ListEntry>; board: Board }>(
  'tavrikUserBoardCard',
  ({ entry$, board$ }, scope) => {
    const { listsById$, isOnCard } = peek(board$)
    const sourceOf = makeSourceLine(scope)
    let last: List | undefined
    const list$ = scope.ComputedObservableValue(() => {
      last = listsById$.getValue()[entry$.getValue().listId] ?? last
      return last as List
    })
    return () =>
      list$.getValue() && (
        <EntryCard
          {...{ entry$, list$ }}
          maxListElements={5}
          splitElementsFilter={isOnCard}
          imagePosition="none"
          customSplitElements={sourceOf}
        />
      )
  },
)
