/** A list as a mail and on paper. The server gathers both; the page draws the PDF, with all letters of the device. */
import { type Injector, peek, type TextKey, text } from '#client/core'
import { drawPdf } from '#client/files'
import { describeError } from '#client/shell'
import type { SimpleExport } from '#contract/list-exchange'
import type { List } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { type ExportSelection, type ShownView, selectionOfView, simpleExportOf } from './simple-export'

type OfList = { list: List }
type ListExport = OfList & ExportSelection

/** In milliseconds: what is there by then needs no spinner. */
const minTime = 100

export function makeListOutput(injector: Injector) {
  const withFields = async (list: List) => ({
    list,
    listElements: await injector.get('TavrikStore').elements({ listId: list.id }).load(),
  })

  /** As people see it now, saved or not. Of a list that is not on the screen: none. */
  async function findActiveSelection(list: List): Promise<ExportSelection> {
    const { list$, view$ } = injector.get('NavigationBarParameterService')
    const view = peek(list$)?.uuid === list.uuid && (peek(view$) as ShownView | null)
    if (!view) return {}
    const filter = injector.get('CollectionService').getFilterFor({ listId: list.id })?.buildFilterCriteria()
    return selectionOfView({ ...view, settings: { ...view.settings, filter } }, await withFields(list))
  }

  const gather = async (list: List, selection: ExportSelection | Promise<ExportSelection>, exportFormat: string) =>
    injector.get('ListModelService').exportListSimple({
      listAllId: list.id,
      exportFormat,
      ...simpleExportOf(await selection, await withFields(list)),
    })

  /** Nothing when it failed, or when people stopped waiting. */
  async function awaitExport<T>(list: List, title: TextKey, promise: Promise<T>): Promise<T | undefined> {
    const outcome = promise.then(
      exported => ({ exported, error: undefined }),
      error => ({ exported: undefined, error: TavrikError.from(error) }),
    )
    const waiting = injector
      .get('TavrikConfirmService')
      .cancelableSpinner({ title: text(title), minTime, promise: outcome })
    const { exported, error } = (await waiting.catch(() => undefined)) ?? {}
    if (error)
      injector
        .get('ToastService')
        .error(text('PLACES.NOT_EXPORTED', { list: list.name }), { message: describeError(error) })
    return exported
  }

  async function mail(list: List, selection: ExportSelection | Promise<ExportSelection>): Promise<boolean> {
    const plain = await awaitExport(list, 'EMAIL_LIST', gather(list, selection, 'plain'))
    if (plain === undefined) return false
    const subject = `${injector.get('SharedAppLogic').getCurrentAppName()} - ${list.name}`
    injector.get('TavrikUrlService').openMail({ subject, body: `${list.name}\n\n${plain}` })
    return true
  }

  async function print(list: List, selection: ExportSelection | Promise<ExportSelection>): Promise<boolean> {
    const wish = new AbortController()
    const drawn = gather(list, selection, 'json').then(outline => drawPdf(outline as SimpleExport, wish.signal))
    const blob = await awaitExport(list, 'PRINT_LIST', drawn)
    wish.abort()
    if (!blob) return false
    await injector.get('TavrikFileService').printBlob({ blob, filename: `${list.name}.pdf` })
    return true
  }

  return {
    sendAsEmail: ({ list, ...selection }: ListExport) => mail(list, selection),
    sendAsEmailWithCurrentFilterAndOrder: ({ list }: OfList) => mail(list, findActiveSelection(list)),
    print: ({ list, ...selection }: ListExport) => print(list, selection),
    printWithCurrentFilterAndOrder: ({ list }: OfList) => print(list, findActiveSelection(list)),
  }
}
