/**
 * The pages of one open dialog, and how they close.
 *
 * Closing is a conversation: somebody asks with a reason, and the page's close handler decides. Knows nothing of the
 * screen. Always true: one close handler is asked at a time, and a page that is closed hears nothing more.
 */
import { isHasty, type Observable, ObservableValue, peek, type Scope, type Stop } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import type { OpenDialog } from './open-dialog'

type Verb = 'submit' | 'cancel'
export type PageTransition = 'to-next-page' | 'to-previous-page'

export class DialogPages {
  readonly allDialogs$: Observable<readonly OpenDialog[]>
  /** Stays beside the other pages. */
  readonly masterDialog$: Observable<OpenDialog | undefined>
  /** Lie on each other: the last one is on show. */
  readonly detailsDialogs$: Observable<readonly OpenDialog[]>
  readonly currentDialog$: Observable<OpenDialog | undefined>
  readonly previousDialog$: Observable<OpenDialog | undefined>
  readonly topDialog$: Observable<OpenDialog | undefined>
  readonly transition$ = ObservableValue<PageTransition | undefined>(undefined)
  /** What a close handler is being asked about. */
  readonly inProgress$ = ObservableValue<Verb | undefined>(undefined)

  readonly #scope: Scope
  readonly #all$: ObservableValue<readonly OpenDialog[]>
  readonly #onLastClosed: (closed: readonly OpenDialog[], reasonToClose?: string) => void
  readonly #beganAt = performance.now()
  #asked: OpenDialog | undefined
  #sweep: Stop | undefined

  constructor(
    scope: Scope,
    base: OpenDialog,
    onLastClosed: (closed: readonly OpenDialog[], reasonToClose?: string) => void,
  ) {
    this.#scope = scope
    this.#onLastClosed = onLastClosed
    this.#all$ = ObservableValue<readonly OpenDialog[]>([base])
    this.allDialogs$ = this.#all$.readOnly()
    this.masterDialog$ = scope.ComputedObservableValue([this.#all$], masterOf)
    this.detailsDialogs$ = scope.ComputedObservableValue([this.#all$], all => (masterOf(all) ? all.slice(1) : all))
    this.currentDialog$ = scope.ComputedObservableValue([this.detailsDialogs$], pages => pages.at(-1))
    this.previousDialog$ = scope.ComputedObservableValue([this.detailsDialogs$], pages => pages.at(-2))
    this.topDialog$ = scope.ComputedObservableValue([this.#all$], all => all.at(-1))
  }

  /** Pages that join until then do not slide in, and clicks outside belong to what opened the dialog. */
  get isYoung(): boolean {
    return isHasty(this.#beganAt)
  }

  async join(dialog: OpenDialog): Promise<void> {
    const master = peek(this.masterDialog$)
    if (dialog.options.useAsMaster && !master) return this.#all$.setValue([dialog, ...peek(this.#all$)])
    if (dialog.options.useAsDetails && master) {
      await this.#cancelAll(peek(this.detailsDialogs$), reasonsToCloseDialog.replacedDetailsDialogs)
      this.transition$.setValue(undefined)
    } else if (!this.isYoung) {
      this.transition$.setValue('to-next-page')
    }
    this.#all$.setValue([...this.#open, dialog])
  }

  /** Puts a new dialog in the place of all others. */
  async replaceAll(dialog: OpenDialog): Promise<void> {
    const others = peek(this.#all$)
    this.#all$.setValue([dialog, ...others])
    await this.#cancelAll(others, 'recycle')
    this.transition$.setValue(undefined)
    this.#all$.setValue(this.#open)
  }

  get #open(): readonly OpenDialog[] {
    return peek(this.#all$).filter(dialog => !dialog.isClosed)
  }

  submit = (dialog: OpenDialog, reasonToClose?: string): Promise<void> => this.#request(dialog, 'submit', reasonToClose)
  /** `press` is the click elsewhere that asks for it. */
  cancel = (dialog: OpenDialog, reasonToClose?: string, press?: Event): Promise<void> =>
    this.#request(dialog, 'cancel', reasonToClose, press)

  /** To the page below, or out of the dialog. */
  goBack(): Promise<void> {
    const top = peek(this.topDialog$)
    if (!top) return Promise.resolve()
    return this.#request(top, peek(this.previousDialog$) ? 'submit' : 'cancel', reasonsToCloseDialog.backButtonClicked)
  }

  /** Answers with this result, without asking the page itself. */
  async finish(dialog: OpenDialog, result: unknown): Promise<void> {
    const reasonToClose = reasonsToCloseDialog.submitButtonClicked
    if (await this.#cancelAll(this.#above(dialog), reasonToClose))
      this.#close(dialog, () => this.#resolve(dialog, result, 'submit'), reasonToClose)
  }

  /** Closes the page that is being submitted: what it waits for comes later, without it. */
  leaveSubmitted(): void {
    const asked = this.#asked
    if (asked && peek(this.inProgress$) === 'submit')
      this.#close(asked, () => asked.reject(reasonsToCloseDialog.cancelButtonClicked))
  }

  /** The pages above go first. One that stays open, such as over unsaved changes, keeps those below it. */
  async #request(dialog: OpenDialog, verb: Verb, reasonToClose?: string, press?: Event): Promise<void> {
    if (dialog.isClosed || peek(this.inProgress$)) return
    const above = this.#above(dialog)
    // The first is asked at once, so that a second request finds it being asked.
    if (above.length && !(await this.#cancelAll(above, reasonToClose))) return
    await this.#ask(dialog, verb, reasonToClose, press)
  }

  #above(dialog: OpenDialog): readonly OpenDialog[] {
    const all = peek(this.#all$)
    return all.slice(all.indexOf(dialog) + 1)
  }

  /** False if one of them stayed open. */
  async #cancelAll(dialogs: readonly OpenDialog[], reasonToClose?: string): Promise<boolean> {
    for (const dialog of dialogs.toReversed()) {
      await this.#ask(dialog, 'cancel', reasonToClose)
      if (!dialog.isClosed) return false
    }
    return true
  }

  async #ask(dialog: OpenDialog, verb: Verb, reasonToClose?: string, press?: Event): Promise<void> {
    if (dialog.isClosed) return
    this.#asked = dialog
    this.inProgress$.setValue(verb)
    try {
      await dialog.closeHandler({
        reasonToClose,
        isSubmit: verb === 'submit',
        isCancel: verb === 'cancel',
        holdPress() {
          press?.preventDefault()
          press?.stopPropagation()
        },
        resolve: result => this.#close(dialog, () => this.#resolve(dialog, result, verb), reasonToClose),
        reject: value => this.#close(dialog, () => dialog.reject(value ?? reasonToClose), reasonToClose),
      })
    } finally {
      if (!dialog.isClosed) this.inProgress$.setValue(undefined)
    }
  }

  #close(dialog: OpenDialog, settle: () => void, reasonToClose?: string): void {
    if (dialog.isClosed) return
    // Whoever waits for the result may want to close another page with it: by then this one is not in progress any
    // more.
    if (this.#asked === dialog) this.inProgress$.setValue(undefined)
    settle()
    this.#sweep ??= this.#scope.after(0, () => this.#takeAwayClosed(reasonToClose))
  }

  #resolve(dialog: OpenDialog, result: unknown, verb: Verb): void {
    dialog.resolve(result)
    if (verb === 'cancel' || !dialog.options.isWizard) return
    for (const earlier of peek(this.#all$).toReversed()) earlier.resolve(result)
  }

  /** Runs after everybody who waited for a result has had a turn: what closed together goes together. */
  #takeAwayClosed(reasonToClose?: string): void {
    const all = peek(this.#all$)
    const [master, ...details] = all
    const isMasterAlone = masterOf(all) && details.length > 0 && details.every(page => page.isClosed)
    if (master && isMasterAlone && !peek(this.inProgress$)) void this.#ask(master, 'cancel', reasonToClose)
    this.#sweep = undefined

    const open = this.#open
    if (!open.length) this.#onLastClosed(all, reasonToClose)
    if (!open.length || open.length === all.length) return
    if (open.at(-1) !== all.at(-1)) this.transition$.setValue('to-previous-page')
    this.#all$.setValue(open)
  }
}

const masterOf = (all: readonly OpenDialog[]) => (all[0]?.options.useAsMaster ? all[0] : undefined)
