/**
 * What makes open dialogs ask their pages to close, besides their own buttons: keys, clicks elsewhere, another screen.
 */
import {
  device,
  endsDoublePress,
  findService,
  type Injector,
  isAtLastPress,
  peek,
  type Scope,
  type Stop,
} from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { holdBackButton } from './back-button'
import type { DialogContainer } from './container'
import { keepFocusInside, moveAmongRows } from './focus'

/** Screens below a floating dialog hear no keys but those that work everywhere. */
export function listenForKeys(container: DialogContainer): void {
  const { scope, pages, mode$, element, dialogConfig } = container
  const events = scope.service('TavrikGlobalEventService')
  const dialogs = scope.service('TavrikUiDialogService')
  const { isGlobalShortcut, isUndo, isRedo } = scope.service('ShortcutService')
  const name = `tavrik-ui-dialog-${dialogConfig.id}`
  const leave = (reasonToClose: string) => {
    const top = peek(pages.topDialog$)
    if (top) void pages.cancel(top, reasonToClose)
  }
  /** It waits for its answer: what it asks about must not change behind it. */
  const isQuestion = () => peek(mode$) === 'alert'
  const takeOrGiveBack = () => {
    if (container.isFloating)
      events.requestExclusiveKeyListenerAccess(
        name,
        event => !container.isOver && (isQuestion() || !(event instanceof KeyboardEvent && isGlobalShortcut(event))),
      )
    else events.releaseExclusiveKeyListenerAccess(name)
  }
  scope.own(mode$.stream(takeOrGiveBack))
  container.takeKeys = takeOrGiveBack
  scope.own(() => events.releaseExclusiveKeyListenerAccess(name))

  scope.listen<KeyboardEvent>(window, 'keydown', event => {
    if (event.defaultPrevented) return
    // Whoever holds the keyboard, such as a field: where Tab leads, the dialog decides.
    if (event.key === 'Tab' && dialogs.isDialogContainerOnTopOfTheStack(container)) keepFocusInside(element, event)
    if (!events.hasKeyListenerAccess(name, event)) return
    // The browser would change what was typed last, in a field behind the dialog.
    if (isUndo(event) || isRedo(event)) event.preventDefault()
    if (peek(mode$) === 'dropdown' && moveAmongRows(element, event)) event.preventDefault()
    // A key that is held down closes one dialog, not all below it, and answers no question that it has just opened.
    if (event.repeat) return
    if (events.isEscapeKey(event)) {
      event.preventDefault()
      leave(reasonsToCloseDialog.escKeyPress)
    }
    if (!device.isPhone && events.isEnterKey(event)) submitByEnter(container, event)
  })
}

/** To the page below, and from the first one out. The phone app tells of the button itself. */
export function followBackButton(container: DialogContainer): void {
  const { scope, pages } = container
  const isFront = () => container.isFloating && !container.isOver
  const goBack = () => {
    const wasFront = isFront()
    if (wasFront) void pages.goBack()
    return wasFront
  }
  scope.own(scope.service('TavrikGlobalEventService').registerAndroidBackbuttonHandler(goBack))

  const isInBrowser = device.isPhone && !scope.service('DeviceShell')
  if (isInBrowser && isFront())
    holdBackButton(scope, async () => {
      await pages.goBack()
      return isFront()
    })
}

function submitByEnter({ pages, box }: DialogContainer, event: KeyboardEvent): void {
  const top = peek(pages.topDialog$)
  const submitOnEnter = top?.options.submitOnEnter
  const isWanted = typeof submitOnEnter === 'function' ? submitOnEnter({ event }) : submitOnEnter
  if (!top) return
  const target = event.target as Element
  const withCtrl = event.ctrlKey || event.metaKey
  if (!isWanted) {
    // Whatever can be saved has a button for it in its head.
    const save = withCtrl && box?.querySelector<HTMLElement>('.tavrik-ui-dialog__header .ui-button--primary')
    if (!save) return
    event.preventDefault()
    save.click()
    return
  }
  // On a button Enter presses that button: it may be the one that says "Keep it". Ctrl Enter means the form around it, and so
  // does Enter on what is chosen already.
  const isOnButton = target.closest('button:not([data-enter-submits])')
  if (target.closest('a[href]') || (isOnButton && !(withCtrl && top.options.isForm))) return
  // In a text it begins the next line.
  if (target.matches('textarea') && !withCtrl) return
  event.preventDefault()
  void pages.submit(top, reasonsToCloseDialog.submitShortcut)
}

const keepsDialogsOpen = (path: readonly EventTarget[]) =>
  path.some(element => element instanceof Element && element.hasAttribute('keep-dialogs-open-on-click'))

/**
 * A click outside asks the front dialog only, and those inside the page that want it. One that comes at once was meant for
 * what stood there before; but whoever has pressed the wrong cell presses the right one as quickly.
 */
export function closeOnClickOutside(scope: Scope, getOpen: () => readonly DialogContainer[]): void {
  let pressed: readonly EventTarget[] = []
  let isElsewhere = false
  const inCapture = { capture: true }
  scope.listen<MouseEvent>(
    document,
    'mousedown',
    event => {
      pressed = event.composedPath()
      isElsewhere = !isAtLastPress(event)
    },
    inCapture,
  )
  // Before the clicked element hears of it: that may open the next dialog.
  scope.listen<MouseEvent>(
    document,
    'click',
    event => {
      const isOther = isElsewhere
      isElsewhere = false
      const comesTooEarly = ({ pages, dialogConfig }: DialogContainer) =>
        pages.isYoung && !(isOther && dialogConfig.options.mode === 'dropdown')
      // The second click of a double one was meant for what the first has closed, not for the dialog below.
      if (endsDoublePress(event)) return
      const path = event.composedPath()
      if (keepsDialogsOpen(path)) return
      const open = getOpen()
      const front = open.findLast(({ isFloating }) => isFloating)
      for (const container of open) {
        const { box, pages, base } = container
        // Selecting text may end outside of the dialog in which it began.
        if (comesTooEarly(container) || !box || path.includes(box) || pressed.includes(box)) continue
        if (container === front ? !isOnToggle(container, path) : closesInsidePage(container, event))
          void pages.cancel(base, reasonsToCloseDialog.clickOutside, event)
      }
    },
    inCapture,
  )
}

/** A right click is no click. The menu that it opens takes the place of the one that is open. */
export function closeOnRightClickOutside(scope: Scope, getOpen: () => readonly DialogContainer[]): void {
  const close = (event: Event): void => {
    const path = event.composedPath()
    const front = getOpen().findLast(({ isFloating }) => isFloating)
    if (!front?.box || front.pages.isYoung || front.dialogConfig.options.mode !== 'dropdown') return
    if (keepsDialogsOpen(path)) return
    if (!path.includes(front.box) && !isOnToggle(front, path))
      void front.pages.cancel(front.base, reasonsToCloseDialog.clickOutside)
  }
  // Before the pressed element hears of it, as with clicks.
  scope.listen(document, 'contextmenu', close, { capture: true })
}

/** There the toggle closes its dropdown itself. */
const isOnToggle = ({ dialogConfig: { options } }: DialogContainer, path: readonly EventTarget[]) =>
  options.mode === 'dropdown' && options.toggleElement instanceof Element && path.includes(options.toggleElement)

function closesInsidePage(container: DialogContainer, event: Event): boolean {
  if (container.isFloating) return false
  const { shouldCloseOnClickOutsideInInlineMode: shouldClose } = container.dialogConfig.options
  return typeof shouldClose === 'function' ? shouldClose({ event }) : shouldClose
}

/**
 * Leaves those alone that the new screen opens while it comes. Another view of the same list is no new screen: what stands
 * beside it stays, and only what would hide it goes.
 */
export function closeOnNavigation(scope: Scope, injector: Injector, getOpen: () => readonly DialogContainer[]): void {
  const close = ({ base, pages }: DialogContainer) => {
    if (base.options.shouldCloseOnStateChange()) void pages.cancel(base, reasonsToCloseDialog.stateChange)
  }
  const stop = findService(injector, 'TavrikRouter')?.transitionService.onStart({}, transition => {
    const open = getOpen()
    const { v: view } = transition.params('to')
    const isOtherView = Boolean(view) && view !== transition.params('from').v
    const goesAway = ({ isFloating, docked$ }: DialogContainer) =>
      transition.dynamic() ? isFloating && isOtherView : isFloating || peek(docked$)
    transition.promise.then(
      () => open.filter(goesAway).forEach(close),
      () => {},
    )
  })
  if (stop) scope.own(stop as Stop)
}

/**
 * For a dialog that somebody asks for by a press, and that is long in coming. Answers whether they have gone to another
 * screen by a later press: there it would take the focus, and what is typed. What nobody asked for, such as a failure,
 * always comes.
 */
export function followLeaving(scope: Scope, injector: Injector): () => () => boolean {
  let presses = 0
  let isPressing = false
  /** The press that led to the present screen. */
  let leavingPress = 0
  const notePress = () => {
    presses++
    isPressing = true
    // After all that hear of it.
    setTimeout(() => (isPressing = false))
  }
  for (const type of ['click', 'keydown', 'popstate']) scope.listen(window, type, notePress, { capture: true })
  const stop = findService(injector, 'TavrikRouter')?.transitionService.onStart({}, transition => {
    if (!transition.dynamic()) leavingPress = presses
  })
  if (stop) scope.own(stop as Stop)
  return () => {
    const press = isPressing ? presses : Infinity
    return () => leavingPress > press
  }
}
