import { type DateEditResult, toFieldValue } from '#client/controls'
import {
  getListEntryNameForList,
  type ObservableValue as Holder,
  nameInSentence,
  ObservableValue,
  peek,
  text,
} from '#client/core'
import { comeByKeys, type QuickAddRequest } from '#client/lists'
import { describeError } from '#client/shell'
import {
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  Form,
  followPastes,
  holdTypingForNextField,
  ListRow,
  ListSection,
  linesBehind,
  MenuToggle,
  makeForm,
  offerTypingBehind,
  ResourceIcon,
  TextAreaField,
  TextField,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import { TavrikElementcategories } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import { isListNotesList, isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { nameWithFolder } from '#shared/places/names'
import { createUUID } from '#shared/utils/random'
import { belowItsRow, PlaceRow } from '../place-row'
import { type DeviceFile, offerDeviceFiles } from './device-file'
import { openEntryDraft } from './entry-draft'
import { createEntryPrototype, type EntryDate, type EntryRules, type FieldNames, findFieldNames } from './new-entry'
import { rememberLists } from './recent-lists'

interface GlobalAddEntryInput extends EntryRules, Omit<QuickAddRequest, 'openCreatedEntry'> {
  getWorkspacesWithLists?: () => readonly Workspace[] | Promise<readonly Workspace[]>
  /** Instead of those that this device remembers. */
  recentLists?: readonly List[]
  /** Is written on, so that the caller knows what was typed. */
  text$?: Holder<string>
  files$?: Holder<readonly DeviceFile[]>
  dateDefaults?: Partial<EntryDate>
}

/** In milliseconds. Whoever writes one title after the other makes no longer pause behind Enter. */
const maxPauseMs = 300

/** Notes are written in their notebook: from elsewhere they would stand on no page, and nobody would see them. */
const leaveOutNotes = (workspaces: readonly Workspace[]): readonly Workspace[] =>
  workspaces.map(workspace => ({ ...workspace, lists: workspace.lists?.filter(list => !isListNotesList(list)) }))

const noDate: EntryDate = { date: null, endDate: null, duration: null, hasTime: false }

/** Adds an entry to any list, from anywhere. */
export const GlobalAddEntryDialog = defineDialog<GlobalAddEntryInput, ListEntry>(
  'GlobalAddEntryDialog',
  { isForm: true, isWizard: true, submitOnEnter: true, size: 'small' },
  (props, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const toasts = scope.service('ToastService')
    const dates = scope.service('DateControlService')
    const cache = scope.service('WorkspacesAndListsLiveCache')
    const { isGuest } = scope.service('AuthenticationService')
    const remembered = rememberLists(scope, cache.lists$)
    const getRecentLists = () => props.recentLists$.getValue() ?? remembered.getLists()

    const { can } = scope.service('UserAccessService')
    const mayAddTo = (list: List) => !isListNotesList(list) && can('CREATE_LIST_ENTRY', { listId: list.id })
    const getWorkspaces = () => {
      const found = props.getWorkspacesWithLists() ?? cache.getWorkspacesWithLists()
      return 'then' in found ? found.then(leaveOutNotes) : leaveOutNotes(found)
    }
    /** Null until they are known. */
    const workspaces$ = ObservableValue<readonly Workspace[] | null>(null)
    const found = getWorkspaces()
    if ('then' in found) void found.then(workspaces => workspaces$.setValue(workspaces))
    else workspaces$.setValue(found)
    const { chooseList: proposeList } = scope.service('CreationPlacesService')
    const chosenList$ = ObservableValue<List | null>(null)
    let proposed: List | undefined
    const selectedList$ = scope.ComputedObservableValue(() => {
      const given = props.selectedList$.getValue()
      // Guests have no list but the one that is open, and their rights in it were asked for there.
      const open = given && (isGuest() || mayAddTo(given)) ? given : undefined
      // Once proposed it stays, whatever changes elsewhere while somebody types.
      proposed ??= open ?? proposeList(workspaces$.getValue() ?? [], { usedLast: getRecentLists() })
      return chosenList$.getValue() ?? proposed
    })
    /** The same words as in the entry. Where its fields can't be read, general ones do. */
    const fieldNames$ = scope.AsyncComputedObservableValue<FieldNames, [typeof selectedList$]>(
      [selectedList$],
      list => (list ? findFieldNames(scope, list, props) : {}),
      {},
    )
    const draft = openEntryDraft(scope)
    const hasOwnText = typeof peek(props.text$) === 'string'
    const entryText$ = hasOwnText ? props.text$ : draft.title$
    const entryDescription$ = hasOwnText ? ObservableValue('') : draft.description$
    const firstDate = { ...noDate, ...peek(props.dateDefaults$) }
    const entryDate$ = ObservableValue<EntryDate>(firstDate)
    const files$ = Array.isArray(peek(props.files$)) ? props.files$ : ObservableValue<readonly DeviceFile[]>([])
    const getWaysToAttach = () => offerDeviceFiles(scope, file => files$.setValue([...peek(files$), file]))
    followPastes(scope, pasted =>
      files$.setValue([
        ...peek(files$),
        ...pasted.map(file => ({ uri: createUUID(), fileName: file.name, pasted: file })),
      ]),
    )
    const form = makeForm(scope)
    let isByKeys = false
    for (const type of ['keydown', 'pointerdown'])
      scope.listen(window, type, () => (isByKeys = type === 'keydown'), { capture: true })
    const behind = linesBehind(entryText$)

    const { backButtonClicked, cancelButtonClicked, clickOutside, escKeyPress, stateChange } = $dialog.reasonsToClose
    const ignoredReasons = () => [
      peek(props.closeOnClickOutside$) === false && clickOutside,
      peek(props.closeOnEscape$) === false && escKeyPress,
      peek(props.closeOnStateChange$) === false && stateChange,
    ]
    $dialog.setCloseHandler(async ({ reasonToClose, isCancel, resolve, reject }) => {
      if (reasonToClose && ignoredReasons().some(reason => reason === reasonToClose)) return undefined
      if (reasonToClose === cancelButtonClicked && !hasOwnText) draft.discard()
      // What was typed stays for the next time.
      if (isCancel || reasonToClose === backButtonClicked) return reject()
      behind.begin()
      const entry = await create()
      if (!entry) return behind.stop()
      behind.clear()
      entryDescription$.setValue('')
      entryDate$.setValue(firstDate)
      files$.setValue([])
      let next = behind.take()
      if (!next && isByKeys) {
        behind.begin()
        await pauseInTyping()
        next = behind.take()
      }
      if (next) return goOnWith(next)
      if (isByKeys) comeByKeys()
      offerTypingBehind(document.activeElement)
      return resolve(entry)
    })

    /** Over as soon as somebody writes the next one. */
    const pauseInTyping = () =>
      new Promise<void>(resolve => {
        const pause = scope.child('pause')
        pause.own(resolve)
        pause.own(entryText$.onChange(() => pause.end()))
        pause.after(maxPauseMs, () => pause.end())
      })
    /** Whole lines are typed again, and Enter creates each. */
    function goOnWith(typed: string): void {
      const field = document.activeElement
      if (typed === peek(entryText$) || !(field instanceof HTMLElement)) return
      entryText$.setValue('')
      holdTypingForNextField(typed, field)
      scope.after(0, () => {
        field.blur()
        field.focus()
      })
    }

    async function create(): Promise<ListEntry | undefined> {
      const typed = {
        title: peek(entryText$).trim(),
        description: peek(entryDescription$).trim(),
        date: peek(entryDate$),
      }
      // Who has typed ahead of the dialog presses Enter before its list is known.
      if (!peek(selectedList$)) await found
      const list = peek(selectedList$)
      if (!list || !typed.title) return undefined
      const rules: EntryRules = {
        getListEntryDefaults: props.getListEntryDefaults,
        getDateElementForList: props.getDateElementForList,
        getFilterForList: props.getFilterForList,
      }
      const prototype = await createEntryPrototype(scope, list, typed, rules).catch(
        error => void tellFailure(list, error),
      )
      if (!prototype) return undefined
      const { uuid, ...values } = prototype
      // What fails is told by the store, and what was typed stays.
      const entry = await store.dispatch(store.entry({ listId: list.id, uuid }).create(values)).catch(() => undefined)
      if (entry && peek(files$).length) void upload(list, entry, peek(files$))
      return entry
    }
    async function tellFailure(list: List, error: unknown): Promise<void> {
      const isReadable = peek(store.isOnline$) || (await store.isListAvailableOffline({ listId: list.id }))
      const title = isReadable
        ? describeError(TavrikError.from(error))
        : text('LIST_NOT_AVAILABLE_OFFLINE', { list: list.name })
      toasts.create({ type: 'error', title, showOkayButton: true, timeout: 'reading' } as never)
    }

    /** Behind the entry, which is there already. */
    async function upload(list: List, { listId, uuid }: ListEntry, files: readonly DeviceFile[]): Promise<void> {
      const element = await scope
        .service('ListElementGenerator')
        .getOrCreateFileElementForList({ list, elementcategories: TavrikElementcategories })
      const accessor = store.entry({ listId, uuid })
      await Promise.all(
        files.map(async ({ uri, fileName = '', mimetype, pasted }) => {
          try {
            const stored = pasted ? undefined : await scope.service('DeviceShell')?.files?.find(uri)
            const bytes = pasted ?? (await stored?.getFile())
            if (!bytes) throw new TavrikError('NOT_FOUND')
            const file = pasted ?? new File([bytes], fileName, { type: mimetype })
            await store.dispatch(accessor.uploadFile({ uuid: createUUID(), file, elementUUID: element.uuid }), {
              priority: -1,
            })
          } catch (error) {
            console.error('A shared file was not added', error)
            toasts.create({ type: 'error', title: text('ADD_ENTRY.FILE_NOT_ADDED', { name: fileName }) })
          }
        }),
      )
    }

    function submit(): void {
      if (!behind.endLine()) void $dialog.submit()
    }
    function setSelectedList(list: List | null): void {
      if (!list || list.id === peek(selectedList$)?.id) return
      remembered.remember(list)
      chosenList$.setValue(list)
    }
    /** For whoever may add something in no list. */
    const createsList = () =>
      dialogs.createDialog('CreateListDialog', { showWorkspaces: true, listPrototype: { resourceType: 'project' } })
    const chooseList = () =>
      dialogs.createDialog(
        'SelectListDialog',
        {
          selectedList: peek(selectedList$),
          recentLists: getRecentLists(),
          getWorkspacesWithLists: getWorkspaces,
          isListDisabled: list => !mayAddTo(list),
        },
        belowItsRow,
      )
    const chooseDate = () =>
      dialogs.createDialog(
        'DateEditDialog',
        { ...peek(entryDate$), title: text('ELEMENTCATEGORIES.DATE'), showReminder: false },
        belowItsRow,
      )
    const setDate = ({ date, endDate, duration, hasTime }: DateEditResult) =>
      entryDate$.setValue({ date, endDate, duration, hasTime })
    const formatDate = (given: EntryDate, { filteredDate }: FieldNames) => {
      const { date: startDate, ...value } = (given.date === null && filteredDate) || toFieldValue(given)
      return startDate ? dates.getDisplayString({ ...value, startDate }) : text('NO_SELECTION')
    }

    return () => {
      const list = selectedList$.getValue()
      const title = text('CREATE_ENTRY', { entryName: nameInSentence(list) })
      const names = fieldNames$.getValue()
      const showsDate = Boolean(list && isListSomeKindOfTaskList(list)) || entryDate$.getValue().date !== null
      return (
        <>
          <DialogHeader title={title} submit={text('BUTTONS.CREATE')} />
          <DialogContent>
            <Form of={form} onSubmit={submit}>
              <TextField label={getListEntryNameForList({ list })} value$={entryText$} autofocus={{ onMobile: true }} />
              {(names.description !== null || entryDescription$.getValue()) && (
                <TextAreaField label={names.description ?? text('ADD_ENTRY.DESCRIPTION')} value$={entryDescription$} />
              )}
              <ListSection>
                {!list && workspaces$.getValue() && (
                  <DialogToggle opens={createsList} onResult={setSelectedList}>
                    <ListRow
                      tag="button"
                      kind="action"
                      icon="plus"
                      title={text('CREATE_LIST', { listType: 'project' })}
                      subTitle={text('ADD_ENTRY.NO_LIST')}
                    />
                  </DialogToggle>
                )}
                {list && props.showListSelection$.getValue() !== false && (
                  <DialogToggle opens={chooseList} onResult={setSelectedList}>
                    <PlaceRow
                      tag="button"
                      left={<ResourceIcon resource={list} resourceType="list" size="bare" />}
                      title={text('ADD_ENTRY.LIST')}
                      place={nameWithFolder(list, cache.allWorkspaces$.getValue())}
                      opens="dropdown"
                    />
                  </DialogToggle>
                )}
                {showsDate && (
                  <DialogToggle opens={chooseDate} onResult={setDate}>
                    <ListRow
                      tag="button"
                      icon="calendar"
                      title={names.date ?? text('ELEMENTCATEGORIES.DATE')}
                      right={formatDate(entryDate$.getValue(), names)}
                      opens="dropdown"
                    />
                  </DialogToggle>
                )}
                {files$.getValue().map(file => (
                  <ListRow
                    key={file.uri}
                    icon="paperclip"
                    title={file.fileName}
                    actions={
                      <Button
                        kind="quiet"
                        icon="x"
                        label={text('UI.PICKED.REMOVE', { name: file.fileName ?? '' })}
                        onPress={() => files$.setValue(peek(files$).filter(({ uri }) => uri !== file.uri))}
                      />
                    }
                  />
                ))}
                {getWaysToAttach().length > 0 && (
                  <MenuToggle items={getWaysToAttach}>
                    <ListRow tag="button" kind="action" icon="paperclip" title={text('COMPOSER.ATTACH')} />
                  </MenuToggle>
                )}
              </ListSection>
            </Form>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    GlobalAddEntryDialog: typeof GlobalAddEntryDialog
  }
}
