/** The types of views that people can choose from, each with its picture. What this client can't show is not supported. */
import { kebabCase } from 'es-toolkit'
import { getIconClassNamesForViewType, getIconColorForViewType, type Needs, type TextKey, text } from '#client/core'
import {
  type ListViewType,
  listViewModi,
  type UserViewType,
  userViewModi,
  userViewTypeToNameTranslateId,
} from '#shared/views/view-types'
import { hasListView } from './found-views'

interface ViewMode<Type> {
  type: Type
  title: string
  description: string
  /** Fits the present theme. */
  imageSrc: string
  iconClassNames: string
  isSupported: boolean
}
export interface ListViewMode extends ViewMode<ListViewType> {
  /** False: its settings offer no filter. */
  showFilter?: boolean
}
export interface UserViewMode extends ViewMode<UserViewType> {
  iconColor: string
  /** Without it there is only a personal one. */
  canBeShared: boolean
}

declare module '#client/core' {
  interface Services {
    getTranslatedListViewModes: () => ListViewMode[]
    getTranslatedUserViewModes: () => UserViewMode[]
  }
}

type ListViewName = keyof typeof listViewModi
/**
 * Holds only what departs from the rule. Where a title or description is absent, its key is made
 * from the view's name.
 */
interface ListViewRow {
  picture: string
  title?: TextKey
  description?: TextKey
  /**
   * A row can only refuse. Left out, the decision falls to `makeListViewCatalogue`.
   */
  isSupported?: false
  showFilter?: false
}
/** In the order in which they are offered. */
const listViews: Readonly<Record<ListViewName, ListViewRow>> = {
  LIST: { picture: 'list-view' },
  KANBAN: { picture: 'kanban-view' },
  CALENDAR: { picture: 'calendar-view' },
  TABLE: { picture: 'table-view' },
  /** The former kind: such views stay, and no new ones are made. */
  MINDMAP: { picture: 'mind-map-view', isSupported: false },
  MINDMAP_V2: {
    picture: 'mind-map-view',
    title: 'VIEW_MODI.MINDMAP',
    description: 'VIEW_MODE_DESCRIPTIONS.MINDMAP',
  },
  HIERARCHY: { picture: 'hierarchy-view' },
  GANTT: { picture: 'gantt-view' },
  WIKI: { picture: 'wiki-view' },
  OUTLINE: { picture: 'files-view', description: 'VIEW_MODI.OUTLINE' },
  FORM: { picture: 'forms-view', showFilter: false },
  FILES: { picture: 'files-view', title: 'QUOTAS.FILES', showFilter: false },
  WIDGETS: { picture: 'dashboard-view' },
}

type UserViewName = keyof typeof userViewModi
/**
 * The order here is the order of the catalogue. Unlike `listViews`, whose type demands a row for
 * every name, a name that is left out here is simply not offered, and the compiler doesn't object.
 */
const userViews: readonly UserViewName[] = [
  ...(['USER_WIDGETS', 'USER_CALENDAR', 'USER_TODAY', 'USER_AGENDA', 'USER_ALL', 'USER_KANBAN'] as const),
  ...(['USER_RESOURCE_PLANNING', 'USER_ASSIGNMENTS', 'USER_DONE', 'USER_FILES', 'USER_TAGS'] as const),
  ...(['USER_GROUPED_BAR_CHART', 'USER_GROUPED_PIE_CHART'] as const),
]
/**
 * USER_KANBAN gives `user-kanban-view`. USER_TAGS borrows the picture of USER_ALL,
 * `user-all-view`.
 */
const pictureOf = (name: UserViewName) =>
  `${(name === 'USER_TAGS' ? 'USER_ALL' : name).toLowerCase().replaceAll('_', '-')}-view`

/**
 * `as const` keeps the names as literals, from which `Dependencies` is derived: a service added
 * here is typed for both catalogues.
 */
export const catalogueNeeds = ['appConfig', 'BackgroundsService', 'TavrikUrlService', 'Elements'] as const
type Dependencies = Needs<(typeof catalogueNeeds)[number]>

/**
 * The theme is read at each call, so addresses made earlier keep the theme of their time. A table
 * on a dark background gives `images/dark/list-views/table-view.png`.
 */
const addressOf = ({ BackgroundsService, TavrikUrlService }: Dependencies, folder: string, picture: string) => {
  const theme = BackgroundsService.isActiveBackgroundDark() ? 'dark' : 'light'
  return TavrikUrlService.getStaticPath(`images/${theme}/${folder}/${picture}.png`)
}

/**
 * The first call takes the services, the second builds the rows anew, with the texts and theme of
 * that moment. `Object.entries` keeps the order in which `listViews` is written.
 */
export const makeListViewCatalogue = (needed: Dependencies) => (): ListViewMode[] =>
  (Object.entries(listViews) as [ListViewName, ListViewRow][]).map(([name, row]) => {
    const type = listViewModi[name]
    // `??` lets a false from the row stand, so MINDMAP is refused without asking further. For the
    // others a definition has to be found and the configuration has to agree; `hasListView` comes
    // first, so the configuration isn't asked about views that can't be shown.
    const isSupported = row.isSupported ?? (hasListView(type) && needed.appConfig.get('isListViewTypeSupported')(type))
    return {
      type,
      title: text(row.title ?? (`VIEW_MODI.${name}` as TextKey)),
      description: text(row.description ?? (`VIEW_MODE_DESCRIPTIONS.${name}` as TextKey)),
      imageSrc: addressOf(needed, 'list-views', row.picture),
      iconClassNames: getIconClassNamesForViewType(type),
      isSupported,
      ...(row.showFilter === false && { showFilter: false }),
    }
  })

/**
 * A view of the user's counts as supported once its element is registered: USER_TODAY needs
 * `tavrik-user-today-view`. USER_TAGS needs the product's support for tags as well, and it is the
 * one that can't be shared.
 */
export const makeUserViewCatalogue = (needed: Dependencies) => (): UserViewMode[] =>
  userViews.map(name => {
    const type = userViewModi[name]
    return {
      type,
      title: text(userViewTypeToNameTranslateId[type]),
      description: text(`USER_VIEW_DESCRIPTIONS.${name}` as TextKey),
      imageSrc: addressOf(needed, 'user-views', pictureOf(name)),
      iconClassNames: getIconClassNamesForViewType(type),
      isSupported:
        needed.Elements.has(`tavrik-${kebabCase(name)}-view`) &&
        (name !== 'USER_TAGS' || needed.appConfig.get('supportsUserTags')),
      iconColor: getIconColorForViewType(type),
      canBeShared: name !== 'USER_TAGS',
    }
  })
