import { memoryLocationPlugin } from '@uirouter/core'
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { homeStates, listStates, workspaceStates } from '#contract/states'
import { createRouter } from '../router'
import { setTexts } from '../text/texts'
import { makeUrlService } from './url-service'
import { getURLRegExpString, normalizeUrl, parseUrl } from './urls'

afterEach(() => vi.unstubAllGlobals())

const name = { value: '', squash: true }
const params: Record<string, object> = {
  list: { listName: name, filter: { value: null } },
  'list.entry': { entryName: name },
}

/** Its links are those of the phone app: the path stands behind a "#". */
function open({ origin = 'https://app.example.com', isMobileApp = false } = {}) {
  vi.stubGlobal('location', new URL(origin))
  const router = createRouter(memoryLocationPlugin)
  for (const [name, { url }] of Object.entries({ ...homeStates, ...listStates, ...workspaceStates })) {
    router.stateRegistry.register({ name, url, params: params[name] as never })
  }
  const globals = { serverUrl: origin, appType: 'base', isMobileApp, marketingUrl: 'https://example.com' }
  return { router, urls: makeUrlService({ TavrikRouter: router, globals, DesktopShell: {} } as never) }
}
type Urls = ReturnType<typeof open>['urls']

test.each([
  ['example.com/a', 'https://example.com/a'],
  ['/c/abc', '/c/abc'],
  ['', ''],
  ['see ftp://example.com', 'ftp://example.com'],
  ['JavaScript://example.com/%0aalert(1)', ''],
])('%j is completed to %j', (given, expected) => expect(normalizeUrl(given)).toBe(expected))

test('an address is split into its parts, whatever its query holds', () => {
  const parts = parseUrl(' https://me@example.com:8080/a/b?a=1&a=2&b&k=x=y&bad=%E0&__proto__=p#end')
  expect(parts).toMatchObject({ protocol: 'https:', host: 'example.com:8080', pathname: '/a/b', hash: '#end' })
  expect(Object.entries(parts?.params ?? {}).join(' ')).toBe('a,2 b, k,x=y bad,%E0 __proto__,p')
  expect(parseUrl('no address')).toBeNull()
})

test.each([
  ['(see www.example.com/a?b=c) now', {}, 'www.example.com/a?b=c'],
  ['at app://me:secret@localhost:4000/x', {}, 'app://me:secret@localhost:4000/x'],
  ['at app://example.com', { httpOnly: true }, undefined],
  ['http://10.0.0.1/a', {}, 'http://10.0.0.1/a'],
  ['http://10.0.0.1/a', { allowIps: false }, undefined],
  ['javascript://example.com/%0aalert(1) data://example.com', {}, undefined],
])('in %j with %o the link is %j', (text, options, expected) =>
  expect(new RegExp(getURLRegExpString(options), 'i').exec(text)?.[0]).toBe(expected),
)

describe('from a list that is open in one of its views', () => {
  test.each<[string, (urls: Urls) => string | undefined, string]>([
    ['the same list keeps its view and name', urls => urls.getListHref({}), '/c/a/plans?v=board'],
    ['unless the view is left out', urls => urls.getListHref({ includeView: false }), '/c/a/plans'],
    ['another list takes nothing along', urls => urls.getListHref({ listShortId: 'b', listName: '計画' }), '/c/b'],
    [
      'an entry of it',
      urls => urls.getEntryHref({ entryAllId: 7, entryName: 'Call Tom!', relativeToCurrentState: true }),
      '/c/a/plans/i/7/call-tom?v=board&activity=x',
    ],
    [
      'an entry of another',
      urls => urls.getEntryHref({ listShortId: 'b', entryAllId: 7, absolute: true }),
      'https://app.example.com/c/b/i/7',
    ],
    ['a workspace', urls => urls.getWorkspaceHref({ workspaceShortId: 'w', openChat: true }), '/w/w?openChat=true'],
  ])('%s', async (_, getHref, expected) => {
    const { urls } = open()
    await urls.goToViewState({ listShortId: 'a', listName: 'Plans', viewShortId: 'board', activityUUID: 'x' })
    expect(getHref(urls)?.replace('#', '')).toBe(expected)
  })
})

test('an entry opens beside a workspace, whose view is not that of a list', async () => {
  const { urls, router } = open()
  await urls.goToWorkspaceState({ workspaceShortId: 'w', viewShortId: 'charts' })
  await urls.goToEntryState({ listShortId: 'a', entryAllId: 7, relativeToCurrentState: true })
  expect(router.urlService.url()).toBe('/w/w/i/a/7?v=charts')
  expect(urls.getListHref({ listShortId: 'a' })).toBe('#/c/a')
  await urls.leaveEntryStateIfNeeded()
  expect(router.urlService.url()).toBe('/w/w?v=charts')
  expect(() => urls.goToResourceState({})).toThrow('getResourceState: No resource provided.')
})

test('another message of the open chat takes the place of the last one in the history', async () => {
  const { urls, router } = open()
  const ways: unknown[] = []
  router.transitionService.onSuccess({}, transition => void ways.push(transition.options().location))
  for (const [listShortId, uuid] of ['a1', 'a2', 'b3'])
    await urls.openChatForActivity({ listShortId, uuid: String(uuid) })
  expect(ways).toEqual([true, 'replace', true])
})

test.each([
  ['/c/a/i?v=board', '/c/a/i?v=board'],
  ['https://app.example.com/c/a/i/7', '/c/a/i/7'],
  ['//evil.example/c/a', '/home'],
  ['/\\evil.example/c/a', '/home'],
  ['javascript:alert(1)', '/home'],
  ['/c/%E0', '/home'],
])('the address %j from a stranger leads to %s', async (url, expected) => {
  const { urls, router } = open()
  await urls.openInAppUrl(url)
  expect(router.urlService.url()).toBe(expected)
})

test('the language that a link names goes with the step, as the address loses it', async () => {
  const { urls, router } = open()
  const languages: unknown[] = []
  router.transitionService.onSuccess({}, transition => void languages.push(transition.options().custom?.language))
  await urls.openInAppUrl('https://app.example.com/c/a/i/7?lang=fr')
  await urls.openInAppUrl('/c/b')
  expect(languages).toEqual(['fr', undefined])
})

test.each([
  ['mailto:tom@example.com', false, { href: 'mailto:tom@example.com' }],
  ['https://elsewhere.example', false, { href: 'https://elsewhere.example', target: '_blank', rel: 'noopener' }],
  [' java\nscript://x/%0aalert(1)', false, {}],
  ['https://app.example.com/c/a', false, { href: 'https://app.example.com/c/a' }],
  ['https://app.example.com/c/a', true, { href: '#/c/a' }],
])('a link to %j, in the phone app: %s', (url, isMobileApp, expected) =>
  expect(open({ isMobileApp }).urls.getAttributesForLink({ url })).toEqual(expected),
)

test.each([
  ['https://app.example.com', 'https://public.example.com'],
  ['http://127.0.0.1:4000', 'http://127.0.0.1:4000'],
  ['https://lists.example.com', 'https://lists.example.com'],
])('what %s publishes lies on %s', (origin, host) => {
  const { urls } = open({ origin })
  const left = { dockMode: 'innerLeft', isOpen: true }
  const closed = { dockMode: 'innerRight' }
  const dockSettings = {
    wikiNavigation: { ...left, sortOrder: 1 },
    calendarUndatedEntries: left,
    entryDetails: left,
    mindmapUnconnectedEntries: closed,
  }
  expect(urls.getPublicListUrl({ listShortId: 'a', listName: 'My Plans', hide: [] })).toBe(`${host}/c/a/my-plans`)
  expect(urls.getPublicListUrl({ listShortId: 'a', viewShortId: 'v', hide: ['views', 'filters'], dockSettings })).toBe(
    `${host}/c/a?v=v&hide=views,filters&dockLeft=calendarUndatedEntries,wikiNavigation`,
  )
  expect(
    urls.getPublicFormUrl({ listShortId: 'a', listName: 'Für Eltern', entry: {}, entryDefaults: { n: '&' } }),
  ).toBe(`${host}/f/a/f%C3%BCr-eltern?entryDefaults=%7B%22n%22%3A%22%26%22%7D`)
})

test('the marketing site has its own names for some languages', () => {
  setTexts({}, 'pt')
  onTestFinished(() => setTexts({}))
  expect(open().urls.getAbsoluteMarketingPath(3)).toBe('https://example.com/pt-br/?page_id=3')
})
