/** What both galleries keep in their saved view, and how files get into a list. */
import { carryOut, ObservableValue, peek, type Scope, text } from '#client/core'
import type { OpenListView } from '#client/lists'
import { describeError } from '#client/shell'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import {
  type FilesSettings,
  findGrouping,
  findOrder,
  type GroupingOption,
  type OrderOption,
  usualWidth,
} from './files-settings'

/** In milliseconds, after somebody has let go of the slider. */
const rest = 500

export function openFilesSettings(
  scope: Scope,
  view: Pick<OpenListView, 'settings$' | 'extendSettings' | 'save'>,
  options: readonly GroupingOption[],
) {
  const settings = () => view.settings$.getValue() as FilesSettings
  const save = (changed: FilesSettings) => {
    view.extendSettings({ ...changed })
    carryOut(view.save())
  }
  const width$ = ObservableValue((peek(view.settings$) as FilesSettings).filesPreviewSize || usualWidth)
  let isUnsaved = false
  const saveWidth = () => {
    if (isUnsaved) save({ filesPreviewSize: peek(width$) })
    isUnsaved = false
  }
  let stop = () => {}
  scope.own(
    width$.onChange(() => {
      isUnsaved = true
      stop()
      stop = scope.after(rest, saveWidth)
    }),
  )
  // Whoever leaves at once keeps the size, too.
  scope.own(saveWidth)
  const orderBy$ = scope.DistinctObservableValue(() => findOrder(settings()))
  const orderAs = ({ key, direction }: Pick<OrderOption, 'key' | 'direction'>) =>
    save({ filesOrderBy: [{ key, direction }] })
  return {
    width$,
    groupBy$: scope.DistinctObservableValue(() => findGrouping(settings(), options)),
    orderBy$,
    onGroupBy(option: GroupingOption | null) {
      if ((option?.key ?? null) !== (findGrouping(settings(), options)?.key ?? null))
        save({ filesGroupBy: option?.key ?? null })
    },
    onOrderBy: orderAs,
    onDirection: (direction: OrderOption['direction']) => orderAs({ ...peek(orderBy$), direction }),
  }
}

/** All at once. Those that are refused are named, and the others stay. */
export async function uploadToList(scope: Scope, listId: number, files: readonly File[]): Promise<void> {
  const store = scope.service('TavrikStore')
  const toasts = scope.service('ToastService')
  const uploads = files.map(file =>
    store.dispatch(store.listFiles({ listId }).upload({ uuid: createUUID(), file, purpose: 'place' }), {
      waitForServerResponse: true,
      manualErrorHandling: true,
    }),
  )
  const results = await toasts.createSpinner(Promise.allSettled(uploads), { title: text('FILES_VIEW.UPLOADING') })
  for (const [index, result] of results.entries())
    if (result.status === 'rejected')
      toasts.error(text('FILES_VIEW.NOT_UPLOADED', { name: files[index]?.name ?? '' }), {
        message: describeError(TavrikError.from(result.reason)),
      })
}
