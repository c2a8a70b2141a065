/**
 * `ToastService`: short notices in a corner of the page, about what has happened or is going on.
 *
 *     ToastService.success(text('LIST.MOVED', { list }), { action: { title: text('BUTTONS.UNDO'), onPress: undo } })
 *     ToastService.error(text('FILE.NOT_UPLOADED', { name }), { message: text('FILE.IS_KEPT'), action: { title:
 * text('BUTTONS.TRY_AGAIN'), onPress: upload } })
 *
 * `create` is for everything else, such as progress that becomes a result. Keeps the list only: `toasts.tsx` draws it.
 */
import { type Needs, type Observable, ObservableValue, peek } from '#client/core'

export type ToastType = '' | 'success' | 'warning' | 'error'
type Press = (event: MouseEvent, toast: Toast) => void

export interface ToastOptions {
  title?: string
  message?: string
  type?: ToastType
  showSpinner?: boolean
  /** At most one toast with this key is there: who creates it again gets the present one as it is. */
  uniqueKey?: string

  /** A press on a button also reaches the toast, and so closes it, unless the button's handler prevents the default. */
  showOkayButton?: boolean
  okayButtonTitle?: string
  onOkayButtonClicked?: Press
  /** Loads the page anew, unless it has a handler. */
  showReloadButton?: boolean
  reloadButtonTitle?: string
  onReloadButtonClicked?: Press
  showLinkButton?: boolean
  linkButtonTitle?: string
  linkText?: string
  onLinkButtonClicked?: Press
  showCustomButton?: boolean
  customButtonTitle?: string
  customButtonText?: string
  /** Stored icon classes. */
  customButtonIcon?: string
  onCustomButtonClicked?: Press
  showDismissButton?: boolean
  /** See `ToastAction.isUndo`. */
  offersUndo?: boolean | undefined
  customDropdown?: { iconClass: string; title: string; options: readonly { text: string; onClick: () => void }[] }

  /** A click anywhere on the toast. Without a handler it closes the toast; false or null ignores it. */
  onClick?: ((event: MouseEvent, options: ToastOptions) => void) | false | null
  /** Asked at every dismissal. The answer false keeps the toast. */
  onClose?: () => unknown
  /** In milliseconds, or as long as a sentence takes to read. Without it the toast stays until somebody closes it. */
  timeout?: number | 'reading'
  renderOnTop?: boolean
}

type Fields = Omit<ToastOptions, 'onClick' | 'timeout' | 'renderOnTop'> & {
  onClick?: ((event: MouseEvent) => void) | undefined
}

/** One toast as it was when it was asked for. Its operations find it in the list, whatever has become of it there. */
export interface Toast extends Readonly<Fields> {
  readonly id: string
  dismiss(): void
  /** Each call starts one more timer, and the first to end counts. */
  setToastTimeout(milliseconds: number): void
  update(changes: Partial<Fields>): void
}

export interface ToastAction {
  title: string
  /** It takes back what the toast speaks of. Such a toast goes as soon as something is undone in another way. */
  isUndo?: boolean
  onPress: () => void
}

export interface ToastService {
  readonly DEFAULT: ''
  readonly SUCCESS: 'success'
  readonly WARNING: 'warning'
  readonly ERROR: 'error'
  readonly toasts$: Observable<readonly Toast[]>
  /** Goes by itself. With an action, such as Undo, it leaves the time to press it. */
  success(title: string, more?: { message?: string; action?: ToastAction; uniqueKey?: string }): Toast
  /**
   * The title says what did not work, the message what is safe and, without an action, what to do now. Stays until it
   * is read, or until its cause is gone.
   */
  error(
    title: string,
    more: { message: string; action?: ToastAction; uniqueKey?: string; isSolved$?: Observable<boolean> },
  ): Toast
  create(options: ToastOptions): Toast
  /** Shows that something is under way until the promise has settled, and settles as it does. */
  createSpinner<T>(promise: Promise<T>, options: ToastOptions): Promise<T>
}

declare module '#client/core' {
  interface Services {
    ToastService: ToastService
  }
}

/** In milliseconds. */
const confirmingTime = 3000
const readingTime = 5000
const decidingTime = 8000
const timeToLeave = 1000

export function makeToastService({ TavrikGlobalEventService }: Needs<'TavrikGlobalEventService'>): ToastService {
  const toasts$ = ObservableValue<readonly Toast[]>([])
  const find = (wanted: (toast: Toast) => boolean) => peek(toasts$).find(wanted)
  let last = 0

  function withOperations(id: string, fields: Fields): Toast {
    return {
      ...fields,
      id,
      dismiss() {
        if (fields.onClose?.() !== false) toasts$.setValue(peek(toasts$).filter(toast => toast.id !== id))
      },
      setToastTimeout(milliseconds) {
        const end = () => (isInUse() ? setTimeout(end, timeToLeave) : close(id))
        setTimeout(end, milliseconds)
      },
      update: changes =>
        toasts$.setValue(
          peek(toasts$).map(toast => (toast.id === id ? withOperations(id, { ...toast, ...changes }) : toast)),
        ),
    }
  }
  const close = (id: string) => find(toast => toast.id === id)?.dismiss()

  function create(options: ToastOptions): Toast {
    const { timeout, renderOnTop, onClick, ...given } = options
    const present = given.uniqueKey && find(({ uniqueKey }) => uniqueKey === given.uniqueKey)
    if (present) return present

    const id = `toast_${++last}`
    const click = (event: MouseEvent) => {
      // A click made by a key has no way to go.
      const isEndOfDrag = event.detail > 0 && TavrikGlobalEventService.didCursorMoveDuringLastClick()
      if (isEndOfDrag || event.defaultPrevented) return
      if (onClick) onClick(event, options)
      else close(id)
    }
    const isClickable = onClick !== false && onClick !== null
    const toast = withOperations(id, { ...given, onClick: isClickable ? click : undefined })
    toasts$.setValue(renderOnTop ? [toast, ...peek(toasts$)] : [...peek(toasts$), toast])
    if (timeout !== undefined) toast.setToastTimeout(timeout === 'reading' ? readingTime : timeout)
    return toast
  }

  return {
    DEFAULT: '',
    SUCCESS: 'success',
    WARNING: 'warning',
    ERROR: 'error',
    toasts$: toasts$.readOnly(),
    success: (title, { action, ...more } = {}) =>
      create({
        type: 'success',
        title,
        ...more,
        ...buttonFor(action),
        timeout: action ? decidingTime : confirmingTime,
      }),
    error(title, { action, isSolved$, ...more }) {
      let stop = () => {}
      const toast = create({ type: 'error', title, ...more, ...buttonFor(action), onClose: () => stop() })
      if (isSolved$) stop = ObservableValue.when(isSolved$, () => close(toast.id))
      return toast
    },
    create,
    async createSpinner(promise, options) {
      const toast = create({ showSpinner: true, onClick: false, ...options })
      try {
        return await promise
      } finally {
        toast.dismiss()
      }
    },
  }
}

const buttonFor = (action: ToastAction | undefined): ToastOptions =>
  action
    ? {
        showCustomButton: true,
        customButtonText: action.title,
        onCustomButtonClicked: action.onPress,
        offersUndo: action.isUndo,
      }
    : {}

/** Time stands still while somebody points at a toast or is there by keyboard: none goes just before it is pressed. */
function isInUse(): boolean {
  // Where nothing can be pointed at, what was tapped last would count for ever.
  const inUse = matchMedia('(hover: hover)').matches
    ? ':is(.ui-toast:hover, .ui-toast :focus-visible)'
    : '.ui-toast :focus-visible'
  return document.querySelector(inUse) !== null
}
