import { explainDone, fieldViewOf } from '#client/controls'
import { ignoreCancel, ObservableValue, peek, text } from '#client/core'
import { nameInSentence } from '#client/lists'
import {
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  Form,
  findDialog,
  iconOf,
  isConfirmed,
  ListRow,
  ListSection,
  makeForm,
  selectDialog,
  TextField,
} from '#client/ui'
import type { FilterTree } from '#contract/entries'
import type { Category } from '#contract/lists'
import { filterTermModi } from '#shared/constants/data-model/filters'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { isCategoryDone, isCategoryTodo } from '#shared/tasks/tasks'
import type { BoardAxis } from './board/board'
import type { BoardCell } from './board/board-cell'
import { isOfPeople } from './board/combinations'
import type { Kanban } from './kanban-controller'
import { makeTrackEditing } from './track-editing'

interface KanbanListHeaderInput {
  kanban: Kanban
  /** The one whose head was pressed. */
  cell: BoardCell
  /** What it is about: the column of the cell, or its section. */
  axis: BoardAxis
}

/** What can be done with a column or section of a board, and with the entries in it. */
export const KanbanListHeaderDialog = defineDialog<KanbanListHeaderInput>(
  'KanbanListHeaderDialog',
  // Its last commands would lie just below the usual height, where nobody looks for them.
  { size: 'small', isForm: false, maxHeightInDropdownMode: 720 },
  (props, scope, $dialog) => {
    const kanban = peek(props.kanban$)
    const cell = peek(props.cell$)
    const axis = peek(props.axis$)
    const { board, context, names } = kanban
    const { list$, listElements$, rights, filterTree$ } = context
    const list = peek(list$)
    const track = axis === 'x' ? cell.column : cell.section
    const element = () => kanban.elementOf(axis)
    const dialogs = scope.service('TavrikUiDialogService')
    const bulk = scope.service('BulkOperationService')
    const editing = makeTrackEditing(scope, kanban)
    const createAutomation = findDialog(scope, 'CreateAutomationWithMatchedEntryTriggerDialog')
    const name = names.nameOf(element(), track)
    const name$ = ObservableValue(track.ids.length ? name : '')
    const error$ = ObservableValue<string | undefined>(undefined)
    const form = makeForm(scope)

    /** The cell; or, from the title of a section, all of that. */
    function filterOfEntries(): FilterTree {
      if (axis === 'x') return board.filterOf(cell)
      const { term, filterTree } = makeFilterTreeBuilder({ listElements: peek(listElements$) })
      const isHere = term({ elementId: element().id, modus: filterTermModi.EQUALS, value: [...track.ids] })
      return filterTree({ terms: [isHere], baseTree: (peek(filterTree$) ?? {}) as FilterTree })
    }
    const figures = () => (axis === 'x' ? board.figuresOf(cell.column, cell.section) : board.figuresOfSection(track))

    const category = (): Category | undefined =>
      track.ids.length === 1
        ? element().elementData?.predefinedCategories?.find(({ id }) => id === track.ids[0])
        : undefined
    const canBeRenamed = () => !isOfPeople(element()) && track.ids.length <= 1 && kanban.canEditFields$.getValue()
    const holdsTasks = () => {
      const held = category()
      return held !== undefined && (isCategoryTodo(held) || isCategoryDone(held))
    }
    const canBeDeleted = () =>
      rights.canEdit$.getValue() &&
      track.ids.length > Number(isOfPeople(element())) &&
      (track.ids.length > 1 || kanban.canEditFields$.getValue())

    const isRenamed = () => {
      const typed = peek(name$).trim()
      return typed !== '' && typed !== name && canBeRenamed()
    }
    /** Answers whether it was saved. If not, what was typed stays with a sentence. */
    async function saveName(): Promise<boolean> {
      const typed = peek(name$).trim()
      try {
        if (track.ids.length) await editing.rename(element(), track, typed)
        else await editing.nameEntriesWithoutValue({ axis, track, name: typed, filter: filterOfEntries() })
        return true
      } catch (error) {
        console.error('A column was not renamed', error)
        error$.setValue(text('KANBAN_VIEW.ERRORS.HEADER_RENAME_ERROR', { oldName: name }))
        return false
      }
    }
    async function rename(): Promise<void> {
      if (!isRenamed() || (await saveName())) void $dialog.finish(null)
    }
    // Whoever types a name and goes on elsewhere means it.
    $dialog.setCloseHandler(async ({ reasonToClose, resolve, reject }) => {
      const { cancelButtonClicked, escKeyPress } = $dialog.reasonsToClose
      const isGivenUp = reasonToClose === cancelButtonClicked || reasonToClose === escKeyPress
      if (isGivenUp || !isRenamed()) reject()
      else if (await saveName()) resolve(null)
    })
    const thenClose = (action: () => Promise<unknown>) => () =>
      void action()
        .then(async done => {
          if (done !== false) await $dialog.finish(null)
        })
        .catch(ignoreCancel)

    async function moveEntries(): Promise<false | undefined> {
      const options = kanban
        .tracksOf(axis)
        .filter(({ key }) => key !== track.key)
        .map(other => ({ id: other.key, name: names.nameOf(element(), other), track: other }))
      const entries = nameInSentence(list, 2)
      const title = text('KANBAN_VIEW.KANBAN_ACTIONS.MOVE_ENTRIES_TO_KANBAN_LIST', { entries })
      const chosen = await selectDialog(dialogs, {
        options,
        key: 'id',
        displayKey: 'name',
        title,
        submitOnSelect: true,
      })
        .open()
        .catch(ignoreCancel)
      if (!chosen) return false
      await bulk.setValuesOfListEntriesViaFilter({
        list,
        listElement: element(),
        filter: filterOfEntries(),
        bulkOperationMode: 'set',
        valueToSet: [...chosen.track.ids],
      })
      return undefined
    }
    const setValues = () =>
      bulk.openModalAndSetValues({
        list,
        filter: filterOfEntries(),
        listEntriesFilteredTotal: figures().filteredTotal,
        availableListElementsInDialog: peek(listElements$),
        selectedListElementInDialog: element(),
      })
    const archive = () =>
      bulk.deprecateListEntriesViaFilter({
        list,
        listElements: peek(listElements$),
        filter: filterOfEntries(),
        listEntryUuids: [],
        shouldDeleteAll: true,
        count: figures().filteredTotal,
      })
    async function remove(): Promise<false | undefined> {
      const entries = nameInSentence(list, 2)
      const question = scope.service('TavrikConfirmService').confirmDelete({
        title: text('KANBAN_VIEW.DELETE_LIST_OR_SECTION_CONFIRMATION.TITLE', { name }),
        // An empty one takes nothing along.
        ...((axis === 'x' ? board.countOfColumn(track) : figures().total) > 0 && {
          text: text('KANBAN_VIEW.DELETE_LIST_OR_SECTION_CONFIRMATION.KANBAN_LIST_TEXT', {
            name,
            entries,
            deprecateEntriesOfKanbanList: text('KANBAN_VIEW.KANBAN_ACTIONS.DEPRECATE_ENTRIES_OF_KANBAN_LIST', {
              entries,
            }),
          }),
        }),
      })
      if (!(await isConfirmed(question))) return false
      await editing.remove(axis, track)
      return undefined
    }
    const move = (way: 1 | -1) => thenClose(() => kanban.moveTrackBy(axis, track, way))
    const add = (at: 'top' | 'bottom') => () => {
      void $dialog.finish(null)
      kanban.openAddLine(cell, at)
    }
    const automationTrigger = () => {
      const { term, filterTree } = makeFilterTreeBuilder({ listElements: peek(listElements$) })
      const isHere = term({ elementId: element().id, modus: filterTermModi.EQUALS, value: [...track.ids] })
      return { listId: list.id, toFilter: filterTree({ terms: [isHere] }) as FilterTree }
    }
    const canAutomate = () =>
      track.ids.length > 0 &&
      scope.service('appConfig').get('supportsAutomations') &&
      kanban.canEditAutomations$.getValue() &&
      createAutomation !== undefined

    return () => {
      const { filteredTotal } = figures()
      const entries = nameInSentence(list$.getValue(), 2)
      const entry = nameInSentence(list$.getValue())
      const tracks = kanban.tracksOf(axis)
      const index = tracks.findIndex(({ key }) => key === track.key)
      const whatIsDone = category() && !holdsTasks() ? explainDone(list$.getValue(), element()) : undefined
      const canAdd = axis === 'x' && kanban.canAddTo(cell) && !kanban.usesDialogForNewEntries()
      const row = (title: string, icon: Parameters<typeof ListRow>[0]['icon'], onPress: () => void) => (
        <ListRow title={title} icon={icon} kind="action" onPress={onPress} />
      )
      return (
        <>
          <DialogHeader title={text(axis === 'x' ? 'KANBAN_VIEW.KANBAN_LIST' : 'KANBAN_VIEW.SECTION')} />
          <DialogContent>
            {canBeRenamed() && (
              <Form of={form} onSubmit={rename}>
                <TextField
                  label={text('KANBAN_VIEW.NAME')}
                  value$={name$}
                  autofocus={{ onDesktop: false, selectText: true }}
                  placeholder={track.ids.length ? undefined : text('KANBAN_VIEW.NAME_NO_VALUE')}
                  error={error$.getValue()}
                  hint={whatIsDone}
                />
                {name$.getValue().trim() !== '' && name$.getValue().trim() !== name && (
                  <Button onPress={() => void rename()}>{text('BUTTONS.SAVE')}</Button>
                )}
              </Form>
            )}
            <ListSection>
              {canAdd && row(text('KANBAN_VIEW.ADD_ON_TOP', { entry }), 'arrow-bar-to-up', add('top'))}
              {canAdd && row(text('KANBAN_VIEW.ADD_BELOW', { entry }), 'arrow-bar-to-down', add('bottom'))}
              {rights.canEdit$.getValue() &&
                filteredTotal > 0 &&
                tracks.length > 1 &&
                !kanban.isWorkedOut$.getValue() &&
                row(
                  text('KANBAN_VIEW.KANBAN_ACTIONS.MOVE_ENTRIES_TO_KANBAN_LIST', { entries }),
                  iconOf(fieldViewOf(element()).iconClassNames),
                  thenClose(moveEntries),
                )}
              {rights.canEdit$.getValue() &&
                filteredTotal > 0 &&
                row(text('KANBAN_VIEW.SET_VALUES', { entries }), 'edit', thenClose(setValues))}
              {canAutomate() &&
                row(text('KANBAN_VIEW.CREATE_AUTOMATION'), 'bolt', () => {
                  void $dialog.finish(null)
                  void createAutomation?.(automationTrigger()).open().catch(ignoreCancel)
                })}
            </ListSection>
            {kanban.canArrange$.getValue() && tracks.length > 1 && (
              <ListSection>
                {index > 0 &&
                  row(
                    text(axis === 'x' ? 'KANBAN_VIEW.MOVE_BACK' : 'KANBAN_VIEW.MOVE_UP'),
                    axis === 'x' ? 'arrow-left' : 'arrow-up',
                    move(-1),
                  )}
                {index < tracks.length - 1 &&
                  row(
                    text(axis === 'x' ? 'KANBAN_VIEW.MOVE_ON' : 'KANBAN_VIEW.MOVE_DOWN'),
                    axis === 'x' ? 'arrow-right' : 'arrow-down',
                    move(1),
                  )}
              </ListSection>
            )}
            <ListSection>
              {!track.ids.length &&
                (axis === 'x' ? board.isColumnEmpty(track) : filteredTotal === 0) &&
                row(text('KANBAN_VIEW.HIDE'), 'eye-off', () => {
                  board.hide(axis, track)
                  void $dialog.finish(null)
                })}
              {rights.canArchive$.getValue() && filteredTotal > 0 && (
                <ListRow
                  title={text('KANBAN_VIEW.KANBAN_ACTIONS.DEPRECATE_ENTRIES_OF_KANBAN_LIST', { entries })}
                  icon="archive"
                  kind="destructive"
                  onPress={thenClose(archive)}
                />
              )}
              {canBeDeleted() && (
                <ListRow
                  title={text('BUTTONS.DELETE')}
                  subTitle={holdsTasks() ? text('KANBAN_VIEW.STAGE_HAS_TO_STAY') : undefined}
                  icon="trash"
                  kind="destructive"
                  isDisabled={holdsTasks()}
                  onPress={thenClose(remove)}
                />
              )}
            </ListSection>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    KanbanListHeaderDialog: typeof KanbanListHeaderDialog
  }
}
