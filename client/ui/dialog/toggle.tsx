/** `DialogToggle`: a control that opens a dialog, and closes it when it is pressed again. */
import { cloneElement, type VNode } from 'preact'
import {
  component,
  directive,
  endsDoublePress,
  isCancel,
  type ObservableValue,
  peek,
  type Services,
  tavrikIsOnMobile,
} from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { openByTyping } from '../input/early-typing'
import { type Dialog, dialogAround } from './dialog'

interface DialogToggleProps<Result> {
  /**
   * Asked at every opening: `() => dialogs.createDialog('DueDateDialog', { entry$ }, { mode: 'dropdown' })`. Null opens
   * nothing.
   */
  opens: () => Dialog<Result> | null | Promise<Dialog<Result> | null>
  /** One element, or a component that hands its `ref` on to one, as `Button` does. */
  children: VNode
  onResult?: (result: Result) => void
  /** Follows the dialog, and opens or closes it when it is set. */
  isOpen$?: ObservableValue<boolean>
  isDisabled?: boolean
  /** `pointer` is a menu for the right click, at the pointer. With `none` it opens by `isOpen$` alone. */
  on?: 'press' | 'pointer' | 'none'
  /**
   * The dialog stands beside the master page, and stays when the control is pressed again. Inside a master page it
   * always does.
   */
  useAsDetails?: boolean
  /** Where there is room for both, those details are there from the start. */
  isInitialDetails?: boolean
  /** People choose one after the other: the next name, typed right behind a choice, opens the dialog anew. */
  choosesSeveral?: boolean
  /** The control goes while its dialog stands docked under this name, and brings it back when it comes itself. */
  dockableAs?: string
  showsWhileDocked?: boolean
}

/** Of toggles inside each other only the innermost acts. What is marked with `ignore` has another use. */
const marks = { toggle: 'tavrik-ui-dialog-toggle', ignore: 'tavrik-ui-dialog-toggle-ignore' }

/** In milliseconds. Whoever names one after the other types on within it. */
const typingPauseMs = 1000

export const DialogToggle = component<DialogToggleProps<unknown>>('tavrikUiDialogToggle', (props, scope) => {
  const { children$, opens, onResult, isDisabled$, on$, isInitialDetails$, dockableAs$, showsWhileDocked$ } = props
  const { choosesSeveral$ } = props
  const isOpen$ = props.isOpen$ as ObservableValue<boolean>
  const dialogs = scope.service('TavrikUiDialogService')
  const events = scope.service('TavrikGlobalEventService')
  const isInMaster = dialogAround(scope)?.isMaster ?? false
  const isDetails = () => isInMaster || peek(props.useAsDetails$) === true
  let control: HTMLElement | undefined
  let dialog: Dialog<unknown> | null = null
  let opening: Promise<void> | undefined

  const open = () => {
    if (!peek(isDisabled$)) opening ??= openOnce().finally(() => (opening = undefined))
  }
  const close = () => void dialog?.submit(reasonsToCloseDialog.toggleButtonClicked)

  async function openOnce(): Promise<void> {
    dialog = await opens()
    if (!dialog || !control || scope.isEnded) return
    const isAtPointer = peek(on$) === 'pointer'
    const anchor = isAtPointer ? anchorAtPointer(events) : control
    const place = isAtPointer ? ({ mode: 'dropdown', showDropdownArrow: false } as const) : {}
    tell(true)
    try {
      onResult(
        await dialog.open({
          ...place,
          toggleElement: anchor,
          dockableAs: peek(dockableAs$),
          useAsDetails: isDetails() || undefined,
        }),
      )
      if (peek(choosesSeveral$)) expectNextName()
    } catch (reason) {
      if (!isCancel(reason)) throw reason
    } finally {
      dialog = null
      if (isAtPointer) anchor.remove()
      tell(false)
    }
  }

  /** The focus is back on the control, where letters would be shortcuts. */
  function expectNextName(): void {
    const typing = scope.child('next name')
    typing.after(typingPauseMs, () => typing.end())
    // Whoever goes on to something else by then types for that.
    const leave = ({ key = 'Tab' }: Partial<KeyboardEvent>) => /^(Tab|Enter|Arrow)/.test(key) && typing.end()
    for (const type of ['mousedown', 'keydown']) typing.listen(window, type, leave, { capture: true })
    typing.own(
      openByTyping(() => {
        typing.end()
        void Promise.resolve(opening).then(open)
      }),
    )
  }

  function tell(isOpen: boolean): void {
    isOpen$.setValue(isOpen)
    if (!isInMaster) control?.setAttribute('aria-expanded', String(isOpen))
    else if (isOpen) control?.setAttribute('aria-current', 'true')
    else control?.removeAttribute('aria-current')
  }

  function press(event: MouseEvent): void {
    const target = event.target as Element
    // A click made by a key has no way to go.
    const isEndOfDrag = event.type === 'click' && event.detail > 0 && events.didCursorMoveDuringLastClick()
    if (
      event.defaultPrevented ||
      isEndOfDrag ||
      target.closest(`[${marks.ignore}]`) ||
      target.closest(`[${marks.toggle}]`) !== control
    )
      return
    if (event.type === 'contextmenu') event.preventDefault()
    // The second click of a double one would close what the first has opened.
    if (endsDoublePress(event)) return
    if (!dialog) open()
    else if (!isDetails()) close()
  }

  const isDockedAndOpen = () => {
    const { dockMode, isOpen } = dialogs.getDockSettingsForKey(peek(dockableAs$))
    return dockMode !== 'none' && isOpen === true
  }
  const toggles = directive((element: HTMLElement) => {
    control = element
    const listeners = scope.child('control')
    element.setAttribute(marks.toggle, '')
    element.setAttribute('aria-haspopup', 'dialog')
    const on = peek(on$) ?? 'press'
    if (on === 'press') listeners.listen(element, 'click', press)
    if (on === 'press' || (on === 'pointer' && !tavrikIsOnMobile)) listeners.listen(element, 'contextmenu', press)
    const isThereFromStart = isDetails() && peek(isInitialDetails$) && dialogs.isThereEnoughSpaceForMasterAndDetails()
    if (peek(isOpen$) || isDockedAndOpen() || isThereFromStart) open()
    return () => listeners.end()
  })
  scope.own(isOpen$.onChange(isOpen => (isOpen ? open() : close())))
  scope.own(() => {
    // What an action sheet opened stays when the sheet goes.
    if (!control?.closest('.tavrik-ui-action-sheet-window'))
      void dialog?.cancel(reasonsToCloseDialog.toggleButtonDestroyed)
  })

  const isHidden$ = scope.ComputedObservableValue(() => {
    const key = dockableAs$.getValue()
    if (!key || showsWhileDocked$.getValue() || dialogs.getDockSettingsForKey(key).dockMode === 'none') return false
    return dialogs.openDialogContainers$.getValue().some(({ controller }) => controller.dockableAs === key)
  })
  return () => cloneElement(children$.getValue(), { ref: toggles, hidden: isHidden$.getValue() })
}) as <Result>(props: DialogToggleProps<Result>) => VNode

/** A place without a size, just below the pointer. */
function anchorAtPointer({ clientX$, clientY$ }: Services['TavrikGlobalEventService']): HTMLElement {
  const anchor = document.createElement('div')
  anchor.style.cssText = `position: fixed; left: ${peek(clientX$) ?? 0}px; top: ${(peek(clientY$) ?? 0) - 10}px`
  document.body.append(anchor)
  return anchor
}
