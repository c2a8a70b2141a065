/** The entries of a list as a tree of cards. */
import './hierarchy-view.css'
import {
  component,
  type Observable,
  ObservableValue,
  peek,
  tavrikIsOnMobile,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { type ListViewProps, nameInSentence } from '#client/lists'
import { EntryCard, holdEditedCards } from '#client/lists/card'
import { TaskProgressBar } from '#client/lists/tags'
import {
  Button,
  Count,
  classes,
  Empty,
  Loaded,
  type MenuItems,
  MenuToggle,
  makeVirtualScroller,
  VirtualScroller,
} from '#client/ui'
import {
  AddItemControl,
  type ColumnRow,
  cardLookOf,
  columnRows,
  EntryOfRow,
  EntryPanel,
  foldAllItems,
  HiddenLevels,
  lineLook,
  listenForCardShortcuts,
  openPanelAsLinkSays,
  roomForPanel,
  rowsOfEntries,
  SubentriesToggle,
} from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import { type HierarchyController, makeHierarchyController } from './hierarchy-controller'

export const HierarchyView = component<ListViewProps>('tavrikHierarchyView', ({ context$ }, scope) => {
  const context = peek(context$)
  const hierarchy = makeHierarchyController(scope, context)
  return () => <Loaded of={hierarchy.all.loading}>{() => <Tree context={context} hierarchy={hierarchy} />}</Loaded>
})

interface TreeProps extends ListViewProps {
  hierarchy: HierarchyController
}

const treeItem = { role: 'treeitem' } as const

const Tree = component<TreeProps>('tavrikTree', ({ context$, hierarchy$ }, scope) => {
  const { list$, listElements$, view, selection, rights, commands } = peek(context$)
  const hierarchy = peek(hierarchy$)
  const { subentries, all, unconnected$ } = hierarchy
  const creation = scope.service('EntryService')
  hierarchy.foldForFilter()

  // ---- Rows
  const canAdd$ = scope.ComputedObservableValue(
    () =>
      rights.canCreate$.getValue() &&
      !selection.isModeActive() &&
      !creation.useDialogForCreationOfEntriesInList({ list: list$.getValue() }),
  )
  const rows$ = scope.ComputedObservableValue([hierarchy.rows$], entries =>
    columnRows({
      entries: rowsOfEntries(entries),
      before: ['add'],
      after: [entries.length ? 'end' : 'empty'],
    }),
  )
  const scroller = makeVirtualScroller<ColumnRow>(scope, { rows$, rowHeight: 40 })
  scope.own(scroller.logic.viewportWidth$.onChange(width => hierarchy.availableWidth$.setValue(width)))
  // Whoever opens the hierarchy of a list for the first time finds its entries there.
  const isNothingConnected = peek(unconnected$).length === peek(all.entries$).length
  const isOffered = isNothingConnected && peek(all.entries$).length > 0
  const { hasRoom$, measures } = roomForPanel(scope)
  const isAskedFor$ = ObservableValue<boolean | undefined>(undefined)
  const isPanelOpen$ = scope.ComputedObservableValue(() => isAskedFor$.getValue() ?? (isOffered && hasRoom$.getValue()))
  openPanelAsLinkSays(scope, 'hierarchyUnconnectedEntries', isAskedFor$)
  const searchedInPanel$ = ObservableValue('')

  const text$ = ObservableValue('')
  function focusAddLine(): void {
    void scroller.scrollTo({ rowIndex: 0 })
    scope.after(0, () => scroller.findElement('add')?.querySelector('textarea')?.focus())
  }
  // From a form they come into the tree, too.
  commands.onCreateEntry(focusAddLine, hierarchy.placeOnTop)

  const directives = [hierarchy.drags.join(scope, scroller, 'tree'), holdEditedCards(scope, all)]
  listenForCardShortcuts(scope, {
    scopeName: 'hierarchyViewScope',
    selection,
    scroller,
    leave: focusAddLine,
    reorder: hierarchy.reorder,
    changeDepth: hierarchy.changeDepth,
    fold: ({ uuid }, isOpen) => (isOpen ? subentries.openCollapsedEntry(uuid) : subentries.collapseEntry(uuid)),
  })

  // ---- What can be done with an entry, beside its card and in its menu
  const toolsFor = (entry: ListEntry) =>
    [
      { title: text('HIERARCHY.OUTDENT'), icon: 'indent-decrease', onPress: () => hierarchy.changeDepth(entry, -1) },
      { title: text('HIERARCHY.INDENT'), icon: 'indent-increase', onPress: () => hierarchy.changeDepth(entry, 1) },
      { title: text('HIERARCHY.DISCONNECT'), icon: 'unlink', onPress: () => hierarchy.disconnect(entry) },
    ] as const
  const archive = (entry: ListEntry) => () => void commands.archive([entry])
  const renderTools = (entry: ListEntry) =>
    !tavrikIsOnMobile &&
    rights.canEdit$.getValue() && (
      <>
        {toolsFor(entry).map(({ title, icon, onPress }) => (
          <Button key={icon} kind="quiet" size="s" icon={icon} label={title} onPress={onPress} />
        ))}
        {rights.canArchive$.getValue() && (
          <Button kind="quiet" size="s" icon="archive" label={text('HIERARCHY.ARCHIVE')} onPress={archive(entry)} />
        )}
      </>
    )

  // ---- What each row shows
  const renderCard = (entry$: Observable<ListEntry>) => (
    <EntryCard
      list$={list$}
      entry$={entry$}
      oneLine
      {...cardLookOf(view.settings$.getValue(), lineLook)}
      additionalControls={(): MenuItems => (rights.canEdit$.getValue() ? toolsFor(peek(entry$)) : [])}
      additionalHoverButtonsRight={renderTools(entry$.getValue())}
    />
  )
  const togglePanel = () => isAskedFor$.setValue(!peek(isPanelOpen$))
  /** A phone has room for the line only. But an empty tree says where the entries are. */
  const isPanelInMenu = () => tavrikIsOnMobilePhone && hierarchy.rows$.getValue().length > 0
  const moreItems = (): MenuItems => [
    ...(hierarchy.rows$.getValue().some(subentries.doesEntryHaveChildren)
      ? foldAllItems(subentries.openAllEntries, subentries.collapseAllEntries)
      : []),
    isPanelInMenu() && {
      title: text('HIERARCHY.UNCONNECTED'),
      icon: 'unlink',
      value: String(unconnected$.getValue().length),
      onPress: togglePanel,
    },
  ]
  const renderAddRow = () => (
    <div class="tavrik-hierarchy-view__add">
      {canAdd$.getValue() ? (
        <AddItemControl
          list$={list$}
          text$={text$}
          storageKey={`tavrik-new-entry-${list$.getValue().id}`}
          createListEntryPrototype={given => hierarchy.makePrototype(true, given)}
          isNewestFirst
        />
      ) : (
        <span class="ui-push" />
      )}
      {!tavrikIsOnMobilePhone && (
        <TaskProgressBar listEntries$={all.entries$} list$={list$} listElements$={listElements$} />
      )}
      {!isPanelInMenu() && (
        <Button kind="quiet" size="s" aria-expanded={isPanelOpen$.getValue()} onPress={togglePanel}>
          {text('HIERARCHY.UNCONNECTED')}
          <Count value={unconnected$.getValue().length} />
        </Button>
      )}
      {moreItems().some(Boolean) && (
        <MenuToggle items={moreItems} isAtEnd>
          <Button kind="quiet" size="s" icon="dots" label={text('SUBENTRIES.MORE')} />
        </MenuToggle>
      )}
    </div>
  )
  const renderRow = (row$: Observable<ColumnRow>) => {
    const row = row$.getValue()
    if (row.type === 'entry') return <EntryOfRow row$={row$}>{renderCard}</EntryOfRow>
    if (row.key === 'add') return renderAddRow()
    if (row.key === 'end') return <div class="tavrik-hierarchy-view__end" />
    const name = nameInSentence(list$.getValue(), 2)
    return (
      <Empty
        icon="hierarchy"
        title={text('HIERARCHY.EMPTY.TITLE', { name })}
        text={canAdd$.getValue() ? text('HIERARCHY.EMPTY.TEXT') : undefined}
      />
    )
  }
  const attributesOf = (row: ColumnRow) => {
    // A tree holds nothing but items.
    if (row.type !== 'entry') return row.key === 'add' ? treeItem : { role: 'presentation' as const }
    const { entry } = row
    const depth = subentries.getVisualDepthForListEntry({ listEntry: entry })
    return {
      ...treeItem,
      'aria-level': depth + 1,
      'aria-expanded': subentries.shouldShowSubentriesToggle(entry)
        ? !subentries.isEntryCollapsed(entry.uuid)
        : undefined,
      style: { '--tavrik-inset': subentries.getInsetForEntry({ listEntry: entry }) },
    }
  }
  const lookOf = (row: ColumnRow) =>
    row.type === 'entry' &&
    classes(
      'tavrik-hierarchy-view__row',
      subentries.getVisualDepthForListEntry({ listEntry: row.entry }) === 0 &&
        subentries.shouldShowSubentriesToggle(row.entry) &&
        'tavrik-hierarchy-view__row--heading',
      !hierarchy.isMatch(row.entry) && 'tavrik-hierarchy-view__row--unmatched',
    )

  return () => (
    <div class="tavrik-hierarchy-view" ref={measures}>
      {isPanelOpen$.getValue() && (
        <EntryPanel
          title={text('HIERARCHY.UNCONNECTED')}
          list$={list$}
          entries$={unconnected$}
          query$={searchedInPanel$}
          drags={hierarchy.drags}
          of="panel"
          onClose={() => isAskedFor$.setValue(false)}
          renderTools={entry =>
            rights.canEdit$.getValue() && (
              <Button size="s" onPress={() => hierarchy.connect(entry)}>
                {text('HIERARCHY.CONNECT')}
              </Button>
            )
          }
          renderToolsOfAll={found =>
            rights.canEdit$.getValue() &&
            found.length > 1 && (
              <p class="tavrik-entry-panel__search">
                <Button size="s" onPress={() => hierarchy.connectAll(found)}>
                  {text('HIERARCHY.CONNECT_ALL')}
                </Button>
              </p>
            )
          }
        >
          {canAdd$.getValue() && (
            <AddItemControl
              list$={list$}
              createListEntryPrototype={given => hierarchy.makePrototype(false, given)}
              isNewestFirst={false}
            />
          )}
        </EntryPanel>
      )}
      <VirtualScroller
        scroller={scroller}
        role="tree"
        label={list$.getValue().name}
        directives={directives}
        kindOf={row => (row.type === 'extra' ? row.key : row.type)}
      >
        {(row$, placed) => {
          const row = row$.getValue()
          return (
            <div
              ref={placed}
              class={classes('ui-virtual-rows__row ui-virtual-rows__row--measured', lookOf(row))}
              {...attributesOf(row)}
            >
              {row.type === 'entry' && <HiddenLevels subentriesLogic={subentries} entry={row.entry} />}
              {row.type === 'entry' && subentries.shouldShowSubentriesToggle(row.entry) && (
                <SubentriesToggle subentriesLogic={subentries} uuid={row.key} />
              )}
              {renderRow(row$)}
            </div>
          )
        }}
      </VirtualScroller>
    </div>
  )
})
