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
    function follow(event: MouseEvent): void {
      const link =
        event.target instanceof Element ? event.target.closest<HTMLAnchorElement>('.tavrik-rich-text a[href]') : null
      if (!link || link.target === '_blank' || !urls.isInAppUrl(link.href)) return
      const note = event.shiftKey ? findNote(link.href) : undefined
      if (!note && events.didUserIntentToOpenContentInANewTab(event)) return
      event.preventDefault()
      event.stopPropagation()
      if (note) sidebar.addEntryToSidebar(note)
      else void urls.openInAppUrl(link.href)
    }
    // Before the blocks: there a press with Shift selects all up to this one.
    return scope.listen<MouseEvent>(element, 'click', follow, { capture: true })
  }
