/** References in texts lead on without loading the page anew; with Shift they open beside the open page. */
import { peek, type Scope, type Stop } from '#client/core'

export const followReferences =
  (scope: Scope) =>
  (element: HTMLElement): Stop => {
    const urls = scope.service('TavrikUrlService')
    const sidebar = scope.service('QuillbrookDockedSidebarService')
    const entries = scope.service('QuillbrookEntriesService')
    const events = scope.service('TavrikGlobalEventService')

    function findNote(href: string): string | undefined {
      const id = urls.getStateFromUrl({ url: href })?.params.entryAllId as string | undefined
      for (const { uuid, shortId } of peek(entries.connectedListEntries$))
        if (id === uuid || id === shortId) return uuid
      return undefined
    }
    return scope.listen<MouseEvent>(element, 'click', event => {
      const link = event.target instanceof Element ? event.target.closest<HTMLAnchorElement>('a[href]') : null
      if (!link || event.defaultPrevented || link.target === '_blank' || !urls.isInAppUrl(link.href)) return
      const note = event.shiftKey ? findNote(link.href) : undefined
      if (!note && events.didUserIntentToOpenContentInANewTab(event)) return
      event.preventDefault()
      if (note) sidebar.addEntryToSidebar(note)
      else void urls.openInAppUrl(link.href)
    })
  }
