/*
 * Asks one question in a small alert dialog and turns the way it is closed into an answer: true,
 * "other", what was typed, or a rejection. The options come in as observables, and the function
 * that draws reads them anew, so words can change while the question is open. Buttons and keys do
 * not settle anything themselves: they submit or cancel with a reason, and the close handler alone
 * decides whether that counts. The field writes to `typed$`, from which the handler takes the
 * answer and `problem$` finds what is wrong with a number.
 */
import './confirm.css'
import { isHasty as isTooSoon, type Observable, ObservableValue, text } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { Button } from '../button/button'
import { defineDialog } from '../dialog/dialog'
import { DialogContent, DialogFooter } from '../dialog/page-parts'
import { Input, type InputProps } from '../input/input'
import { Spinner } from '../load/spinner'
import { classes } from '../styles/classes'
import { lengthOf } from './length-of'

export interface ConfirmOptions {
  title?: string
  /** Follows what changes while the question is open, such as a running time. Counts more than `title`. */
  title$?: Observable<string>
  text?: string
  text$?: Observable<string>
  /** Repeats the verb of the question: "Archive list", not "OK". */
  okButtonText?: string
  okButtonClass?: ButtonClass
  /** Another way to go on. Its answer is "other". */
  otherButtonText?: string
  cancelButtonText?: string
  cancelButtonClass?: ButtonClass
  /**
   * Left out, this counts as true, but `showCancelButton` as false: a bare question has OK alone.
   */
  showOkayButton?: boolean
  showCancelButton?: boolean
  showSpinner?: boolean
  /** To turn it down loses something: then it must be meant. */
  isCancelLoss?: boolean

  /** One line to type, which becomes the answer. */
  showInput?: boolean
  /**
   * With "number" the field is a `NumberInput`, and the answer a number, or '' when the field is
   * empty.
   */
  inputType?: InputProps['type'] | 'number'
  inputPlaceholder?: string
  inputValue?: string | number
  /** Only for numbers. */
  inputMinValue?: number
}
/**
 * Only the danger class changes how a button looks here. Without it OK is primary and Cancel
 * plain.
 */
export type ButtonClass = 'tavrik-button--primary' | 'tavrik-button--danger'

const { clickOutside, stateChange, submitButtonClicked, submitShortcut } = reasonsToCloseDialog
const { cancelButtonClicked, escKeyPress, backButtonClicked } = reasonsToCloseDialog

export const ConfirmDialog = defineDialog<ConfirmOptions, true | string | number>(
  'tavrikUiConfirm',
  { mode: 'alert', size: 'small', showHeader: false, submitOnEnter: true },
  (options, scope, $dialog) => {
    // Read once: the kind of field stays the same for as long as the question is open.
    const isNumber = options.inputType$.getValue() === 'number'
    const typed$ = ObservableValue<string | number | null>(options.inputValue$.getValue() ?? '')
    // Few questions ask for a number: its field comes with the first that does.
    const numbers$ = scope.AsyncComputedObservableValue(
      [],
      async () => (isNumber ? await import('../input/number-input') : undefined),
      undefined,
    )
    // Only a number can have a problem. An empty field holds '' or null and passes, and so does
    // everything until the module of the field is there. With a minimum of 2, a typed 1 is a
    // problem and 12 is none.
    const problem$ = scope.ComputedObservableValue(() => {
      const typed = typed$.getValue()
      return typeof typed === 'number'
        ? numbers$.getValue()?.problemOf(typed, { min: options.inputMinValue$.getValue() })
        : undefined
    })
    // Turned on by the first submit that a problem holds back, so nobody is told off while still
    // typing. From then on the message comes and goes with `problem$`.
    const isProblemShown$ = ObservableValue(false)
    let isOther = false
    const openedAt = performance.now()
    /** Only for an answer that something is lost by. Its button is always meant. */
    function isHasty(reasonToClose?: string): boolean {
      // Enter is held back only before a red button, Escape and back only where `isCancelLoss` is
      // set. Other reasons fall through to false, even right after the opening.
      if (!isTooSoon(openedAt)) return false
      if (reasonToClose === submitShortcut) return options.okButtonClass$.getValue() === danger
      return (
        options.isCancelLoss$.getValue() === true && [escKeyPress, backButtonClicked].some(is => is === reasonToClose)
      )
    }

    // To return without `resolve` or `reject` leaves the question open.
    $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => {
      // A question waits for its answer, whatever happens around it.
      if (reasonToClose === clickOutside || reasonToClose === stateChange || isHasty(reasonToClose)) return
      // Cancel comes first, so that a wrong number keeps nobody from leaving.
      if (!isSubmit) reject()
      else if (problem$.getValue()) isProblemShown$.setValue(true)
      else if (isOther) resolve('other')
      else resolve(options.showInput$.getValue() ? (typed$.getValue() ?? '') : true)
    })

    const drawInput = () => {
      const named = {
        label: options.title$.getValue(),
        placeholder: options.inputPlaceholder$.getValue(),
        autofocus: { onMobile: true, selectText: true },
      }
      if (isNumber) {
        // Nothing is drawn until the module has arrived; `numbers$` then brings the field.
        const { NumberInput } = numbers$.getValue() ?? {}
        return NumberInput && <NumberInput value$={typed$ as ObservableValue<number | null>} {...named} />
      }
      return (
        <Input
          value$={typed$ as ObservableValue<string>}
          type={options.inputType$.getValue() as InputProps['type']}
          {...named}
        />
      )
    }
    const drawButtons = () => {
      const okay =
        (options.showOkayButton$.getValue() ?? true) && (options.okButtonText$.getValue() ?? text('BUTTONS.OK'))
      const cancel =
        options.showCancelButton$.getValue() && (options.cancelButtonText$.getValue() ?? text('BUTTONS.CANCEL'))
      const other = options.otherButtonText$.getValue()
      // "Delete it for all" and "Keep" have 17 + 4 = 21 letters, more than 20, and are stacked;
      // "Delete for ever" and "Keep" have 19 and share a row. Without Cancel it is a row, however
      // long the words are.
      const isLong = cancel && lengthOf(`${okay || ''}${other ?? ''}${cancel}`) > maxRowLength
      const chooseOther = () => {
        // Has to be set before the submit, since the close handler reads it to tell this button
        // from OK.
        isOther = true
        void $dialog.submit(submitButtonClicked)
      }
      return (
        <DialogFooter class={`tavrik-ui-confirm-dialog__footer--${isLong ? 'column' : 'row'}`}>
          {cancel && (
            <Button
              size="l"
              kind={options.cancelButtonClass$.getValue() === danger ? 'danger' : undefined}
              onPress={() => void $dialog.cancel(cancelButtonClicked)}
            >
              {cancel}
            </Button>
          )}
          {other && (
            <Button size="l" onPress={chooseOther}>
              {other}
            </Button>
          )}
          {okay && (
            <Button
              size="l"
              kind={options.okButtonClass$.getValue() === danger ? 'danger' : 'primary'}
              onPress={() => void $dialog.submit(submitButtonClicked)}
            >
              {okay}
            </Button>
          )}
        </DialogFooter>
      )
    }
    // The text steps back as secondary only where a title stands above it.
    return () => {
      const title = options.title$.getValue()
      const question = options.text$.getValue()
      const isWaiting = options.showSpinner$.getValue()
      return (
        <>
          <DialogContent class="tavrik-ui-confirm-dialog">
            {(title || isWaiting) && (
              <h2 class="tavrik-ui-confirm-dialog__title">
                {isWaiting && <Spinner />}
                {title}
              </h2>
            )}
            {question && <p class={classes('tavrik-ui-confirm-dialog__text', title && 'ui-secondary')}>{question}</p>}
            {options.showInput$.getValue() && drawInput()}
            {isProblemShown$.getValue() && problem$.getValue() && (
              <span class="ui-field__error" role="alert">
                {problem$.getValue()}
              </span>
            )}
          </DialogContent>
          {drawButtons()}
        </>
      )
    }
  },
)

/**
 * Stands below the dialog that uses it, which works because it is read inside functions only. Read
 * while the module loads, it would throw.
 */
const danger: ButtonClass = 'tavrik-button--danger'

/** Labels that are longer together stand on top of each other. */
const maxRowLength = 20
