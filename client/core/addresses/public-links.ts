/** The links under which published lists and forms are handed on. */
import { normalizeStringForLink } from '#shared/text/link'
import type { Hosts } from './hosts'

type Docked = Readonly<Record<string, { dockMode: string; isOpen?: boolean; sortOrder?: number }>>
interface Published {
  listShortId: string
  listName?: string
  viewShortId?: string
}

/** The panels that belong to a list's views. What is personal stands in no link. */
const dockableKeys = [
  'mindmapUnconnectedEntries',
  'calendarUndatedEntries',
  'hierarchyUnconnectedEntries',
  'wikiNavigation',
]

function reduceToRelevantDockingForPublicListUrl(dockSettings: Docked = {}): {
  dockLeft: string[]
  dockRight: string[]
} {
  const openIn = (side: string) =>
    Object.entries(dockSettings)
      .filter(([key, { dockMode, isOpen }]) => isOpen && dockMode === side && dockableKeys.includes(key))
      .reduce<string[]>((keys, [key, { sortOrder = 0 }]) => keys.toSpliced(sortOrder, 0, key), [])
  return { dockLeft: openIn('innerLeft'), dockRight: openIn('innerRight') }
}

const asJson = (values: object | null | undefined) =>
  values && Object.keys(values).length ? encodeURIComponent(JSON.stringify(values)) : ''

export function makePublicLinks({ convertToPublicHref }: Hosts) {
  function link(
    kind: 'c' | 'f',
    { listShortId, listName, viewShortId }: Published,
    values: Record<string, string | undefined>,
  ): string {
    // Many programs for mails and messages end a link before the first letter that is not encoded.
    const name = encodeURIComponent(normalizeStringForLink(listName))
    const path = [kind, encodeURIComponent(listShortId), name].filter(Boolean).join('/')
    const query = Object.entries({ v: viewShortId, ...values }).flatMap(([name, value]) =>
      value ? `${name}=${value}` : [],
    )
    return `${convertToPublicHref('/')}${path}${query.length ? `?${query.join('&')}` : ''}`
  }
  return {
    getKeysForDockableDialogsInPublicUrl: (): readonly string[] => dockableKeys,
    reduceToRelevantDockingForPublicListUrl,
    getPublicListUrl({
      hide,
      dockSettings,
      ...list
    }: Published & { hide?: readonly string[]; dockSettings?: Docked }): string {
      const { dockLeft, dockRight } = reduceToRelevantDockingForPublicListUrl(dockSettings)
      return link('c', list, { hide: hide?.join(), dockLeft: dockLeft.join(), dockRight: dockRight.join() })
    },
    getPublicFormUrl: ({
      entry,
      entryDefaults,
      ...list
    }: Published & { entry?: object | null; entryDefaults?: object | null }): string =>
      link('f', list, { entry: asJson(entry), entryDefaults: asJson(entryDefaults) }),
  }
}
