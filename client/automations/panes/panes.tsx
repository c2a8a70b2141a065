/**
 * Dialogs that stand side by side in one window, each with its own head: the automations, one of them, a step of it.
 *
 *     const chosen = await beside.open(next => dialogs.createDialog('AutomationActionDialog', { …, beside: next }))
 *
 * Where there is no room, the next one is a further page of the same window, and the way back leads to the one before.
 * Always true: whoever wants to close a dialog asks those first that were opened from it.
 */
import './panes.css'
import { delay } from 'es-toolkit'
import {
  component,
  device,
  directive,
  isCancel,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  TavRepeat,
} from '#client/core'
import { type Dialog, type DialogComponent, type DialogHandle, type DialogName, dialogAround } from '#client/ui'

export interface NextPane {
  /** Whether the dialog is a pane, and has to bring its own way out. */
  readonly isPane: boolean
  /** What stands there already is asked to close. If it stays, the answer is that of somebody who cancelled. */
  open<Result>(make: (next: NextPane | undefined) => Dialog<Result>): Promise<Result>
  /** Asks what was opened from here to end. False when something stays open, such as over unsaved changes. */
  finishNext(verb: 'submit' | 'cancel', reasonToClose?: string): Promise<boolean>
}
export interface InPane {
  /** Given by the window around the panes only. */
  beside?: NextPane
}
type AnyHandle = DialogHandle<unknown>

/** In pixels: an automation and one of its steps. */
const minWidthPx = 1000
const hasRoom = (scope: Scope) => !device.isPhone && peek(scope.service('DimensionsService').app$).width >= minWidthPx

/** Where a page opens the next one: its pane's neighbour, or a further page. */
export function besideOf(scope: Scope, $dialog: object, given: NextPane | undefined): NextPane {
  const { containerKey } = $dialog as AnyHandle
  return (
    given ?? {
      isPane: false,
      open: make => make(undefined).open(hasRoom(scope) ? undefined : { containerKey, size: 'medium' }),
      finishNext: async () => true,
    }
  )
}

interface Pane {
  key: number
  make: () => Dialog<unknown>
  dialog?: Dialog<unknown>
  settle(ending: Promise<unknown>): void
}
let count = 0

/** The window. It ends with its first pane, and has the result of that. */
const Panes = component<{ first: (beside: NextPane) => Dialog<unknown> }>('tavrikPanes', ({ first }, scope) => {
  const $dialog = dialogAround(scope) as AnyHandle
  const { clickOutside, escKeyPress, stateChange, replacedDetailsDialogs } = $dialog.reasonsToClose
  const panes$ = ObservableValue<readonly Pane[]>([])

  /** The last one goes first. */
  async function finishFrom(level: number, verb: 'submit' | 'cancel', reasonToClose?: string): Promise<boolean> {
    for (const pane of peek(panes$).slice(level).toReversed()) {
      await pane.dialog?.[verb](reasonToClose)
      // Its end is told a moment after its answer.
      await delay(0)
      if (peek(panes$).includes(pane)) return false
    }
    return true
  }
  async function open<Result>(level: number, make: (beside: NextPane) => Dialog<Result>): Promise<Result> {
    if (!(await finishFrom(level, 'cancel', replacedDetailsDialogs))) throw replacedDetailsDialogs
    return new Promise<Result>((resolve, reject) => {
      const pane: Pane = {
        key: ++count,
        make: () => make(besideAt(level)),
        settle(ending) {
          // Those that were opened from it go with it.
          const leave = () => {
            const at = peek(panes$).indexOf(pane)
            if (at >= 0) panes$.setValue(peek(panes$).slice(0, at))
          }
          ending.finally(leave).then(result => resolve(result as Result), reject)
        },
      }
      panes$.setValue([...peek(panes$), pane])
    })
  }
  const besideAt = (level: number): NextPane => ({
    isPane: true,
    open: make => open(level + 1, make),
    finishNext: (verb, reasonToClose) => finishFrom(level + 1, verb, reasonToClose),
  })

  let isClosing = false
  void open(0, first).then(
    result => $dialog.finish(result),
    reason => {
      if (!isCancel(reason)) console.error('A dialog did not open', reason)
      if (!isClosing) void $dialog.cancel()
    },
  )
  $dialog.setCloseHandler(async ({ reasonToClose, reject }) => {
    const { length } = peek(panes$)
    // A press beside the window is no answer to what stands open in it.
    if (reasonToClose === clickOutside && length > 1) return
    isClosing = true
    const isOver =
      reasonToClose === escKeyPress
        ? await finishFrom(length - 1, 'cancel', escKeyPress)
        : await finishFrom(0, 'cancel', reasonToClose === stateChange ? stateChange : replacedDetailsDialogs)
    isClosing = false
    if (isOver && !peek(panes$).length) reject()
  })

  return () => (
    <div class="tavrik-panes">
      <TavRepeat each$={panes$ as Observable<readonly Pane[]>} by="key">
        {pane$ => <PaneHost pane={peek(pane$)} />}
      </TavRepeat>
    </div>
  )
})

const PaneHost = component<{ pane: Pane }>('tavrikPane', ({ pane$ }, scope) => {
  const pane = peek(pane$)
  const { inlineContainerDestroyed } = (dialogAround(scope) as AnyHandle).reasonsToClose
  scope.own(() => void pane.dialog?.cancel(inlineContainerDestroyed))
  const holds = directive((inlineContainer: HTMLElement) => {
    // Those who use the keyboard go on in what they have opened.
    const takeFocus = () => {
      const find = (selector: string) => inlineContainer.querySelector<HTMLElement>(selector)
      if (!inlineContainer.contains(document.activeElement))
        (find('[autofocus]') ?? find('.tavrik-ui-dialog'))?.focus({ preventScroll: true })
    }
    const onToggle = ({ isOpen }: { isOpen: boolean }) => void (isOpen && !scope.isEnded && scope.after(0, takeFocus))
    pane.dialog = pane.make()
    pane.settle(pane.dialog.open({ mode: 'inline', inlineContainer, onToggle }))
    return undefined
  })
  return () => <section class="tavrik-panes__pane" ref={holds} />
})

interface OpenedProps {
  opened: { name: DialogName; Page: DialogComponent<InPane, unknown> }
  given: InPane
}
const PaneOrWindow = component<OpenedProps>('tavrikPaneOrWindow', ({ opened$, given$ }, scope) => {
  const $dialog = dialogAround(scope) as AnyHandle
  const dialogs = scope.service('TavrikUiDialogService')
  const { name, Page } = peek(opened$)
  const isWindow = peek(dialogs.openDialogContainers$).some(({ id }) => id === $dialog.id)
  if (peek(given$).beside || !isWindow || $dialog.mode !== 'modal' || !hasRoom(scope))
    return () => <Page {...given$.getValue()} />
  $dialog.setHeaderVisibility(false)
  const first = (beside: NextPane) =>
    dialogs.createDialog(name, { ...peek(given$), beside } as never) as Dialog<unknown>
  return () => <Panes first={first} />
})

/** For a dialog that opens others beside it: shown by itself in a large window, it is the first of several panes. */
export const inPanes = <Input extends InPane, Result>(
  name: DialogName,
  Page: DialogComponent<Input, Result>,
): DialogComponent<Input, Result> =>
  Object.assign(
    (given: Input) => <PaneOrWindow opened={{ name, Page: Page as DialogComponent<InPane, unknown> }} given={given} />,
    { options: Page.options },
  )
