import { ignoreCancel, type Needs, ObservableValue } from '#client/core'

export interface GlobalSearchService {
  /** Set it to open or close the search over everything. */
  isDialogOpen$: ObservableValue<boolean>
  readonly FOCUS_INPUT_EVENT: 'tavrik-global-search-focus-input'
  emitFocusInputEvent(): void
  /**
   * Opens the search. Where it is open already, its text is selected, so that a new one can be typed: it comes before the
   * entry that was opened from it.
   */
  handleShortcut(): void
}

declare module '#client/core' {
  interface Services {
    GlobalSearchService: GlobalSearchService
  }
  interface ApplicationEvents {
    'tavrik-global-search-focus-input': []
  }
}

export function makeGlobalSearchService({
  ApplicationEventBus,
  TavrikUiDialogService,
}: Needs<'ApplicationEventBus' | 'TavrikUiDialogService'>): GlobalSearchService {
  const isDialogOpen$ = ObservableValue(false)
  const FOCUS_INPUT_EVENT = 'tavrik-global-search-focus-input'
  const emitFocusInputEvent = () => ApplicationEventBus.emit(FOCUS_INPUT_EVENT)
  let dialog: ReturnType<typeof openDialog> | undefined

  function openDialog() {
    const opened = TavrikUiDialogService.createDialog('GlobalResourceSearchDialog', {})
    void opened
      .open()
      .catch(ignoreCancel)
      .finally(() => {
        dialog = undefined
        isDialogOpen$.setValue(false)
      })
    return opened
  }
  isDialogOpen$.stream(isOpen => {
    if (isOpen) dialog ??= openDialog()
    else void dialog?.cancel()
  })

  return {
    isDialogOpen$,
    FOCUS_INPUT_EVENT,
    emitFocusInputEvent,
    handleShortcut() {
      if (!isDialogOpen$.getValue()) return isDialogOpen$.setValue(true)
      void dialog?.comeToFront().then(emitFocusInputEvent)
    },
  }
}
