/** One opening of a dialog: its options with every default filled in, and the promise of its result. */
import { ObservableValue } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { ValidationError } from '#shared/utils/validate'
import type { AnyDialog, CloseHandler, DialogOptions } from './dialog'

const nothing = () => {}
const defaults = {
  title: '',
  mode: 'modal',
  showHeader: true,
  submitOnEnter: false,
  isWizard: false,
  coverUpToggleElement: false,
  showDropdownArrow: true,
  maxHeightInDropdownMode: 500,
  maxWidthInDropdownMode: null,
  shouldCloseOnClickOutsideInInlineMode: false,
  useAsMaster: false,
  useAsDetails: false,
  preferredDockMode: 'innerRight',
  alwaysDocked: false,
  shouldCloseOnStateChange: () => true,
  isStillWanted: () => true,
  swipeToDismiss: true,
  windowClassNames: [],
  dialogClassNames: [],
  onToggle: nothing,
  onBeforeDestroy: nothing,
  onClosingAnimationComplete: nothing,
} satisfies DialogOptions

export type FilledOptions = DialogOptions &
  Required<Pick<DialogOptions, keyof typeof defaults | 'isForm' | 'bringsField' | 'containerKey'>>

/** The first that gives an option decides. */
export function fillOptions(...given: readonly (DialogOptions | undefined)[]): FilledOptions {
  const named = given
    .toReversed()
    .map(options => Object.fromEntries(Object.entries(options ?? {}).filter(([, value]) => value !== undefined)))
  const options: DialogOptions = Object.assign({}, defaults, ...named)
  options.isForm ??= options.mode === 'modal'
  options.bringsField ??= options.isForm
  options.containerKey ??= `tavrik-dialog-${newNumber()}`
  for (const [mode, name] of needed) {
    if (options.mode === mode && options[name] === undefined)
      throw new ValidationError(`${name} did not pass custom check: a dialog in the mode ${mode} needs it`)
  }
  return options as FilledOptions
}
const needed = [
  ['dropdown', 'toggleElement'],
  ['inline', 'inlineContainer'],
] as const

let last = 0
const newNumber = () => ++last

export class OpenDialog {
  readonly id = `${newNumber()}`
  readonly Page: AnyDialog
  readonly input: object
  readonly options: FilledOptions
  readonly isHeaderVisible$: ObservableValue<boolean>
  /** Content has gone under the head, which then casts a shadow. */
  readonly isScrolled$ = ObservableValue(false)
  readonly result: Promise<unknown>
  /** Pressing its toggle again is no answer: null would be taken for "no colour". */
  closeHandler: CloseHandler<unknown> = ({ isSubmit, reasonToClose, resolve, reject }) =>
    isSubmit && reasonToClose !== reasonsToCloseDialog.toggleButtonClicked ? resolve(null) : reject()
  /** What had the focus before this one took it. */
  focusedBefore: HTMLElement | null = null
  #settle: { resolve(result: unknown): void; reject(value: unknown): void } | undefined

  constructor(Page: AnyDialog, input: object, options: FilledOptions) {
    this.Page = Page
    this.input = input
    this.options = options
    this.isHeaderVisible$ = ObservableValue(options.showHeader)
    this.result = new Promise((resolve, reject) => {
      this.#settle = { resolve, reject }
    })
    // Who only opens a dialog need not care how it ends.
    this.result.catch(nothing)
  }

  get isClosed(): boolean {
    return !this.#settle
  }

  resolve(result: unknown): void {
    this.#settle?.resolve(result)
    this.#settle = undefined
  }

  reject(value: unknown): void {
    this.#settle?.reject(value)
    this.#settle = undefined
  }
}
