/**
 * Changes the values of a view's cells by typing. Draws nothing: `CellEditor` is its field, and stands over the cell
 * that is selected, unseen until somebody types.
 *
 * Always true: that one field has the focus from the moment a cell is selected, so the browser itself writes every key
 * and every composition down, however long the page takes to show them. One cell is edited at a time.
 *
 * An input method needs a real field before its first key, so what is typed for a dialog that isn't there yet waits in
 * this one, and not in that of `early-typing.ts`; keys such as Enter wait in `kept`, in order. All of them are played by
 * `typeKeys`, as other early keys are.
 */
import {
  directive,
  ignoreCancel,
  isTextField,
  type Observable,
  ObservableValue,
  peek,
  pressKey,
  type Scope,
  tavrikIsOnMobile,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { isArrow, isLetter, type PressedKey, typeKeys, whenComposed } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import type { CellContext, CellProps } from '../field-view'
import { fieldViewOf } from '../field-views'
import { type LineDraft, makeLineDraft } from './line-draft'
import { openCellDialog } from './open-cell-dialog'
import { undoBefore } from './undo-before'

/** How an editor closed. `leave`: the focus went elsewhere. */
export type EditEnd = 'Enter' | 'Tab' | 'Escape' | 'leave'

/** The view around the cells. A cell is whatever it knows one by. */
export interface CellTypingHost<Cell> {
  list$: Observable<List>
  context$: Observable<CellContext>
  /** What the cell shows now. An editor follows it. */
  find(cell: Cell): { entry: ListEntry; element: ListElement } | undefined
  /** Select the next cell at once: the following keys are for that one. */
  onEnd?(cell: Cell, end: EditEnd, isBackwards: boolean): void
}

export type CellTyping<Cell> = ReturnType<typeof makeCellTyping<Cell>>

const endingKeys = new Set(['Enter', 'Tab', 'Escape'])

export function makeCellTyping<Cell>(scope: Scope, { list$, context$, find, onEnd }: CellTypingHost<Cell>) {
  const events = scope.service('TavrikGlobalEventService')
  const cell$ = ObservableValue<Cell | null>(null)
  const draft$ = ObservableValue<LineDraft | undefined>(undefined)
  /** Why the cell can't be changed, once somebody tried. */
  const refusal$ = ObservableValue<string | undefined>(undefined)
  let field: HTMLInputElement | undefined
  let editing: Scope | undefined
  let kept: PressedKey[] | undefined
  let isComposing = false
  /** What is composed for it opens its dialog once it is done. */
  let composedFor: Cell | null = null
  let isDialogOpen = false
  /** The field with which the open dialog begins, until somebody types there. */
  let dialogField: EventTarget | undefined
  let afterDialog: (() => void) | undefined
  /** While a dialog is on its way. */
  let giveUpDialog: (() => void) | undefined

  const read = (cell: Cell): CellProps | undefined => {
    const found = find(cell)
    return found && { ...found, context: context$.getValue() }
  }
  const shown$ = scope.ComputedObservableValue(() => {
    const cell = cell$.getValue()
    return cell === null ? undefined : read(cell)
  })
  const focus = () => field?.focus({ preventScroll: true })
  const write = (typed: string) => {
    if (field && field.value !== typed) field.value = typed
  }
  /** The field itself keeps what was typed last. */
  function keep({ key, shiftKey }: PressedKey): void {
    kept?.push(...writingKeys(field?.value ?? ''), { key, shiftKey })
    write('')
  }
  function takeKept(): readonly PressedKey[] {
    const keys = [...(kept ?? []), ...writingKeys(field?.value ?? '')]
    kept = undefined
    write('')
    return keys
  }

  function begin(cell: Cell, props: CellProps, initialInput?: string): void {
    const { line } = fieldViewOf(props.element)
    if (!line) return
    editing = scope.child('editing')
    let last = props
    const live$ = editing.ComputedObservableValue(() => {
      last = read(cell) ?? last
      return last
    })
    editing.own(events.requestExclusiveKeyListenerAccess('tavrik-cell-editor'))
    const draft = makeLineDraft(editing, live$, line, initialInput)
    draft$.setValue(draft)
    if (!isComposing) write(peek(draft.typed$))
    editing.own(draft.typed$.onChange(write))
    focus()
    if (initialInput === undefined) field?.select()
  }

  /** False while what stands there can't be read: then it stays, with a sentence. */
  function close(): boolean {
    const draft = peek(draft$)
    if (!draft) return true
    if (!draft.commit()) {
      focus()
      return false
    }
    draft$.setValue(undefined)
    editing?.end()
    write('')
    return true
  }
  function end(by: EditEnd, isBackwards = false): void {
    const cell = peek(cell$)
    if (by === 'Escape') peek(draft$)?.takeBack()
    if (cell !== null && close()) onEnd?.(cell, by, isBackwards)
  }

  function select(cell: Cell | null): boolean {
    // Some browsers end it only behind the press that leaves its cell.
    if (composedFor !== null) endComposition()
    // It stands over its cell, and stays while something in it can't be read.
    if (isDialogOpen || !close()) return false
    refusal$.setValue(undefined)
    cell$.setValue(cell)
    // A phone would bring up its keyboard.
    if (cell !== null && !tavrikIsOnMobilePhone) focus()
    return true
  }

  function change(cell: Cell, initialInput?: string): void {
    const props = read(cell)
    const refusal = props && findRefusal(props)
    const { line, dialog, toggle } = props ? fieldViewOf(props.element) : {}
    refusal$.setValue(refusal)
    if (props && !refusal && line && line.canEdit?.(props) !== false) begin(cell, props, initialInput)
    else if (props && !refusal && dialog) openDialog(props, initialInput)
    else {
      write('')
      if (props && !refusal && toggle && initialInput === undefined) void props.context.save(props.entry, toggle(props))
    }
  }

  /** What is typed until the dialog stands there goes on in the first field that takes the focus. */
  function openDialog(cell: CellProps, initialInput?: string): void {
    if (!field || kept) return
    const mine: PressedKey[] = []
    kept = mine
    const opening = scope.child('opening')
    giveUpDialog = () => {
      kept = undefined
      opening.end()
    }
    const hasText = () => Boolean(field?.value) || mine.some(({ key }) => !endingKeys.has(key) && !isArrow(key))
    const isDate = fieldViewOf(cell.element).dialog === 'date'
    const handOver = ({ target }: FocusEvent) => {
      if (target === field || !(target instanceof HTMLElement) || !target.closest('tavrik-ui-dialog')) return
      // Only the search that it had opened is left by now.
      if (afterDialog) return void pressKey(target, 'Escape')
      if (kept !== mine || !isTextField(target)) return
      dialogField = target
      typeInto(target, takeKept())
    }
    /** A date leads down its column by Enter, as a number does: else the next one typed would take its place. */
    let isLeftByEnter = false
    opening.listen(document, 'pointerdown', () => (isLeftByEnter = false))
    /** The dialog may begin with nothing but its box, or with a button, and open its search from there. */
    const takeKey = (event: KeyboardEvent) => {
      const { target, key } = event
      isLeftByEnter = key === 'Enter' && isDate && target !== field && isTextField(target)
      if (target === field || kept !== mine || isTextField(target)) return
      const typed = field?.value ?? ''
      // Behind a text it leads on. Behind nothing, or once more, somebody walks through the buttons, and presses them.
      const isWalking = key === 'Tab' && (!hasText() || (!typed && mine.at(-1)?.key === 'Tab'))
      if (isWalking || (key === ' ' && !hasText())) {
        takeKept()
        return
      }
      if (!isLetter(event) && !(hasText() && ['Tab', 'Enter', 'Backspace', 'ArrowDown', 'ArrowUp'].includes(key)))
        return
      keep(event)
      event.preventDefault()
      // What holds keys for every dialog would get the rest, and tell it to the field beside these.
      event.stopImmediatePropagation()
      if (isAtPanel(target)) target?.dispatchEvent(new Event(typedAtPanel, { bubbles: true }))
      if (tavrikIsOnMobile) bringToSearch()
    }
    opening.listen(document, 'focusin', handOver)
    // Not by the scope: that one passes no keys on that were pressed before, and a busy page is late to hear of them.
    addEventListener('keydown', takeKey, { capture: true })
    opening.own(() => removeEventListener('keydown', takeKey, { capture: true }))
    opening.listen(document, 'input', () => (dialogField = undefined))
    /** What is typed behind it, until the dialog is closed, is for the next cell. */
    let isLeftByTab = false
    const onTab = () => {
      // An Escape before it has closed the dialog.
      if (opening.isEnded) return false
      isLeftByTab = true
      kept = []
      giveUpDialog = undefined
      focus()
      return true
    }
    /** Somebody may begin to type long after a tap, and a dialog that begins with a button brings its search later. */
    const bringToSearch = () => {
      if (kept === mine && isDialogOpen && !isComposing && (mine.length || field?.value)) focusSearch()
    }
    if (tavrikIsOnMobile) {
      for (const type of ['input', 'compositionend']) opening.listen(field, type, bringToSearch)
      const search = new MutationObserver(bringToSearch)
      search.observe(document.body, { childList: true, subtree: true })
      opening.own(() => search.disconnect())
    }
    /** Saving goes on behind it, and whoever types in the next cell meanwhile keeps what they typed. */
    const followDialog = ({ isOpen }: { isOpen: boolean }) => {
      isDialogOpen = isOpen
      if (isOpen && tavrikIsOnMobile) bringToSearch()
      if (isOpen || opening.isEnded) return
      opening.end()
      const goOn = afterDialog
      dialogField = undefined
      afterDialog = undefined
      const keys = takeKept()
      if (!tavrikIsOnMobilePhone) focus()
      goOn?.()
      if (isLeftByEnter) end('Enter')
      if (!isLeftByTab) return
      end('Tab')
      void typeKeys(keys)
    }
    const isTyped = () => Boolean(initialInput) || hasText()
    const isStillWanted = () => !opening.isEnded
    const toggleElement = field
    const list = peek(list$)
    // Behind Tab somebody may already compose a word for the next cell.
    const onToggle = (change: { isOpen: boolean }) =>
      change.isOpen ? followDialog(change) : whenComposed(() => followDialog(change))
    openCellDialog(scope, { list, cell, toggleElement, isTyped, onToggle, isStillWanted, onTab })
      .catch(ignoreCancel)
      .finally(() => whenComposed(() => !opening.isEnded && followDialog({ isOpen: false })))
  }

  const isAtPanel = (target: EventTarget | null): boolean => isDialogOpen && isInPanel(target)

  /**
   * Takes back the dialog whose first field this is, and goes on at its cell. Answers whether it is that one. From the cell,
   * one that is still being fetched is given up at once, and nothing has to be waited for.
   */
  function leaveDialog(from: EventTarget | null, goOn: () => void): boolean {
    if (from === field && giveUpDialog && kept?.length === 0 && !field?.value) {
      // It takes the focus in a moment.
      if (isDialogOpen) afterDialog = goOn
      else giveUpDialog()
      return isDialogOpen
    }
    if (!isDialogOpen || !from || !(from === dialogField || isAtPanel(from))) return false
    afterDialog = goOn
    pressKey(from, 'Escape')
    return true
  }

  function press(event: KeyboardEvent): void {
    const { key, shiftKey } = event
    const isText = event.isComposing || event.keyCode === 229 || isLetter(event)
    const draft = peek(draft$)
    if (draft && !kept && undoBefore(scope, event, draft)) return
    const isOpen = kept || draft
    // The view around moves by the other keys, and opens or toggles with a space.
    if (isOpen || event.isComposing || (isText && key !== ' ')) event.stopPropagation()
    // Behind letters these lead to another one of them.
    const isAmongLetters = Boolean(field?.value) && (key === 'ArrowLeft' || key === 'ArrowRight')
    const isForDialog = kept && isArrow(key) && !isAmongLetters
    if (!isOpen || isText || !(endingKeys.has(key) || isForDialog)) return
    event.preventDefault()
    if (kept) keep(event)
    else end(key as EditEnd, shiftKey)
  }
  function input(): void {
    const cell = peek(cell$)
    const typed = field?.value ?? ''
    if (kept) return
    const draft = peek(draft$)
    if (draft) draft.type(typed)
    else if (cell !== null && typed && isComposing && opensDialog(cell)) {
      composedFor = cell
      field?.setAttribute('data-is-composing', '')
    } else if (cell !== null && typed) change(cell, typed)
    else if (!isComposing) write('')
  }
  /** A dialog takes the focus, and would cut a composition off behind its first sign. Those of tablets leave it. */
  function opensDialog(cell: Cell): boolean {
    const props = read(cell)
    if (!props || tavrikIsOnMobile) return false
    const { line, dialog } = fieldViewOf(props.element)
    return Boolean(dialog) && !(line && line.canEdit?.(props) !== false)
  }
  function endComposition(): void {
    isComposing = false
    const cell = composedFor
    composedFor = null
    field?.removeAttribute('data-is-composing')
    if (cell === null || kept) return
    if (cell === peek(cell$)) input()
    else write('')
  }

  return {
    cell$: cell$.readOnly(),
    isEditing$: scope.ComputedObservableValue(() => draft$.getValue() !== undefined),
    /** What stands under the field: why a text can't be saved, or a value not changed. */
    problem$: scope.ComputedObservableValue(() => draft$.getValue()?.problem$.getValue() ?? refusal$.getValue()),
    /** What the selected cell holds. */
    shown$,
    /** Answers false while the text in the open editor can't be read: then that cell stays selected. */
    select,
    /** Selects the cell and opens its editor, or the dialog of its type; changes at once what is only on or off. */
    edit: (cell: Cell, initialInput?: string) => void (select(cell) && change(cell, initialInput)),
    isDialogOpen: () => isDialogOpen,
    /** What is written into the field by then is played there. */
    isDialogOnItsWay: () => kept !== undefined,
    isAtPanel,
    leaveDialog,
    focus,
    /** For the field. */
    attach: directive((element: HTMLInputElement) => {
      field = element
      const life = scope.child('field')
      life.listen(element, 'keydown', press)
      life.listen(element, 'compositionstart', () => (isComposing = true))
      life.listen(element, 'compositionend', endComposition)
      life.listen(element, 'input', input)
      // Whoever looks at another window comes back to what stands here.
      const isLeft = () => document.hasFocus() || document.activeElement !== element
      life.listen(element, 'blur', () => {
        if (!isLeft()) return
        refusal$.setValue(undefined)
        if (peek(draft$)) end('leave')
      })
      return () => life.end()
    }),
  }
}

function findRefusal({ element, context }: CellProps): string | undefined {
  const { line, dialog, toggle } = fieldViewOf(element)
  if (isEntryValueReadOnlyForElement(element) || !(line || dialog || toggle)) return text('CONTROLS.READ_ONLY')
  return context.isReadOnly ? text('CONTROLS.NOT_ALLOWED') : undefined
}

/** Over a cell for entries a press brings those that it holds, in a panel that takes no text. */
export const isInPanel = (target: EventTarget | null): boolean =>
  target instanceof Element &&
  !isTextField(target) &&
  Boolean(target.closest('[role=dialog]')?.querySelector('.tavrik-element-control-dialog'))

/** What is typed there waits for a search, which the panel may open now. */
export const typedAtPanel = 'tavrik-typed-at-panel'

/** Tablets focus none by themselves, since that opens their keyboard. Who has typed before has another one. */
const focusSearch = () =>
  [...document.querySelectorAll<HTMLElement>('tavrik-ui-dialog [role=combobox]')].at(-1)?.focus()

const writingKeys = (text: string) => [...text].map((key): PressedKey => ({ key, shiftKey: false }))

/** What is typed takes the place of what stands there, as in the cell. */
function typeInto(field: HTMLElement, keys: readonly PressedKey[]): void {
  // Enter was pressed once more to open it. In there it would take back the choice that stands first.
  const begin = keys.findIndex(({ key }) => key !== 'Enter')
  if (begin < 0) return
  const select = () => {
    if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) field.select()
  }
  void typeKeys([select, ...keys.slice(begin)])
}
