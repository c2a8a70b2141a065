import './add-item-control.css'
import {
  ClipboardService,
  component,
  directive,
  insertTextAtCaretPosition,
  type Observable,
  ObservableValue,
  peek,
  TavIf,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import { nameInSentence } from '#client/lists'
import { leaveForCard } from '#client/lists/card'
import { Button, classes, DynamicInput, fileDragAndDrop, Icon, pastedFiles, ResourceIcon, Spinner } from '#client/ui'
import type { FilterTree, ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement, Workspace } from '#contract/lists'
import { splitPastedLines } from '#shared/text/pasted-lines'
import { makeAddItemController } from './add-item-controller'

export interface AddItemControlProps {
  /** New entries go there at first. */
  list$: Observable<List>
  createListEntryPrototype: (given: { list: List; text: string; indexInBuffer: number }) => NewEntry | Promise<NewEntry>
  filter?: (list: List) => FilterTree | null | undefined
  /**
   * Whether a new entry comes to stand before the one that was made before it. Else the user's settings decide, and
   * children come last.
   */
  isNewestFirst?: boolean
  parentEntry$?: Observable<ListEntry | null>
  parentElement$?: Observable<ListElement | null>
  onListEntriesCreated?: (entries: readonly ListEntry[]) => void
  /** The person may choose another list. */
  showListSelection?: boolean
  workspaces$?: Observable<readonly Workspace[]>
  getRecentLists?: () => readonly List[]
  onListSelected?: (list: List) => void
  /** Holds the text instead of the line itself. */
  text$?: ObservableValue<string>
  /** The text outlives the page under this name. */
  storageKey?: string
  autofocus?: boolean
  onFocus?: () => void
  onBlur?: (text: string) => void
}

/** One line that makes entries: of what is typed, of each line that is pasted, of files. */
export const AddItemControl = component<AddItemControlProps>('tavrikAddItemControl', (props, scope) => {
  const { createListEntryPrototype, filter, onListEntriesCreated, onListSelected } = props
  const selectedList$ = ObservableValue(peek(props.list$))
  scope.own(props.list$.onChange(list => selectedList$.setValue(list)))
  const text$ = (peek(props.text$) === undefined ? ObservableValue('') : props.text$) as ObservableValue<string>
  const filesDraggedOver$ = ObservableValue(false)
  const { currentUser$ } = scope.service('AuthenticationService')
  const doNewEntriesComeFirst = () => peek(currentUser$)?.settings?.defaultSortOrderForNewEntries !== 'highest'
  const controller = makeAddItemController(scope, {
    list$: selectedList$,
    text$,
    createListEntryPrototype,
    getFilter: filter,
    isNewestFirst: () => peek(props.isNewestFirst$) ?? (!peek(props.parentEntry$) && doNewEntriesComeFirst()),
    onListEntriesCreated,
    parentEntry$: props.parentEntry$,
    parentElement$: props.parentElement$,
  })

  async function paste(event: ClipboardEvent): Promise<void> {
    const files = pastedFiles(event)
    // The clipboard can be read only now.
    const pasted = event.clipboardData?.getData('text/plain') ?? ''
    const lines = event.clipboardData ? splitPastedLines(event.clipboardData) : []
    if (files.length) {
      event.preventDefault()
      await controller.createEntriesForFiles(files)
    } else if (lines.length > 1) {
      await new Promise(resolve => setTimeout(resolve))
      await controller.createEntriesForLines(pasted, lines)
    } else if (event.clipboardData) {
      // One cell of a spreadsheet has quotes where it holds lines.
      const words = ClipboardService.readText({ clipboardData: event.clipboardData })
      if (words === pasted) return
      event.preventDefault()
      insertTextAtCaretPosition(words)
    }
  }
  /** What had the focus before the line. */
  let origin: Element | null = null
  const takes = directive<HTMLElement>(
    fileDragAndDrop(scope, controller.createEntriesForFiles, { filesDraggedOver$ }),
    element => scope.listen<ClipboardEvent>(element, 'paste', event => void paste(event)),
    element =>
      scope.listen<FocusEvent>(element, 'focusin', ({ relatedTarget }) => {
        if (!element.contains(relatedTarget as Node | null)) origin = relatedTarget as Element | null
      }),
    element => scope.listen(element, 'tavrik-typing-done', () => void controller.save()),
  )
  const { can } = scope.service('UserAccessService')
  async function chooseList(): Promise<void> {
    const workspaces$ = props.workspaces$
    const select = scope.service('appConfig').getInContext('SelectListDialog')
    const dialog = await select?.({
      selectedList: peek(selectedList$),
      recentLists: props.getRecentLists(),
      getWorkspacesWithLists: peek(workspaces$) && (() => peek(workspaces$)),
      isListDisabled: ({ id }: List) => !can('CREATE_LIST_ENTRY', { listId: id }),
    })
    const list = (await dialog?.open().catch(() => null)) as List | null | undefined
    if (!list) return
    selectedList$.setValue(list)
    onListSelected(list)
  }
  const placeholder = () => {
    const key = props.parentEntry$.getValue() ? 'LIST_ENTRIES.ADD_SUBENTRY' : 'CREATE_ENTRY'
    return `${text(key, { entryName: nameInSentence(selectedList$.getValue()) })}…`
  }

  return () => (
    // biome-ignore lint/a11y/noLabelWithoutControl: the field is its child
    <label
      ref={takes}
      class={classes('tavrik-add-item-control', filesDraggedOver$.getValue() && 'tavrik-add-item-control--over')}
    >
      {controller.isCreating$.getValue() ? <Spinner /> : <Icon name="plus" />}
      <DynamicInput
        value$={text$}
        isPlain
        label={placeholder()}
        placeholder={placeholder()}
        storageKey={props.storageKey$.getValue()}
        autofocus={props.autofocus$.getValue() && !tavrikIsOnMobile}
        onFocus={props.onFocus}
        onBlur={props.onBlur}
        onEnter={(_typed, event) => {
          event.preventDefault()
          void controller.save()
        }}
        onEsc={(_typed, event) => leaveForCard(event.target as HTMLElement, origin)}
      />
      <TavIf when$={text$}>
        {() => (
          <span class="tavrik-add-item-control__hint" aria-hidden="true">
            {text('ADD_ENTRY_CONTROL.ENTER')}
          </span>
        )}
      </TavIf>
      {props.showListSelection$.getValue() && (
        <Button kind="quiet" onPress={() => void chooseList()}>
          <ResourceIcon resource={selectedList$.getValue()} resourceType="list" size="bare" />
          <span class="ui-truncate">{selectedList$.getValue().name}</span>
        </Button>
      )}
    </label>
  )
})
