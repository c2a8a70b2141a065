/**
 * `TavrikUrlService`: where one is, the states and addresses of records, and the ways to get there. Screens write no
 * path themselves.
 * Whatever is asked in a drawing follows the present state.
 */
import { untracked } from '@preact/signals-core'
import type { StateDeclaration, TransitionOptions } from '@uirouter/core'
import { isEqual, isNil, omitBy } from 'es-toolkit'
import type { AppType } from '#shared/apps/apps'
import { didUserIntentToOpenContentInANewTab } from '../events/input-events'
import { findService } from '../find-service'
import type { Needs } from '../module'
import { ObservableValue, peek, type Stop } from '../reactive/observable'
import { isSafeAddress, linkTo } from '../text/links'
import { makeHosts } from './hosts'
import { makePublicLinks } from './public-links'
import { type ListPlace, makeTargets, type StateTarget, type ViewPlace } from './targets'
import { getResourceIdFromUrl, getURLRegExpString, isValidUrl, normalizeUrl, parseUrl, stringifyQuery } from './urls'

export type TavrikUrlService = ReturnType<typeof makeUrlService>

declare module '#client/core' {
  interface Services {
    TavrikUrlService: TavrikUrlService
  }
}

interface UrlOptions {
  options?: TransitionOptions
  /** The click that asked for it: with a key held the place opens in a new tab. */
  event?: MouseEvent | KeyboardEvent
}
interface ChatActivity {
  uuid: string
  listEntryShortId?: string | null
  listShortId?: string | null
  workspaceShortId?: string | null
}

export function makeUrlService({
  TavrikRouter: router,
  globals,
  DesktopShell,
  Injector,
}: Needs<'TavrikRouter' | 'globals' | 'DesktopShell' | 'Injector'>) {
  const { stateService, stateRegistry, transitionService, urlService } = router
  const readState = (): Required<StateTarget> => ({
    name: router.globals.current.name ?? '',
    params: { ...router.globals.params },
  })
  const state$ = ObservableValue(readState())
  const isDone$ = ObservableValue(Boolean(router.globals.current.name))
  transitionService.onSuccess({}, () => {
    state$.setValue(readState())
    isDone$.setValue(true)
  })

  const hasState = (name: string): boolean => Boolean(stateRegistry.get(name))
  const hosts = makeHosts(globals)
  const targets = makeTargets(() => state$.getValue(), hasState)

  /** For the `href` of a link. A state that this app does not have has none. */
  function getHref({ name, params }: StateTarget, options: TransitionOptions = {}): string | undefined {
    return stateService.href(name || state$.getValue().name, params, { inherit: options.inherit ?? true }) ?? undefined
  }
  /** In the phone app the path stands behind a "#". */
  const getAbsolutePathOfState = (name: string, params?: object): string =>
    hosts.getAppUrl((getHref({ name, params }) ?? '/').replace(/^#!?/, ''))
  const hrefOf =
    <Place>(getTarget: (place: Place) => StateTarget) =>
    (place: Place & { absolute?: boolean }): string => {
      const target = getTarget(place)
      return place.absolute ? getAbsolutePathOfState(target.name, target.params) : (getHref(target) ?? '')
    }

  function openInNewTab(url: string | undefined): void {
    if (!url || !isSafeAddress(url)) return
    const { href, pathname, search, hash } = new URL(url.replace(/^#!?/, ''), hosts.getAppUrl('/'))
    if (DesktopShell.openWindow && hosts.isInAppUrl(href)) DesktopShell.openWindow(pathname + search + hash)
    else if (DesktopShell.openUrl) DesktopShell.openUrl(href)
    else window.open(href, globals.isMobileApp ? '_system' : '_blank', 'noopener')
  }

  /** Rejects when the router refuses or fails. The shell shows that, so nobody has to wait for it. */
  function goToState({ name, params, options, event }: StateTarget & UrlOptions): Promise<unknown> {
    return untracked(() => {
      if (!event || !didUserIntentToOpenContentInANewTab(event)) return stateService.go(name || '.', params, options)
      return Promise.resolve(openInNewTab(getHref({ name, params }, options)))
    })
  }
  const goTo =
    <Place extends object>(getTarget: (place: Place) => StateTarget) =>
    (place = {} as Place & UrlOptions): Promise<unknown> =>
      goToState({ ...untracked(() => getTarget(place)), options: place.options, event: place.event })
  const goToViewState = goTo<ViewPlace>(targets.getViewState)
  const goToEntryState = goTo(targets.getEntryState)

  function getStateFromUrl({ url }: { url: string }): Required<StateTarget> | null {
    const parts = parseUrl(url.replace(/^#!?(?=\/)/, ''))
    try {
      const found =
        parts && urlService.match({ path: parts.pathname || '/', search: parts.params, hash: parts.hash.slice(1) })
      const name = (found?.rule as { state?: StateDeclaration } | undefined)?.state?.name
      return found && name ? { name, params: found.match } : null
    } catch {
      // A path with broken escapes.
      return null
    }
  }

  /** Fit for addresses that strangers wrote: what is not a screen of this app leads home. */
  function openInAppUrl(url: string | null | undefined, options?: TransitionOptions): Promise<unknown> {
    const target = url && hosts.isInAppUrl(url) ? getStateFromUrl({ url }) : null
    // The router leaves out of the address what no state declares.
    const language = target && parseUrl(url as string)?.params.lang
    const custom = language && { custom: { language } }
    return goToState({ ...(target ?? { name: 'index' }), options: { inherit: false, ...custom, ...options } })
  }

  function openChatForActivity(
    { uuid, listEntryShortId, listShortId, workspaceShortId }: ChatActivity,
    options?: TransitionOptions,
  ): Promise<unknown> {
    const target = untracked(() => {
      if (listEntryShortId)
        return targets.getEntryState({ listShortId: listShortId ?? undefined, entryAllId: listEntryShortId })
      if (listShortId) return targets.getListState({ listShortId, activityUUID: uuid })
      return workspaceShortId ? targets.getWorkspaceState({ workspaceShortId, activityUUID: uuid }) : undefined
    })
    if (!target) return Promise.resolve()
    const current = peek(state$)
    const placeOf = (params: object) =>
      omitBy(params as Record<string, unknown>, (value, key) => isNil(value) || key === 'activity')
    const isHere =
      target.name === current.name && isEqual(placeOf({ ...current.params, ...target.params }), placeOf(current.params))
    return goToState({ ...target, options: isHere ? { ...options, location: 'replace' } : options })
  }

  /** Calls back when another place opens than this one, or something beside it. */
  function onceLeft({ name, params }: StateTarget, leave: () => void): Stop {
    const stop = state$.onChange(() => {
      if (stateService.includes(name, omitBy(params ?? {}, isNil))) return
      stop()
      leave()
    })
    return stop
  }

  return {
    normalizeUrl,
    parseUrl,
    getURLRegExpString,
    isValidUrl,
    stringifyQuery,
    getResourceIdFromUrl,
    ...hosts,
    ...makePublicLinks(hosts),
    ...targets,
    state$: state$.readOnly(),
    initialStateTransitionIsDone$: isDone$.readOnly(),
    onceLeft,
    /** A screen that this app does not have is not offered. */
    hasState,
    getStateFromUrl,

    getHref,
    getAbsolutePathOfState,
    getListHref: hrefOf<ListPlace>(targets.getListState),
    getEntryHref: hrefOf(targets.getEntryState),
    getWorkspaceHref: hrefOf(targets.getWorkspaceState),
    getAttributesForLink({ url }: { url: string }): { href?: string; target?: string; rel?: string } {
      if (url.startsWith('mailto:')) return { href: url }
      if (!isSafeAddress(url)) return {}
      const outside = { ...linkTo(url), target: '_blank' }
      if (!hosts.isInAppUrl(url)) return outside
      if (!globals.isMobileApp) return { href: url }
      const target = getStateFromUrl({ url })
      return target ? { href: getHref(target, { inherit: false }) } : outside
    },

    goToState,
    goToListState: goTo<ListPlace>(targets.getListState),
    goToViewState,
    goToEntryState,
    goToWorkspaceState: goTo(targets.getWorkspaceState),
    goToUserViewState: goTo(targets.getUserViewState),
    goToResourceState: goTo(targets.getResourceState),
    openChatForActivity,
    reloadListViewState({ listShortId, viewShortId }: { listShortId: string; viewShortId: string }): Promise<unknown> {
      const { params } = peek(state$)
      if (params.v === viewShortId) return stateService.reload()
      return params.entryAllId && params.listShortId === listShortId
        ? goToEntryState({ viewShortId })
        : goToViewState({ listShortId, viewShortId })
    },
    leaveEntryStateIfNeeded: (): Promise<unknown> =>
      peek(state$).name.endsWith('.entry') ? goToState({ name: '^' }) : Promise.resolve(),

    openInNewTab,
    openInAppUrl,
    openInApp(url: string, { type }: { type: AppType }): unknown {
      if (type === globals.appType) return openInAppUrl(url)
      const desktop = findService(Injector, 'TavrikDesktopService')
      return desktop ? desktop.openUrlInApp({ url, appType: type }) : openInNewTab(hosts.convertToAppUrl(url, { type }))
    },
    openMail({ to = '', subject, body }: { to?: string; subject?: string; body?: string }): void {
      const address = `mailto:${encodeURI(to)}${stringifyQuery({ subject, body })}`
      if (DesktopShell.openUrl || globals.isMobileApp) openInNewTab(address)
      else location.href = address
    },
  }
}
