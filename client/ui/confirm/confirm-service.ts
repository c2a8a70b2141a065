/**
 * `TavrikConfirmService`: short questions in a small dialog. Each opens, waits for its answer and rejects when people
 * turn it down; `isConfirmed` makes a yes or no of any of them.
 *
 *     if (await isConfirmed(TavrikConfirmService.confirmDeprecateList(list))) archive()
 *
 * What can be undone needs no question: do it, and offer Undo in a toast.
 */
import { delay } from 'es-toolkit'
import { findService, type Needs, nameInSentence, text } from '#client/core'
import type { List, ListElement, Workspace } from '#contract/lists'
import { getTranslateValues, type TranslateValues } from '#shared/apps/app-rules'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import type { Dialog } from '../dialog/dialog'
import { ConfirmDialog, type ConfirmOptions } from './confirm-dialog'

export interface ConfirmService {
  confirm(options: ConfirmOptions & { otherButtonText: string }): Promise<true | 'other'>
  confirm(options: ConfirmOptions): Promise<true>
  confirmAsBoolean(options: ConfirmOptions): Promise<boolean>
  /** For what can't be undone: the button is red. */
  confirmDelete(options: ConfirmOptions): Promise<true>
  /** Only to be read. */
  alert(options: ConfirmOptions): Promise<true>
  /** Answers with what was typed. */
  prompt(options: ConfirmOptions & { inputType: 'number' }): Promise<number | ''>
  prompt(options: ConfirmOptions): Promise<string>
  /** Waits for the promise. If that takes longer than `minTime` milliseconds, people see it and may stop waiting. */
  cancelableSpinner<T>(options: ConfirmOptions & { promise: Promise<T>; minTime?: number }): Promise<T>

  /** These two are opened later, by whoever asked for them. */
  getConfirmDialog(options: ConfirmOptions): Dialog<true>
  getAlertDialog(options: ConfirmOptions): Dialog<true>

  /** Rejects when people discard their changes. */
  confirmUnsavedChanges(): Promise<true>
  confirmDeprecateWorkspace(workspace: Pick<Workspace, 'name' | 'resourceType'>): Promise<true>
  confirmDeleteList(list: NamedList): Promise<true>
  confirmDeprecateList(list: NamedList): Promise<true>
  confirmDeleteElement(element: Pick<ListElement, 'name'>): Promise<true>
  confirmDeprecateElement(element: Pick<ListElement, 'name'>): Promise<true>
  /** `counted`: how many, as in "12 tasks". */
  confirmDeprecateListEntries(entries: { entryNamePlural: string; counted?: string }): Promise<true>
}
type Act = 'DEPRECATE_WORKSPACE' | 'DELETE_LIST' | 'DEPRECATE_LIST' | 'DELETE_ELEMENT' | 'DEPRECATE_ELEMENT'
type NamedList = Pick<List, 'name' | 'resourceType' | 'itemName' | 'itemNamePlural'>

declare module '#client/core' {
  interface Services {
    TavrikConfirmService: ConfirmService
  }
}

/** What breaks is no answer, and goes on as the error that it is. */
export const isConfirmed = (question: Promise<unknown>): Promise<boolean> =>
  question.then(
    () => true,
    reason => {
      if (reason instanceof Error) throw reason
      return false
    },
  )

/**
 * For what was written or drawn: only the button discards it. Whoever leaves the question by Escape wants to go on.
 *
 *     if ((await decideOnChanges(confirms.confirmUnsavedChanges())) === 'stay') return
 */
export const decideOnChanges = (question: Promise<unknown>): Promise<'save' | 'discard' | 'stay'> =>
  question.then(
    () => 'save',
    reason => {
      if (reason instanceof Error) throw reason
      return reason === reasonsToCloseDialog.cancelButtonClicked ? 'discard' : 'stay'
    },
  )

export function makeConfirmService({
  TavrikUiDialogService,
  Injector,
}: Needs<'TavrikUiDialogService' | 'Injector'>): ConfirmService {
  /** Its answer is true, or what was typed where there is something to type. */
  const prepare = <Answer>(options: ConfirmOptions) => {
    const title = () => options.title$?.getValue() ?? options.title ?? options.text$?.getValue() ?? options.text ?? ''
    return TavrikUiDialogService.createDialog(ConfirmDialog, options, { title }) as Dialog<unknown> as Dialog<Answer>
  }
  const getConfirmDialog = (options: ConfirmOptions) => prepare<true>({ showCancelButton: true, ...options })
  const getAlertDialog = (options: ConfirmOptions) => prepare<true>({ ...options, showCancelButton: false })
  const confirm = (options: ConfirmOptions): Promise<never> => getConfirmDialog(options).open() as Promise<never>
  const confirmDelete = ({
    okButtonText = text('BUTTONS.DELETE'),
    okButtonClass = 'tavrik-button--danger',
    ...options
  }: ConfirmOptions) => confirm({ ...options, okButtonText, okButtonClass, showCancelButton: true })

  async function cancelableSpinner<T>({
    promise,
    minTime = 0,
    ...options
  }: ConfirmOptions & { promise: Promise<T>; minTime?: number }): Promise<T> {
    const isDone = promise.then(
      () => true,
      () => true,
    )
    if (await Promise.race([isDone, delay(minTime)])) return promise
    const dialog = prepare({ ...options, showSpinner: true, showCancelButton: true, showOkayButton: false })
    void isDone.then(() => dialog.submit())
    await dialog.open().catch(reason => {
      throw reason instanceof Error ? reason : new Error(reason)
    })
    return promise
  }

  /** The words for this kind of workspace or list, as the app calls them. */
  const named = (record: Parameters<typeof getTranslateValues>[0]) =>
    getTranslateValues({ ...record, appType: findService(Injector, 'globals')?.appType }) as TranslateValues &
      Record<string, string>
  const namedList = (list: NamedList) => ({ ...named({ list }), entryNamePlural: nameInSentence(list, 2) })
  const confirmTo = (act: Act, values: Record<string, string>, okButtonText?: string) =>
    confirmDelete({
      title: text(`CONFIRM_DELETION.${act}.TITLE`, values),
      text: text(`CONFIRM_DELETION.${act}.TEXT`, values),
      okButtonText,
    })

  return {
    getConfirmDialog,
    getAlertDialog,
    confirm,
    confirmDelete,
    cancelableSpinner,
    confirmAsBoolean: options => isConfirmed(confirm(options)),
    alert: options => getAlertDialog(options).open(),
    async prompt(options: ConfirmOptions) {
      // It asks once its field is there: nothing that is typed gets lost.
      if (options.inputType === 'number') await import('../input/number-input')
      return prepare<never>({ ...options, showInput: true, showOkayButton: true, showCancelButton: true }).open()
    },

    confirmUnsavedChanges: () =>
      confirm({
        title: text('CONFIRM_DELETION.UNSAVED_CHANGES.TITLE'),
        text: text('CONFIRM_DELETION.UNSAVED_CHANGES.TEXT'),
        okButtonText: text('BUTTONS.SAVE'),
        cancelButtonText: text('BUTTONS.DISCARD'),
        isCancelLoss: true,
      }),
    confirmDeprecateWorkspace: workspace =>
      confirmTo('DEPRECATE_WORKSPACE', named({ workspace }), text('BUTTONS.DEPRECATE')),
    confirmDeleteList: list => confirmTo('DELETE_LIST', namedList(list)),
    confirmDeprecateList: list => confirmTo('DEPRECATE_LIST', namedList(list), text('BUTTONS.DEPRECATE')),
    confirmDeleteElement: element => confirmTo('DELETE_ELEMENT', { element: element.name }),
    confirmDeprecateElement: element =>
      confirmTo('DEPRECATE_ELEMENT', { element: element.name }, text('BUTTONS.DEPRECATE')),
    confirmDeprecateListEntries: ({ entryNamePlural, counted = entryNamePlural }) => {
      const title = text('DEPRECATE_ENTRIES', { entryName: counted })
      return confirmDelete({
        title,
        text: text('LIST_ENTRIES.CONFIRM_DEPRECATION', { entryNamePlural }),
        okButtonText: title,
      })
    },
  }
}
