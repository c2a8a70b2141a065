import { anyStringMatches, ignoreCancel, ObservableValue, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import {
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  findDialog,
  Icon,
  ListRow,
  ListSection,
  Notice,
  ResourceIcon,
  SearchField,
  selectDialog,
} from '#client/ui'
import type { CalendarSource } from '#contract/global-entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'

interface AddCalendarSourceInput {
  lists: readonly List[]
  /** Those that the calendar shows already. */
  sources: readonly CalendarSource[]
}

/** A list, and the date by which a calendar shows its entries. */
export const AddCalendarSourceDialog = defineDialog<AddCalendarSourceInput, { list: List; dateElement: ListElement }>(
  'AddCalendarSourceDialog',
  { size: 'small', isForm: false },
  ({ lists$, sources$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const { workspaces$ } = scope.service('WorkspacesAndListsLiveCache')
    const { getWorkspaceName } = scope.service('SharedAppLogic')
    const query$ = ObservableValue('')
    const problem$ = ObservableValue('')
    let choosing = false

    async function chooseField(list: List): Promise<ListElement | undefined> {
      const elements = await store.elements({ listId: list.id }).load()
      const dates = elements.filter(({ elementcategory }) => elementcategory === elementcategoriesByName.Date.id)
      if (dates.length < 2) return dates[0]
      return selectDialog<ListElement>(
        scope.service('TavrikUiDialogService'),
        {
          title: text('USER_CALENDAR_VIEW.CHOOSE_DATE'),
          options: dates,
          initialOption: dates.find(({ resourceRole }) => resourceRole === 'dueDate') ?? dates[0],
          key: 'uuid',
          displayKey: 'name',
        },
        { containerKey: $dialog.containerKey },
      ).open()
    }
    async function choose(list: List): Promise<void> {
      if (choosing) return
      choosing = true
      problem$.setValue('')
      try {
        const dateElement = await chooseField(list)
        if (dateElement) void $dialog.finish({ list, dateElement })
        else problem$.setValue(text('USER_CALENDAR_VIEW.NO_DATE', { name: list.name }))
      } catch (error) {
        if (error instanceof Error) problem$.setValue(describeError(TavrikError.from(error)))
        else ignoreCancel(error)
      } finally {
        choosing = false
      }
    }

    /** The first lists of a new team are seldom those that its calendar is for. */
    const createList = findDialog(scope, 'CreateListDialog')
    const isSource = ({ id }: List) => peek(sources$).some(({ listId }) => listId === id)
    return () => {
      const query = query$.getValue().trim()
      const offered = new Set(lists$.getValue().map(({ id }) => id))
      const found = workspaces$.getValue().flatMap(workspace => {
        const lists = (workspace.lists ?? []).filter(
          ({ id, name }) => offered.has(id) && anyStringMatches([name], query),
        )
        return lists.length ? [{ workspace, lists }] : []
      })
      return (
        <>
          <DialogHeader title={text('USER_CALENDAR_VIEW.ADD_LIST')} />
          <DialogContent>
            {offered.size > 0 && <SearchField value$={query$} autofocus />}
            {problem$.getValue() && <Notice kind="warning">{problem$.getValue()}</Notice>}
            {found.map(({ workspace, lists }) => (
              <ListSection key={workspace.uuid} header={getWorkspaceName(workspace)}>
                {lists.map(list => (
                  <ListRow
                    key={list.uuid}
                    left={<ResourceIcon resource={list} resourceType="list" size="bare" />}
                    title={list.name}
                    right={isSource(list) && <Icon name="check" />}
                    isDisabled={isSource(list)}
                    onPress={() => void choose(list)}
                  />
                ))}
              </ListSection>
            ))}
            {createList && (
              <ListSection>
                <DialogToggle
                  opens={() => createList({ showWorkspaces: true, listPrototype: { resourceType: 'project' } })}
                  onResult={list => void choose(list)}
                >
                  <ListRow
                    tag="button"
                    kind="action"
                    icon="plus"
                    title={text('CREATE_LIST', { listType: 'project' })}
                    subTitle={offered.size ? undefined : text('UI.PICKER.NO_LISTS')}
                  />
                </DialogToggle>
              </ListSection>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    AddCalendarSourceDialog: typeof AddCalendarSourceDialog
  }
}
