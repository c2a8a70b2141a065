/** `TavrikUiDialogService`: the one way in which anything opens a dialog. */
import {
  findService,
  ignoreCancel,
  isCancel,
  MissingFileError,
  type Needs,
  type Observable,
  ObservableValue,
  peek,
  Scope,
  ServicesContext,
  text,
} from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { TavrikError } from '#shared/errors/errors'
import type { DockSettings } from '../dock/dock-settings'
import { type Docks, makeDocks } from '../dock/docks'
import { holdTyping } from '../input/early-typing'
import { closeOnClickOutside, closeOnNavigation, closeOnRightClickOutside, followLeaving } from './behaviour'
import type { AnyDialog, Dialog, DialogArguments, DialogName, DialogOptions, DialogResultOf } from './dialog'
import { loadDialog } from './dialog-files'
import { fillOptions, OpenDialog } from './open-dialog'
import { type DialogRegistry, makeDialogRegistry } from './registry'
import { openContainer } from './window'

export interface DialogService extends DialogRegistry, Docks {
  /** Opens a dialog and answers with its result, or with nothing when the user left it. Failures are thrown. */
  show<D extends DialogName | AnyDialog>(
    dialog: D,
    ...given: DialogArguments<D>
  ): Promise<DialogResultOf<D> | undefined>
  /** One is on its way: its code, its input or what it needs has to be fetched. */
  readonly isOpening$: Observable<boolean>
  /** Prepares a dialog for somebody else to open, such as a toggle. */
  createDialog<D extends DialogName | AnyDialog>(dialog: D, ...given: DialogArguments<D>): Dialog<DialogResultOf<D>>
  /** What a docked dialog stands behind in its column. */
  getAnchorForDockedDialog(settings: DockSettings): Element | null
  isThereEnoughSpaceForMasterAndDetails(): boolean
}

declare module '#client/core' {
  interface Services {
    TavrikUiDialogService: DialogService
  }
}

type Dependencies = Needs<'Injector' | 'TavrikGlobalEventService' | 'DimensionsService' | 'LocalStorageService'>

type DialogRequest = [dialog: DialogName | AnyDialog, input: unknown, ...options: (DialogOptions | undefined)[]]

export function makeDialogService({
  Injector,
  TavrikGlobalEventService,
  DimensionsService,
  LocalStorageService,
}: Dependencies): DialogService {
  const { registry, getOpen, findByKey } = makeDialogRegistry()
  const getContainers = () => getOpen().map(({ controller }) => controller)
  // Dialogs outlive the screens that open them, so they belong to the page.
  const scope = new Scope('dialogs', findService(Injector, 'PageScope'))
  scope.offer(ServicesContext, Injector)
  closeOnClickOutside(scope, getContainers)
  closeOnRightClickOutside(scope, getContainers)
  closeOnNavigation(scope, Injector, getContainers)
  const watchLeaving = followLeaving(scope, Injector)

  function isThereEnoughSpaceForMasterAndDetails(): boolean {
    const { width, height } = DimensionsService.app$.getValue()
    return width > 650 && height > 500
  }

  /**
   * A second press on what has opened a dropdown closes it, also where the opener is no toggle. One that comes at once
   * belongs to a double click.
   */
  function leaveToOneAt(toggleElement: Element | undefined, Page: AnyDialog): void {
    const present = getContainers().find(
      ({ dialogConfig }) => dialogConfig.Page === Page && dialogConfig.options.toggleElement === toggleElement,
    )
    if (!present) return
    const reason = reasonsToCloseDialog.toggleButtonClicked
    if (!present.pages.isYoung) void present.pages.submit(present.base, reason)
    throw reason
  }

  const opening$ = ObservableValue(0)
  async function open(...given: DialogRequest): Promise<OpenDialog> {
    const typing = holdTyping()
    opening$.setValue(peek(opening$) + 1)
    try {
      const opened = await openNow(typing.isRefused, ...given)
      typing.hasOpened(opened.options.bringsField)
      opened.result.then(typing.end, typing.end)
      return opened
    } catch (error) {
      typing.end()
      throw error
    } finally {
      opening$.setValue(peek(opening$) - 1)
    }
  }

  /** Its code, or the areas, can't be had now, or not in this page. To its caller that is as if the user had left it. */
  function sayWhatIsMissing(error: unknown): Promise<never> {
    const toasts = findService(Injector, 'ToastService')
    const uniqueKey = 'missing-code'
    if (error instanceof MissingFileError)
      toasts?.error(text('TOASTS.MISSING_FILE'), {
        message: text('TOASTS.MISSING_FILE_TEXT'),
        action: { title: text('TOASTS.RELOAD'), onPress: () => location.reload() },
        uniqueKey,
      })
    else if (error instanceof TavrikError && error.key === 'NOT_AVAILABLE_OFFLINE') {
      const isOnline$ = findService(Injector, 'TavrikStore')?.isOnline$
      toasts?.error(text('ERRORS.NOT_AVAILABLE_OFFLINE.NAME'), {
        message: text('ERRORS.NOT_AVAILABLE_OFFLINE.DESCRIPTION'),
        uniqueKey,
        ...(isOnline$ && !peek(isOnline$) && { isSolved$: isOnline$ }),
      })
    } else return Promise.reject(error)
    return Promise.reject(reasonsToCloseDialog.cancelButtonClicked)
  }

  /** A short question brings all that it needs: it may be the one that tells why the areas did not come. */
  const findPage = async (dialog: DialogName | AnyDialog): Promise<AnyDialog> => {
    if (typeof dialog !== 'string' && dialog.options.mode === 'alert') return dialog
    // Its services, texts and icons may come with the areas.
    const areas = findService(Injector, 'Areas')?.addAfterHome()
    const [Page] = await Promise.all([typeof dialog === 'string' ? loadDialog(dialog) : dialog, areas])
    return Page
  }

  let asked = 0
  /** When the details of a dialog that came last had been asked for. */
  const latestDetails = new WeakMap<object, number>()

  /** Of the options, the first that are given count most. */
  async function openNow(isRefused: () => boolean, ...[dialog, input, ...given]: DialogRequest): Promise<OpenDialog> {
    const hasLeft = watchLeaving()
    const order = asked++
    const Page = await findPage(dialog).catch(sayWhatIsMissing)
    // A page that joins an open dialog is shown as that one is.
    const { mode, toggleElement, inlineContainer }: DialogOptions =
      findByKey(given[0]?.containerKey)?.base.options ?? {}
    const options = fillOptions({ mode, toggleElement, inlineContainer }, ...given, Page.options)
    if (options.toggleElement === null) throw new Error('toggleElement could not be found.')
    // Without room for both, the master is simply the first page and its details the next one.
    options.useAsMaster &&= isThereEnoughSpaceForMasterAndDetails()
    const opened = new OpenDialog(Page, ((await input) ?? {}) as object, options)
    const isInPage = options.mode === 'inline'
    if (hasLeft() && !isInPage && options.shouldCloseOnStateChange()) throw reasonsToCloseDialog.stateChange
    if (!options.isStillWanted() || (!isInPage && isRefused())) throw reasonsToCloseDialog.cancelButtonClicked

    const joined = findByKey(options.containerKey)
    if (joined && options.useAsDetails) {
      // Those that come by themselves at the beginning may be slower than a press on others.
      if (order < (latestDetails.get(joined) ?? 0)) throw reasonsToCloseDialog.cancelButtonClicked
      latestDetails.set(joined, order)
    }
    if (!joined && options.mode === 'dropdown') leaveToOneAt(options.toggleElement, Page)
    const recycled = getOpen().find(
      ({ recyclableAs }) => recyclableAs && recyclableAs === options.recyclableAs,
    )?.controller
    if (joined) await joined.join(opened)
    else if (recycled) await recycled.recycle(opened)
    else openContainer(opened, scope.child('dialog'))
    followToggle(opened)
    return opened
  }

  function createDialog(dialog: DialogName | AnyDialog, input?: unknown, defaults?: DialogOptions): Dialog<unknown> {
    let last: Promise<OpenDialog> | undefined
    const find = async () => {
      // What never opened needs no closing, and whoever opened it has heard why.
      const opened = await last?.catch(() => undefined)
      const container = opened && getContainers().find(({ pages }) => peek(pages.allDialogs$).includes(opened))
      return container && { opened, container }
    }
    const close = (verb: 'submit' | 'cancel') => async (reasonToClose?: string) => {
      const found = await find()
      await found?.container.pages[verb](found.opened, reasonToClose)
    }
    return {
      open(passed) {
        last = open(dialog, input, passed, defaults)
        const result = last.then(opened => opened.result)
        const endsUnheard = () => result.catch(() => {})
        // Once it is open, nobody has to care how it ends, nor that its user had gone on before it came.
        last.then(endsUnheard, reason => {
          if (isCancel(reason)) endsUnheard()
        })
        return result
      },
      submit: close('submit'),
      cancel: close('cancel'),
      comeToFront: async () => (await find())?.container.comeToFront(),
    }
  }

  const appConfig = findService(Injector, 'appConfig')
  const docks = makeDocks({
    scope,
    storage: LocalStorageService,
    isFramed: self !== top,
    defaults: appConfig?.get('TavrikUiDialogService.defaultDockSettings'),
    middleware: appConfig?.get('TavrikUiDialogService.dockSettingsMiddleware'),
    countDocked: dockMode =>
      getContainers().filter(({ dockableAs }) => docks.getDockSettingsForKey(dockableAs).dockMode === dockMode).length,
    onResized: () => TavrikGlobalEventService.triggerResize(),
  })

  return {
    ...registry,
    ...docks,
    createDialog: createDialog as DialogService['createDialog'],
    isOpening$: scope.DistinctObservableValue([opening$], count => count > 0),
    async show(dialog, ...[input, options]) {
      const opened = await open(dialog, input, options).catch(ignoreCancel)
      return opened?.result.catch(ignoreCancel) as never
    },
    getAnchorForDockedDialog: ({ dockMode, sortOrder }) =>
      document.querySelector(
        `tavrik-ui-dockable-dialogs-container[dock-mode=${dockMode}] [sort-order-anchor="${sortOrder}"]`,
      ),
    isThereEnoughSpaceForMasterAndDetails,
  }
}

function followToggle({ options, result }: OpenDialog): void {
  const tell = (isOpen: boolean) => {
    options.toggleElement?.classList.toggle('tavrik-ui-dialog-toggle--open', isOpen)
    options.onToggle({ isOpen })
  }
  tell(true)
  const tellEnd = () => tell(false)
  result.then(tellEnd, tellEnd)
}
