/** `tavrikOutlineBreadcrumb`: the path of pages and blocks above an entry. */
import { allIdOf, component, type Observable, peek, tavrikIsOnMobilePhone, text } from '#client/core'
import { Icon } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { ancestorsOf } from '#shared/notebook/outline'

interface BreadcrumbProps {
  rootEntryUuid$: Observable<string>
  openListEntry: (entry: ListEntry) => void
  includeRootEntry?: boolean
  showListName?: boolean
}
interface Item {
  key: string
  text: string
  href?: string
  entry?: ListEntry
}

/** On a phone only both ends of a longer path have room. */
const shorten = (items: readonly Item[], hasListName: boolean): readonly Item[] =>
  tavrikIsOnMobilePhone && items.length > 2
    ? [
        ...(hasListName ? [] : items.slice(0, 1)),
        { key: 'placeholder-for-omitted-parents', text: '...' },
        ...items.slice(-1),
      ]
    : items

export const OutlineBreadcrumb = component<BreadcrumbProps>('tavrikOutlineBreadcrumb', (props, scope) => {
  const { rootEntryUuid$, openListEntry } = props
  const urls = scope.service('TavrikUrlService')
  const entries = scope.service('QuillbrookEntriesService')
  const events = scope.service('TavrikGlobalEventService')
  const { selectedWorkspace$, notesList$ } = scope.service('QuillbrookCurrentNotebookService')

  const items$ = scope.DistinctObservableValue(
    [
      ...([rootEntryUuid$, notesList$, entries.connectedListEntriesByUuid$, entries.keys$] as const),
      ...([props.includeRootEntry$, props.showListName$] as const),
    ],
    (rootUuid, list, byUuid, keys, includeRoot, showListName): readonly Item[] => {
      const root = byUuid.get(rootUuid)
      const listShortId = list && allIdOf(list)
      const path = root ? [...ancestorsOf(root, keys, byUuid), ...(includeRoot ? [root] : [])] : []
      const ofEntries = path.map((entry): Item => {
        const name = entries.plainTextOf(entry)
        return {
          key: entry.uuid,
          text: name || text('UNTITLED_PAGE'),
          href: urls.getEntryHref({ listShortId, entryAllId: allIdOf(entry), entryName: name, includeView: false }),
          entry,
        }
      })
      const first: Item[] =
        showListName && list
          ? [{ key: 'list', text: list.name, href: urls.getListHref({ listShortId, listName: list.name }) }]
          : []
      return [...first, ...shorten(ofEntries, Boolean(showListName))]
    },
  )
  function press({ entry }: Item, event: MouseEvent): void {
    if (!entry) return
    if (event.shiftKey) {
      event.preventDefault()
      scope.service('QuillbrookDockedSidebarService').addEntryToSidebar(entry.uuid)
    } else if (!events.didUserIntentToOpenContentInANewTab(event)) {
      event.preventDefault()
      openListEntry(peek(entries.connectedListEntriesByUuid$).get(entry.uuid) ?? entry)
    }
  }
  return () => {
    const items = items$.getValue()
    const settings = selectedWorkspace$.getValue()?.settings as
      | { quillbrookDirectionOfWriting?: 'ltr' | 'rtl' }
      | undefined
    return (
      items.length > 0 && (
        <nav class="tavrik-notebook-path" dir={settings?.quillbrookDirectionOfWriting ?? 'ltr'}>
          {items.map((item, index) => [
            index > 0 && <Icon key={`before ${item.key}`} name="chevron-right" />,
            item.href ? (
              <a key={item.key} href={item.href} class="ui-truncate" dir="auto" onClick={event => press(item, event)}>
                {item.text}
              </a>
            ) : (
              <span key={item.key}>{item.text}</span>
            ),
          ])}
        </nav>
      )
    )
  }
})
