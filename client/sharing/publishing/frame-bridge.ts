import { type Injector, Scope } from '#client/core'
import { post, read } from './frame-messages'

/** Inside the preview of a published list: follows the page around, and tells it the address of what is shown. */
export function openFrameBridge(injector: Injector): void {
  const scope = new Scope('preview frame')
  const urls = injector.get('TavrikUrlService')
  const collection = injector.get('CollectionService')
  const visibility = injector.get('UiVisibilityService')
  const { dockSettings$ } = injector.get('TavrikUiDialogService')
  const { origin } = new URL(urls.convertToNonPublicHref(injector.get('globals').serverUrl))

  scope.listen<MessageEvent>(window, 'message', event => {
    const names = read(event, origin, 'UiVisibilityService.setHiddenUiElements')?.hiddenUiElements
    if (Array.isArray(names)) visibility.setHiddenUiElements(names.map(String))
  })
  const url$ = scope.ComputedObservableValue(
    () => {
      const [list, view] = [collection.getList(), collection.getView()]
      return list?.shortId && view
        ? urls.getPublicListUrl({
            listShortId: list.shortId,
            listName: list.name,
            viewShortId: view.shortId ?? undefined,
            hide: visibility.getHiddenUiElements(),
            dockSettings: dockSettings$.getValue(),
          })
        : undefined
    },
    { distinctUntilChanged: true },
  )
  scope.own(url$.stream(url => url && post(window.parent, origin, 'PublishListPreviewDialog.setUrl', { url })))
}
