/*
 * Puts an open dialog on the screen in three layers: a window around everything, a box with the
 * head and the panes, and a page for each dialog in them. They share one container, whose
 * observables for mode, pages and leaving are read while drawing. Mouse presses meet the window's
 * capture listeners first, then the page's own, so a stray second press can be stopped before a
 * button hears it. Pages take the focus when they come and see to its return when they go.
 */
import './dialog.css'
import {
  component,
  device,
  directive,
  isAtLastPress,
  isTooSoonFor,
  mount,
  ObservableValue,
  peek,
  type Scope,
  TavRepeat,
} from '#client/core'
import { whenComposed } from '../input/autofocus'
import { classes } from '../styles/classes'
import { followBackButton, listenForKeys } from './behaviour'
import { DialogContainer } from './container'
import { followPageHeight } from './details-height'
import { DialogHandleContext } from './dialog'
import { beside } from './dropdown'
import { focusInto, pressable, returnFocus } from './focus'
import { makeHandle } from './handle'
import type { OpenDialog } from './open-dialog'
import { dismissBySwipe } from './swipe-to-dismiss'
import { headerOf, WindowHeader } from './window-header'

export function openContainer(dialog: OpenDialog, scope: Scope): void {
  const container = new DialogContainer(dialog, scope)
  listenForKeys(container)
  followBackButton(container)
  // The window goes into the container's own element and belongs to the given scope.
  mount(scope, container.element, <DialogWindow container={container} />)
}

/** What lies around the box: a veil over the page, or nothing. */
const DialogWindow = component<{ container: DialogContainer }>('tavrikUiDialog', ({ container$ }, scope) => {
  const container = container$.getValue()
  const { pages, mode$, isLeaving$ } = container
  const opens = directive(
    staysAbove(container.dialogConfig),
    dismissBySwipe(container),
    ignoreSlowSecondPress(container, scope),
  )
  return () => {
    const inProgress = pages.inProgress$.getValue()
    return (
      <div
        ref={opens}
        class={classes(
          'tavrik-ui-dialog-window',
          `tavrik-ui-dialog-window--${mode$.getValue()}`,
          ...(pages.currentDialog$.getValue()?.options.windowClassNames ?? []),
          inProgress && `tavrik-ui-dialog-window--${inProgress}-in-progress`,
          isLeaving$.getValue() && 'tavrik-ui-dialog-window--leave',
        )}
      >
        <DialogBox container={container} />
      </div>
    )
  }
})

/** A dropdown of an alert would else lie behind it: each mode has its own level. */
const staysAbove =
  ({ options, focusedBefore }: OpenDialog) =>
  (window: HTMLElement): undefined => {
    // The element that toggles the dialog counts as its opener, or else what had the focus before.
    // If that lies in no dialog window, the level from the stylesheet stays.
    const opener = (options.toggleElement ?? focusedBefore)?.closest('.tavrik-ui-dialog-window')
    // A `zIndex` of "auto" can't be parsed and counts as 0.
    const levelOf = (element: Element) => Number.parseInt(getComputedStyle(element).zIndex, 10) || 0
    // Levels are only raised: an opener at 400 lifts a window at 300 to 400, while one at 200
    // changes nothing.
    if (opener && levelOf(opener) > levelOf(window)) window.style.zIndex = String(levelOf(opener))
  }

/**
 * Whoever slowly presses a cell twice means the cell, not the label or the button that lies over it by then: it would be
 * chosen, and what is typed next would go wherever that leads.
 */
const ignoreSlowSecondPress =
  ({ dialogConfig }: DialogContainer, scope: Scope) =>
  (window: HTMLElement): undefined => {
    if (!dialogConfig.options.coverUpToggleElement) return
    // Taken when the window is attached, as the moment from which a press can be too soon.
    const opened = performance.now()
    let isIgnored = false
    const inCapture = { capture: true }
    const begin = (event: MouseEvent) => {
      // Decided anew at each mousedown and kept for the click that follows. Cancelling the
      // mousedown leaves the focus where it is, but does not hold back the click, so `end` has to
      // stop that as well.
      isIgnored = isAtLastPress(event) && isTooSoonFor('opened', opened, event)
      if (isIgnored) event.preventDefault()
    }
    const end = (event: MouseEvent) => {
      if (!isIgnored) return
      // Used up by one click. Otherwise a button pressed by the keyboard afterwards, which gives a
      // click without a mousedown, would be swallowed too.
      isIgnored = false
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    // In the capture phase the window hears both events before anything inside it, so stopping the
    // click here keeps it from the label or button below.
    scope.listen<MouseEvent>(window, 'mousedown', begin, inCapture)
    scope.listen<MouseEvent>(window, 'click', end, inCapture)
  }

/**
 * Looked up by mode, so a new mode needs an entry here. An inline dialog is a mere region without
 * `aria-modal`, since the page around it stays in use.
 */
const attributes = {
  modal: { role: 'dialog', 'aria-modal': true },
  dropdown: { role: 'dialog', 'aria-modal': true },
  overlay: { role: 'dialog', 'aria-modal': true },
  alert: { role: 'alertdialog', 'aria-modal': true },
  inline: { role: 'region' },
} as const

const DialogBox = component<{ container: DialogContainer }>('tavrikUiDialogBox', ({ container$ }, scope) => {
  const container = container$.getValue()
  const { pages, mode$, dialogConfig } = container
  const header = headerOf(container, scope)
  // Ties the box to the heading in its head. The dialog's id keeps it apart from the titles of
  // other open dialogs.
  const titleId = `tavrik-ui-dialog-title-${dialogConfig.id}`
  // Class names that come with the placing are drawn with the others. Written straight onto the
  // element, they would be lost as soon as drawing sets `class` again.
  const arrow$ = ObservableValue('')
  const opens = directive(beside(container, classNames => arrow$.setValue(classNames)))
  const glides = directive(followPageHeight(container))

  return () => {
    const mode = mode$.getValue()
    const master = pages.masterDialog$.getValue()
    // Size and classes follow the page on show, or the list while no page is open beside it.
    const options = (pages.currentDialog$.getValue() ?? master)?.options
    // The heading exists only while the head is shown, so `aria-labelledby` would point at nothing
    // without it; then the box is named by `aria-label`.
    const isHeaderShown = header.isShown$.getValue()
    const transition = pages.transition$.getValue()
    return (
      <div
        ref={opens}
        {...attributes[mode]}
        {...(isHeaderShown ? { 'aria-labelledby': titleId } : { 'aria-label': header.label() })}
        tabIndex={-1}
        class={classes(
          'tavrik-ui-dialog',
          options?.size && `tavrik-ui-dialog--${options.size}`,
          ...(options?.dialogClassNames ?? []),
          ...(master?.options.dialogClassNames ?? []),
          master && 'tavrik-ui-dialog--master-details',
          !isHeaderShown && 'tavrik-ui-dialog--without-header',
          transition && `tavrik-ui-dialog--transition-${transition}`,
          pages.masterDialog$.getValue()?.isScrolled$.getValue() && 'tavrik-ui-dialog--scrolled-master',
          pages.currentDialog$.getValue()?.isScrolled$.getValue() && 'tavrik-ui-dialog--scrolled-details',
          arrow$.getValue(),
        )}
      >
        {device.isPhone && mode !== 'inline' && mode !== 'overlay' && <span class="tavrik-ui-dialog__grabber" />}
        {isHeaderShown && <WindowHeader container={container} header={header} titleId={titleId} />}
        <div class="tavrik-ui-dialog__master-and-details">
          {master && (
            <div class="tavrik-ui-dialog__master">
              <DialogPage dialog={master} container={container} />
            </div>
          )}
          <div class="tavrik-ui-dialog__details" ref={glides}>
            <TavRepeat each$={pages.detailsDialogs$} by="id">
              {dialog$ => <DialogPage dialog={dialog$.getValue()} container={container} />}
            </TavRepeat>
          </div>
        </div>
      </div>
    )
  }
})

/**
 * Whoever slowly presses a cell twice means the cell. Beside the field that lies over it by then, the press would take the
 * focus away, and what is typed next would go nowhere.
 */
function isOnCoveredToggle({ dialogConfig: { options } }: DialogContainer, event: MouseEvent): boolean {
  // True if nothing pressable lies between the spot that was hit and the page itself, which is
  // `currentTarget` because the listener sits on it.
  const isOnNothing = (event.target as Element).closest(pressable) === event.currentTarget
  // Whoever sets `coverUpToggleElement` must give a `toggleElement` too: the next step measures it
  // without asking.
  if (!options.coverUpToggleElement || !isOnNothing) return false
  const { left, right, top, bottom } = (options.toggleElement as Element).getBoundingClientRect()
  // Both sides are measured from the viewport, edges included. Over a cell from 100 to 200 across
  // and 40 to 60 down, a press at 150, 50 counts and one at 201, 50 does not.
  return event.clientX >= left && event.clientX <= right && event.clientY >= top && event.clientY <= bottom
}

const DialogPage = component<{ dialog: OpenDialog; container: DialogContainer }>(
  'tavrikUiDialogPage',
  ({ dialog$, container$ }, scope) => {
    const dialog = dialog$.getValue()
    const container = container$.getValue()
    const { Page, input, isScrolled$ } = dialog
    const { mode$ } = container
    const { masterDialog$, currentDialog$ } = container.pages
    // Offered before the page is drawn, so that its content can find the handle from the start.
    scope.offer(DialogHandleContext, makeHandle(container, dialog) as never)
    scope.own(() => {
      // Once the whole container is over, no page in it is left to take the focus.
      if (container.isOver) return
      // The page below is drawn after this one has gone. Until then nothing in it would take the focus.
      const below = container.element.querySelector<HTMLElement>(`[dialog-id="${peek(currentDialog$)?.id}"]`)
      if (below) below.inert = false
      // Beside a list the page below is handed over as the place for the focus, not the box, which
      // would include the list.
      returnFocus(container.element, dialog.focusedBefore, peek(masterDialog$) ? below : container.box)
    })

    const opens = directive((page: HTMLElement) => {
      // The controls of the next page come next, not the whole list beside it once more.
      const isBesideMaster = peek(masterDialog$) && container.box?.contains(dialog.focusedBefore ?? null)
      // This holds only if the focus was in the box already, as after a press in the list. A
      // dialog opened from outside starts with the whole box, list included.
      const place = isBesideMaster ? page : container.box
      // An inline dialog is part of a screen and does not draw the focus to itself by appearing.
      if (mode$.getValue() !== 'inline' && place) whenComposed(() => focusInto(place, page, dialog.options.isForm))
      scope.listen<MouseEvent>(page, 'mousedown', event => {
        if (isOnCoveredToggle(container, event)) event.preventDefault()
      })
      return undefined
    })
    const noteScrolling = ({ target, currentTarget }: { target: EventTarget | null; currentTarget: HTMLElement }) => {
      const pane = currentTarget.querySelector('[tavrik-ui-scrollpane]')
      // Scroll events don't bubble, so the page listens in the capture phase and hears of every
      // scrolling element in it. Only its first scroll pane counts, not a long text field, for
      // instance. An offset of 1 still passes for unscrolled, 2 does not.
      if (pane === target) isScrolled$.setValue((pane?.scrollTop ?? 0) > 1)
    }
    return () => {
      // Pages that are covered by another stay in the document and keep what was entered, but are
      // inert, so neither Tab nor a click reaches them.
      const isOnShow = dialog === masterDialog$.getValue() || dialog === currentDialog$.getValue()
      return (
        <div
          ref={opens}
          class="tavrik-ui-dialog__page"
          dialog-id={dialog.id}
          tabIndex={-1}
          inert={!isOnShow}
          onScrollCapture={noteScrolling}
        >
          <Page {...input} />
        </div>
      )
    }
  },
)
