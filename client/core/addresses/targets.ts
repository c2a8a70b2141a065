/**
 * Which state shows a list, a view, an entry or a workspace. What is not named is taken from where one is, as long as
 * the list stays the same.
 */
import type { AllId } from '#contract/define'
import { normalizeStringForLink } from '#shared/text/link'

export interface StateTarget {
  name: string
  // biome-ignore lint/suspicious/noExplicitAny: what an address holds is checked by who uses it
  params?: Readonly<Record<string, any>>
}

interface ChatPlace {
  openChat?: boolean
  /** The message to show in the chat. */
  activityUUID?: string
}
export interface ListPlace extends ChatPlace {
  listShortId?: string
  listName?: string
  filter?: object | null
  /** False leaves the open view behind. */
  includeView?: boolean
}
export interface ViewPlace extends ListPlace {
  viewShortId?: string
}
export interface EntryPlace {
  listShortId?: string
  listName?: string
  entryAllId?: AllId
  entryName?: string
  viewShortId?: string
  includeView?: boolean
  /** Beside the present screen, where that can show an entry. */
  relativeToCurrentState?: boolean
}
export interface WorkspacePlace extends ChatPlace {
  workspaceShortId?: string
  viewShortId?: string
}
export interface ResourcePlace {
  workspace?: { shortId?: string; uuid: string } | null
  list?: { shortId?: string; uuid: string; name: string } | null
  listEntry?: { shortId?: string; uuid: string } | null
}

const entryStateName = 'list.entry'
const linkName = (name: string | undefined) => normalizeStringForLink(name) || undefined
/** The router keeps every parameter that is not named. These belong to one visit of one list. */
const leftBehind = {
  v: null,
  listName: null,
  filter: null,
  openChat: null,
  activity: null,
  hide: null,
  dockLeft: null,
  dockRight: null,
}
const chatParams = ({ openChat, activityUUID }: ChatPlace) => ({
  openChat: openChat || null,
  activity: activityUUID ?? null,
})
/** What was made without a connection has no short id yet. */
export const allIdOf = ({ shortId, uuid }: { shortId?: string; uuid: string }): string => shortId ?? uuid

export function makeTargets(getCurrent: () => Required<StateTarget>, hasState: (name: string) => boolean) {
  /** Other screens have a list or a view in their addresses too. */
  const openList = () => (/^list(\.|$)/.test(getCurrent().name) ? getCurrent().params : {})

  function getViewState({
    listShortId = openList().listShortId,
    listName,
    viewShortId,
    filter,
    ...chat
  }: ViewPlace = {}): StateTarget {
    const open = listShortId === openList().listShortId ? openList() : {}
    const named = {
      v: viewShortId ?? open.v ?? null,
      listName: linkName(listName) ?? open.listName ?? null,
      filter: filter ?? null,
    }
    return { name: 'list', params: { ...leftBehind, listShortId, ...named, ...chatParams(chat) } }
  }

  function getListState(place: ListPlace = {}): StateTarget {
    const { name, params } = getViewState(place)
    return { name, params: place.includeView === false ? { ...params, v: null } : params }
  }

  function getListEntryState(place: EntryPlace): StateTarget {
    const { params: current } = getCurrent()
    const { listShortId = current.listShortId, entryAllId = current.entryAllId, viewShortId, includeView } = place
    const isOpen = listShortId === openList().listShortId
    const v = viewShortId ?? (isOpen && includeView !== false ? current.v : null) ?? null
    const entryName =
      linkName(place.entryName) ??
      (isOpen && String(entryAllId) === current.entryAllId ? current.entryName : null) ??
      null
    const list = isOpen ? {} : { ...leftBehind, listName: linkName(place.listName) ?? null }
    return { name: entryStateName, params: { ...list, v, listShortId, entryAllId, entryName } }
  }

  function getEntryState(place: EntryPlace): StateTarget {
    const { name, params: current } = getCurrent()
    const beside = name.endsWith('.entry') ? name : `${name}.entry`
    if (!place.relativeToCurrentState || !name || beside === entryStateName || !hasState(beside))
      return getListEntryState(place)
    return {
      name: beside,
      params: {
        listShortId: place.listShortId ?? current.listShortId,
        entryAllId: place.entryAllId ?? current.entryAllId,
      },
    }
  }

  const getWorkspaceState = ({
    workspaceShortId = getCurrent().params.workspaceShortId,
    viewShortId,
    ...chat
  }: WorkspacePlace): StateTarget => ({
    name: 'workspace',
    params: { workspaceShortId, v: viewShortId ?? null, ...chatParams(chat) },
  })

  function getResourceState({ workspace, list, listEntry }: ResourcePlace): StateTarget {
    const inList = list && { listShortId: allIdOf(list), listName: list.name }
    if (listEntry) return getEntryState({ ...inList, entryAllId: allIdOf(listEntry) })
    if (inList) return getListState(inList)
    if (workspace) return getWorkspaceState({ workspaceShortId: allIdOf(workspace) })
    throw new Error('getResourceState: No resource provided.')
  }

  return {
    getEntryStateName: () => entryStateName,
    getListState,
    getViewState,
    getListEntryState,
    getEntryState,
    getWorkspaceState,
    getUserViewState: ({ viewAllId, filter = null }: { viewAllId: AllId; filter?: object | null }): StateTarget => ({
      name: 'userView',
      params: { viewAllId, filter },
    }),
    getResourceState,
  }
}
