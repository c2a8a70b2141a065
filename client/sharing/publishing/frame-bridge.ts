import { pick } from 'es-toolkit'
import { type Injector, Scope } from '#client/core'
import { viewTypes } from '#shared/views/view-types'
import { post, read } from './frame-messages'

/** By the type of the view: the panels that a link opens or leaves out. */
const panels: Readonly<Record<number, string[]>> = {
  [viewTypes.CALENDAR]: ['calendarUndatedEntries'],
  [viewTypes.HIERARCHY]: ['hierarchyUnconnectedEntries'],
  [viewTypes.MINDMAP]: ['mindmapUnconnectedEntries'],
  [viewTypes.MINDMAP_V2]: ['mindmapUnconnectedEntries'],
}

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
  const url$ = scope.DistinctObservableValue(() => {
    const list = collection.getList()
    const view = collection.getView()
    return list?.shortId && view
      ? urls.getPublicListUrl({
          listShortId: list.shortId,
          listName: list.name,
          viewShortId: view.shortId ?? undefined,
          hide: visibility.getHiddenUiElements(),
          dockSettings: pick(dockSettings$.getValue(), panels[view.type] ?? []),
        })
      : undefined
  })
  scope.own(url$.stream(url => url && post(window.parent, origin, 'PublishListPreviewDialog.setUrl', { url })))
}
