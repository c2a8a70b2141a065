/** Filters that somebody has saved in a list, for themselves or for everybody there. */
import type { Based } from '#contract/base'
import { actions, integer, loaders, requests, resources, type } from '#contract/define'
import type { Renamed, Stored } from '#contract/lists'
import { uuid } from '#contract/values'
import type { FilterTree } from '#shared/filters/filter-tree'

export interface ListFilter extends Stored {
  listId: number
  userId?: number | null
  name: string
  description?: string | null
  /** Without it only its maker sees the filter. */
  isPublic: boolean
  /** Also with the terms that have no value yet. */
  filterTree: FilterTree
}

type ChangedFilter = Partial<ListFilter> & Based

/** A filter is sent in its whole written form: of that only these count. */
export const filterKeys = ['name', 'description', 'isPublic', 'filterTree'] as const

const ofList = { listId: integer } as const
const listFilter = { listId: integer, uuid } as const
export const filterResources = resources({ LIST_FILTERS: ofList, LIST_FILTER: listFilter })

export const filterActions = actions({
  CREATE_LIST_FILTER: { resource: 'LIST_FILTER', anyPayload: type<Partial<ListFilter>>(), result: type<ListFilter>() },
  UPDATE_LIST_FILTER: {
    resource: 'LIST_FILTER',
    anyPayload: type<ChangedFilter>(),
    result: type<ListFilter & Renamed>(),
  },
  /** The name is for the message when it fails. */
  DEPRECATE_LIST_FILTER: {
    resource: 'LIST_FILTER',
    payload: { name: { type: ['string', 'absent'], max: 10_000 } },
    result: type<ListFilter>(),
  },
})

export const filterRequests = requests({
  'GET users/me/lists/:listAllId/filters': { isOpenToGuests: true, answer: type<ListFilter[]>() },
  'POST users/me/lists/:listAllId/filters': {
    anyBody: type<Partial<ListFilter> & { uuid: string }>(),
    answer: type<ListFilter>(),
  },
  'GET lists/:listAllId/filters/:filterAllId': { isOpenToGuests: true, answer: type<ListFilter>() },
  'PUT lists/:listAllId/filters/:filterAllId': {
    anyBody: type<ChangedFilter>(),
    answer: type<ListFilter & Renamed>(),
  },
  'DELETE lists/:listAllId/filters/:filterAllId': { answer: type<ListFilter>() },
})

export const filterLoaders = loaders({
  LIST_FILTERS: { load: { result: type<ListFilter[]>() } },
  LIST_FILTER: { load: { result: type<ListFilter>() } },
})

declare module '#contract/define' {
  interface Resources {
    /** By uuid. */
    LIST_FILTERS: Readonly<Record<string, ListFilter>>
    LIST_FILTER: ListFilter
  }
  interface ResourceIdentifiers extends FilterResources {}
  interface Actions extends FilterActions {}
  interface Requests extends FilterRequests {}
  interface LoaderAreas {
    filters: typeof filterLoaders
  }
}
declare module '#contract/socket' {
  /** A filter that has become private comes to the others as archived, without its terms. */
  interface Pushes {
    filters: { listIdentifier: number; data: ListFilter[] }
  }
}
type FilterResources = typeof filterResources
type FilterActions = typeof filterActions
type FilterRequests = typeof filterRequests
