/**
 * What an open dialog lives in. It stands in front of the page, inside an element of it or in a dock column, and goes
 * when the last page is closed; when that is, the pages decide among themselves.
 */
import { delay } from 'es-toolkit'
import {
  defineContext,
  type Observable,
  ObservableValue,
  Portals,
  PortalsContext,
  peek,
  type Scope,
  type Services,
} from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import type { DockSettings } from '../dock/dock-settings'
import type { DialogMode } from './dialog'
import { focusedByUser, isKeyboardOpen, returnFocus } from './focus'
import type { OpenDialog } from './open-dialog'
import { DialogPages } from './pages'

export const DialogContainerContext = defineContext<DialogContainer>('dialog container')

/** After these a docked dialog stays closed. After all others, such as a navigation, it comes back with its toggle. */
const reasonsOfPeople: readonly unknown[] = [
  reasonsToCloseDialog.submitButtonClicked,
  reasonsToCloseDialog.submitShortcut,
  reasonsToCloseDialog.cancelButtonClicked,
  reasonsToCloseDialog.clickOutside,
  reasonsToCloseDialog.escKeyPress,
  reasonsToCloseDialog.toggleButtonClicked,
]

/** In milliseconds: the way out lasts at most that long, and begins when a phone's keyboard is gone. */
/** Beside a list of pages only the page: the list has what is hardly meant next. */
const surroundings = '.tavrik-ui-dialog--master-details .tavrik-ui-dialog__page, .tavrik-ui-dialog'
const maxLeaveMs = 500
const keyboardTime = 300

export class DialogContainer {
  readonly element: HTMLElement = document.createElement('tavrik-ui-dialog')
  readonly scope: Scope
  readonly pages: DialogPages
  /** What it was made for. Its options decide about the place, also when another dialog has become the first page. */
  readonly dialogConfig: OpenDialog
  readonly mode$: Observable<DialogMode>
  readonly dockSettings$: Observable<DockSettings>
  readonly docked$: Observable<boolean>
  readonly isLeaving$ = ObservableValue(false)

  /** From the dialog that had them. Set by whoever listens for them. */
  takeKeys = () => {}

  readonly #events: Services['TavrikGlobalEventService']
  readonly #dialogs: Services['TavrikUiDialogService']
  readonly #mode$: ObservableValue<DialogMode>
  readonly #dock$ = ObservableValue<DockSettings>({ dockMode: 'none', sortOrder: 0 })
  /** Each dialog that was the first page at some time is told of the end. */
  readonly #bases = new Set<OpenDialog>()
  #deregister = () => {}
  /** The dialog from which this one was opened. */
  readonly #around: HTMLElement | null | undefined

  constructor(base: OpenDialog, scope: Scope) {
    this.scope = scope
    this.dialogConfig = base
    this.#events = scope.service('TavrikGlobalEventService')
    this.#dialogs = scope.service('TavrikUiDialogService')
    this.#mode$ = ObservableValue(base.options.mode)
    this.mode$ = this.#mode$.readOnly()
    this.dockSettings$ = this.#dock$.readOnly()
    this.docked$ = scope.ComputedObservableValue([this.#dock$], ({ dockMode }) => dockMode !== 'none')
    this.pages = new DialogPages(scope, base, (closed, reasonToClose) => void this.#leave(closed, reasonToClose))

    scope.own(() => this.element.remove())
    scope.offer(DialogContainerContext, this)
    // Two open dialogs never show each other's buttons.
    scope.offer(PortalsContext, new Portals())
    base.focusedBefore = focusedByUser()
    this.#around = (base.focusedBefore ?? base.options.toggleElement)?.closest<HTMLElement>(surroundings)
    this.#register(base)
    this.#place()
    if (this.isFloating) base.focusedBefore?.blur()
  }

  get base(): OpenDialog {
    return peek(this.pages.allDialogs$)[0] ?? this.dialogConfig
  }

  /** Neither docked nor part of a screen. */
  get isFloating(): boolean {
    return peek(this.#mode$) !== 'inline'
  }

  /** It is on its way out, and nobody can join it any more. */
  get isOver(): boolean {
    return peek(this.pages.allDialogs$).every(dialog => dialog.isClosed)
  }

  /** The visible part. What lies around it covers the page, or takes no room. */
  get box(): HTMLElement | null {
    return this.element.querySelector('.tavrik-ui-dialog')
  }

  get dockableAs(): string | undefined {
    return this.dialogConfig.options.dockableAs
  }

  /** To what had it before this opened. */
  returnFocus(): void {
    returnFocus(this.element, this.base.focusedBefore ?? this.dialogConfig.options.toggleElement, this.#around)
  }

  async join(dialog: OpenDialog): Promise<void> {
    this.#takeFocus(dialog)
    await this.pages.join(dialog)
    this.#bases.add(this.base)
  }

  /** Takes a dialog of the same kind in the place of the present one, and comes to the front again. */
  async recycle(dialog: OpenDialog): Promise<void> {
    this.#takeFocus(dialog)
    await this.pages.replaceAll(dialog)
    this.#register(dialog)
  }

  /** Before all others, as it is, with all that people have typed into it. */
  comeToFront(): void {
    if (!this.isFloating || this.#dialogs.isDialogContainerOnTopOfTheStack(this)) return
    this.#takeFocus(this.base)
    this.#moveBehind(null)
    this.#register(this.base)
    this.takeKeys()
  }

  #takeFocus(dialog: OpenDialog): void {
    dialog.focusedBefore = focusedByUser()
    if (this.element.contains(dialog.focusedBefore)) dialog.focusedBefore?.blur()
  }

  #register(base: OpenDialog): void {
    const { containerKey, recyclableAs } = base.options
    this.#bases.add(base)
    this.#deregister()
    this.#deregister = this.scope.own(
      this.#dialogs.registerDialogContainerController({ id: base.id, containerKey, recyclableAs, controller: this }),
    )
  }

  #place(): void {
    const { mode, inlineContainer } = this.dialogConfig.options
    if (mode === 'inline' && inlineContainer) inlineContainer.append(this.element)
    else this.scope.own(this.#dialogs.streamDockSettingsForKey(this.dockableAs, settings => this.#follow(settings)))
  }

  /** Moves as it is, with all that people have typed into it. Where the page has no such column, it floats. */
  #follow(wanted: DockSettings): void {
    const anchor = this.#dialogs.getAnchorForDockedDialog(wanted)
    const next = anchor ? wanted : floating
    const { dockMode, sortOrder } = peek(this.#dock$)
    const isOtherColumn = next.dockMode !== dockMode
    if (isOtherColumn || next.sortOrder !== sortOrder || !this.element.isConnected) {
      this.#mode$.setValue(anchor ? 'inline' : this.dialogConfig.options.mode)
      this.#moveBehind(anchor)
      this.#dock$.setValue(next)
    }
    if (isOtherColumn) this.#events.triggerResize()
    // From now on it is back whenever its toggle is.
    if (anchor && this.dockableAs && !next.isOpen)
      this.#dialogs.updateDockSettings({ key: this.dockableAs, isOpen: true })
  }

  #moveBehind(anchor: Element | null): void {
    const parent = anchor?.parentElement ?? document.body
    const next = anchor?.nextSibling ?? null
    if (this.element.isConnected) parent.moveBefore(this.element, next)
    else parent.insertBefore(this.element, next)
  }

  async #leave(closed: readonly OpenDialog[], reasonToClose?: string): Promise<void> {
    const { element, dockableAs } = this
    const isInline = peek(this.#mode$) === 'inline'
    const wasKeyboardOpen = isKeyboardOpen()
    this.returnFocus()
    if (wasKeyboardOpen) await delay(keyboardTime)
    this.pages.transition$.setValue(undefined)
    if (!isInline && !this.#events.userPrefersReducedMotion()) {
      this.isLeaving$.setValue(true)
      await this.#events.awaitTransitionEnd({ element, eventFilter: isOfBox, maxTransitionTime: maxLeaveMs })
    }
    for (const { options } of this.#bases) options.onBeforeDestroy()
    this.scope.end()
    for (const { options } of closed) options.onClosingAnimationComplete(reasonToClose)
    if (isInline) this.#events.triggerResize()
    if (dockableAs && reasonsOfPeople.includes(reasonToClose))
      this.#dialogs.updateDockSettings({ key: dockableAs, isOpen: false })
  }
}

const floating: DockSettings = { dockMode: 'none', sortOrder: 0 }
const isOfBox = ({ target }: TransitionEvent) => (target as Element).classList.contains('tavrik-ui-dialog')
