/** Which dialogs are open, and which of them is in front. */
import { type Observable, ObservableValue, peek, type Stop } from '#client/core'
import type { DialogContainer } from './container'

/** One open dialog with all its pages. */
export interface OpenContainer {
  /** Of its first page. */
  readonly id: string
  readonly containerKey: string
  readonly recyclableAs: string | undefined
  readonly controller: DialogContainer
}

export interface DialogRegistry {
  /** In the order in which they were opened; one that is used again comes last again. */
  readonly openDialogContainers$: Observable<readonly OpenContainer[]>
  registerDialogContainerController(container: OpenContainer): Stop
  /** Docked dialogs and those inside a screen are never in front. */
  isDialogContainerOnTopOfTheStack(controller: DialogContainer): boolean
  /** Counts docked ones and those inside a screen too. */
  areThereOpenDialogs(): boolean
  /** Those whose answer has to wait for a connection. */
  leaveSubmittedDialogs(): void
  /** One after the other. Rejects at the first that fails to close, and leaves the rest open. */
  closeAllDialogs(): Promise<void>
  closeDialogByContainerKey(close: { containerKey: string; closeWhenDocked?: boolean }): Promise<void>
}

export function makeDialogRegistry() {
  const containers$ = ObservableValue<readonly OpenContainer[]>([])
  /** Without those that are on their way out. */
  const getOpen = () => peek(containers$).filter(({ controller }) => !controller.isOver)
  const findByKey = (key: string | undefined) => getOpen().find(({ containerKey }) => containerKey === key)?.controller
  const cancel = ({ pages, base }: DialogContainer, operation: string) =>
    pages.cancel(base, `TavrikUiDialogService.${operation}`)

  const registry: DialogRegistry = {
    openDialogContainers$: containers$.readOnly(),
    registerDialogContainerController(container) {
      containers$.setValue([...peek(containers$), container])
      return () => containers$.setValue(peek(containers$).filter(other => other !== container))
    },
    isDialogContainerOnTopOfTheStack: controller =>
      getOpen().findLast(({ controller }) => controller.isFloating)?.controller === controller,
    areThereOpenDialogs: () => containers$.getValue().length > 0,
    leaveSubmittedDialogs() {
      for (const { pages } of getOpen().map(({ controller }) => controller)) pages.leaveSubmitted()
    },
    async closeAllDialogs() {
      for (const { controller } of peek(containers$)) await cancel(controller, 'closeAllDialogs')
    },
    async closeDialogByContainerKey({ containerKey, closeWhenDocked = true }) {
      const controller = findByKey(containerKey)
      if (controller && (closeWhenDocked || !peek(controller.docked$)))
        await cancel(controller, 'closeDialogByContainerKey')
    },
  }
  return { registry, getOpen, findByKey }
}
