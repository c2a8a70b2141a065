import './list-archive.css'
import { carryOut, nameInSentence, ObservableValue, peek, text } from '#client/core'
import { ListFilter } from '#client/filters'
import { EntryCard } from '#client/lists/card'
import { Button, Checkbox, classes, DialogFooter, DialogHeader, DialogToggle, defineDialog, Empty } from '#client/ui'
import { ScrollableBadges } from '#client/viewModi/framework'
import type { List, ListElement } from '#contract/lists'
import { openArchivedEntries } from './archived-entries'

/** The archived entries of a list, newest first: some, all, or all but some come back or go for good. */
export const ListArchiveDialog = defineDialog<{ list: List }>(
  'ListArchiveDialog',
  { size: 'medium', isForm: false },
  (props, scope) => {
    const list = peek(props.list$)
    const listId = list.id
    const list$ = ObservableValue(list)
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const formats = scope.service('FormatService')
    const { listsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const archive = openArchivedEntries(scope, list)
    const values = { ...scope.service('AppRules').getTranslateValues({ list }) }
    const named = (count: number) => ({ count, entryName: nameInSentence(list, count) })
    const all = named(2)

    /** Of this list, not of the one that is open on the screen. */
    const elements$ = ObservableValue<readonly ListElement[]>([])
    const savedFilters$ = ObservableValue<readonly ListFilter[]>([])
    async function loadFilters(): Promise<void> {
      const elements = await store.elements({ listId }).load()
      elements$.setValue(elements)
      const stored = await store.listFilters({ listId }).load()
      savedFilters$.setValue(stored.map(filter => ListFilter.deserializeFromJSON(filter, elements)))
    }
    // Without them the archive can be read all the same.
    carryOut(loadFilters())

    const openFilter = () =>
      dialogs.createDialog(
        'SelectedFilterDialog',
        {
          list,
          listElements: peek(elements$),
          filter: peek(archive.filter$),
          savedFilters$,
          onFilterChanged: archive.setFilter,
          offerToSaveFilter: false,
        },
        { mode: 'dropdown' },
      )

    function renderBar() {
      const { total, filteredTotal } = archive.counts$.getValue()
      const isFiltered = total !== filteredTotal
      const selected = archive.countSelected()
      return (
        <div class="tavrik-list-archive__bar">
          <Checkbox
            label={text('TABLE_VIEW.SELECT_ALL')}
            value={archive.areAllSelected()}
            isMixed={archive.isSelecting() && !archive.areAllSelected()}
            isDisabled={!filteredTotal}
            onChange={() => (archive.isSelecting() ? archive.clearSelection() : archive.selectAll())}
          />
          {archive.isSelecting() && (
            <>
              <span class="ui-strong">{text('LIST_ENTRIES.NUMBER_OF_ENTRIES_SELECTED', { count: selected })}</span>
              <Button kind="quiet" size="s" onPress={archive.invert}>
                {text('LIST_ARCHIVE_DIALOG.INVERT')}
              </Button>
            </>
          )}
          <span class="ui-push" />
          <DialogToggle opens={openFilter}>
            <Button
              kind="quiet"
              icon="filter"
              class={classes(isFiltered && 'tavrik-list-archive-filtered-button') as string}
            >
              {isFiltered
                ? text('FILTERED_ENTRIES_COUNT', { ...values, filteredCount: filteredTotal, count: total })
                : text('ENTRY_COUNT', { ...values, count: total })}
            </Button>
          </DialogToggle>
          {isFiltered && (
            <Button
              kind="quiet"
              icon="filter-off"
              label={text('LIST_ARCHIVE_DIALOG.CLEAR')}
              onPress={archive.clearFilter}
            />
          )}
        </div>
      )
    }

    const renderEmpty = () => (
      <div class="tavrik-list-archive__empty">
        {archive.counts$.getValue().total ? (
          <Empty icon="filter" title={text('LIST_ARCHIVE_DIALOG.PLACEHOLDER.FILTER', all)} />
        ) : (
          <Empty
            icon="archive"
            title={text('LIST_ARCHIVE_DIALOG.PLACEHOLDER.ARCHIVE', all)}
            text={text('LIST_ARCHIVE_DIALOG.ARCHIVE_EXPLANATION', all)}
          />
        )}
      </div>
    )

    return () => {
      const count = archive.countMeant()
      const canChange = hasPermissionsInResource({ listId, permissions: ['deprecateListEntries'] })
      return (
        <>
          <DialogHeader title={text('LIST_ARCHIVE_DIALOG.TITLE')} />
          <div class="tavrik-list-archive">
            {renderBar()}
            <ScrollableBadges column={archive.column} label={text('LIST_ARCHIVE_DIALOG.TITLE')} drawEmpty={renderEmpty}>
              {entry$ => {
                const { uuid, displayString, deprecated_at, deprecated_by_displayname, movedTo } = entry$.getValue()
                const target = movedTo && listsById$.getValue()[movedTo.listId]
                const moved = target && text('LIST_ARCHIVE_DIALOG.MOVED', { list: target.name })
                return (
                  <div class="tavrik-list-archive__entry">
                    <Checkbox
                      label={text('LIST_ARCHIVE_DIALOG.SELECT', { name: displayString ?? '' })}
                      value={archive.isSelected(uuid)}
                      onChange={() => archive.toggle(uuid)}
                    />
                    <EntryCard
                      list$={list$}
                      entry$={entry$}
                      maxListElements={4}
                      imagePosition="right"
                      openAsModal
                      checkboxPosition="none"
                    />
                    <p class="tavrik-list-archive__when ui-meta" dir="auto">
                      {[moved, deprecated_by_displayname, formats.dateLocaleHumanized(deprecated_at, true)]
                        .filter(Boolean)
                        .join(' · ')}
                    </p>
                  </div>
                )
              }}
            </ScrollableBadges>
            {count > 0 && canChange && (
              <DialogFooter>
                <Button kind="quiet-danger" icon="trash" onPress={archive.remove}>
                  {text('LIST_ARCHIVE_DIALOG.DELETE', named(count))}
                </Button>
                <Button kind="primary" onPress={archive.restore}>
                  {text('LIST_ARCHIVE_DIALOG.RESTORE', named(archive.countRestored()))}
                </Button>
              </DialogFooter>
            )}
          </div>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ListArchiveDialog: typeof ListArchiveDialog
  }
}
