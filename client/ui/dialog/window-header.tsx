/** The head above the pages of a dialog: leaving at the start, the title in the middle, what finishes at the end. */
import type { ComponentChildren } from 'preact'
import { component, device, directive, PortalsContext, type Scope, TavPortalHost, text } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { Button } from '../button/button'
import { DockButtons } from '../dock/dock-buttons'
import { Icon } from '../icons/icon'
import { marksWhenFull } from '../styles/marks-when-full'
import type { DialogContainer } from './container'
import type { OpenDialog } from './open-dialog'

export type HeaderSlot = 'cancel-button' | 'back-button' | 'submit-button' | 'title--master' | 'title--details'
/**
 * Page and head meet by this name: what a page sends to `tavrik-ui-dialog:submit-button` is drawn
 * where the head has its host for `submit-button`.
 */
export const placeOf = (slot: HeaderSlot): string => `tavrik-ui-dialog:${slot}`

/** What the pages on show say about the head. */
export function headerOf({ pages, mode$, docked$ }: DialogContainer, scope: Scope) {
  const portals = scope.find(PortalsContext)
  // Without a portals context no slot counts as filled, and the head falls back to its own buttons
  // and titles.
  const isFilled = (slot: HeaderSlot) => Boolean(portals?.at(placeOf(slot)).getValue().length)
  // What a page puts into the slot goes before the title from its options. A title given as a
  // function is called at each drawing, so it can change while the dialog is open.
  const titleOf = (slot: HeaderSlot, dialog: OpenDialog | undefined): ComponentChildren => {
    const { title } = dialog?.options ?? {}
    return isFilled(slot) ? <TavPortalHost name={placeOf(slot)} /> : typeof title === 'function' ? title() : title
  }
  const title = () => titleOf('title--details', pages.currentDialog$.getValue())
  const masterTitle = () => titleOf('title--master', pages.masterDialog$.getValue())
  /** What a dialog without a head is called, for people who can't see it. */
  const label = () => {
    // The page on show goes before the list beside it. An empty title counts as none: with the
    // title '' and a toggle that has no `ariaLabel` but the text "Edit", the name is "Edit".
    const { title, toggleElement } = (pages.currentDialog$.getValue() ?? pages.masterDialog$.getValue())?.options ?? {}
    return (
      (typeof title === 'function' ? title() : title) ||
      toggleElement?.ariaLabel ||
      toggleElement?.textContent ||
      undefined
    )
  }
  /**
   * Dropdowns go with a click beside them, for which phones leave little room; what is part of a screen goes with the
   * screen.
   */
  const needsCross = () => {
    // Inline dialogs get a cross only while docked, dropdowns only on a phone and with a title,
    // the other modes in any case.
    const mode = mode$.getValue()
    if (mode === 'inline') return docked$.getValue()
    return mode !== 'dropdown' || (device.isPhone && Boolean(title()))
  }
  // A dropdown on a desktop with no title, no page to go back to and no filled button gets no
  // head. As soon as its page fills `submit-button`, the head appears. A page whose
  // `isHeaderVisible$` is false has none, whatever the rest says.
  const isShown$ = scope.ComputedObservableValue(() => {
    const page = pages.currentDialog$.getValue() ?? pages.masterDialog$.getValue()
    const hasContent =
      needsCross() ||
      title() ||
      pages.previousDialog$.getValue() ||
      isFilled('submit-button') ||
      isFilled('cancel-button')
    return Boolean(page?.isHeaderVisible$.getValue() && hasContent)
  })
  // Apart from `isShown$` these are functions, to be called while drawing: a result kept from an
  // earlier call would miss a change of page or mode.
  return { isFilled, title, label, masterTitle, needsCross, isShown$ }
}

interface WindowHeaderProps {
  container: DialogContainer
  header: ReturnType<typeof headerOf>
  titleId: string
}

export const WindowHeader = component<WindowHeaderProps>(
  'tavrikUiDialogWindowHeader',
  ({ container$, header$, titleId$ }) => {
    // Taking these out once is enough, as they read the current state at each call.
    const { isFilled, title, masterTitle, needsCross } = header$.getValue()
    const container = container$.getValue()
    const { pages } = container
    const line = directive(marksWhenFull)
    // Leaving concerns the dialog the container was opened with, whichever of its pages is on
    // show.
    const close = () => void pages.cancel(container.base, reasonsToCloseDialog.cancelButtonClicked)
    // A button brought by the page wins even where no cross is needed. After that the form depends
    // on the room: a bare cross if nothing finishes the dialog, a cross labelled as cancelling
    // beside a list of pages, else cross and word together.
    const leave = () => {
      if (isFilled('cancel-button')) return <TavPortalHost name={placeOf('cancel-button')} />
      if (!needsCross()) return null
      if (!isFilled('submit-button'))
        return <Button kind="quiet" icon="x" label={text('UI.DIALOG.CLOSE')} onPress={close} />
      // Beside the word there is no room for the title over the list of pages.
      if (pages.masterDialog$.getValue())
        return <Button kind="quiet" icon="x" label={text('BUTTONS.CANCEL')} onPress={close} />
      return (
        <Button kind="quiet" onPress={close}>
          <span class="tavrik-ui-dialog__cross">
            <Icon name="x" />
          </span>
          <span class="ui-word">{text('BUTTONS.CANCEL')}</span>
        </Button>
      )
    }
    const goBack = () => {
      if (isFilled('back-button')) return <TavPortalHost name={placeOf('back-button')} />
      return (
        <Button
          kind="quiet"
          icon="chevron-left"
          label={text('UI.DIALOG.BACK')}
          class="tavrik-ui-dialog__back-button"
          onPress={() => void pages.goBack()}
        />
      )
    }

    return () => {
      const hasMaster = Boolean(pages.masterDialog$.getValue())
      // The button for leaving is drawn in one place at most: over the list if there is one, else
      // at the left. Without a list, a page that can go back shows the way back instead of it.
      const canGoBack = Boolean(pages.previousDialog$.getValue())
      return (
        <header ref={line} class="tavrik-ui-dialog__header">
          {hasMaster && (
            <div class="tavrik-ui-dialog__master-header">
              {leave()}
              <h2 class="tavrik-ui-dialog__title">{masterTitle()}</h2>
            </div>
          )}
          <div class="tavrik-ui-dialog__header__left">{canGoBack ? goBack() : !hasMaster && leave()}</div>
          <h2 class="tavrik-ui-dialog__header__center tavrik-ui-dialog__title" id={titleId$.getValue()}>
            {title()}
          </h2>
          <div class="tavrik-ui-dialog__header__right">
            <DockButtons container={container} />
            <TavPortalHost name={placeOf('submit-button')} />
          </div>
        </header>
      )
    }
  },
)
