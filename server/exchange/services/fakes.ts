/**
 * Other services for tests, as far as their public APIs are asked. They remember what they were asked, and can be told to be busy.
 */
import { createHash } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'

export const goodToken = 'good-token'
const range = (count: number) => Array.from({ length: count }, (_, place) => place)
/** Ids of Trello begin with the time. Later ones are larger. */
const trelloId = (place: number) => `6500${place.toString(16).padStart(20, '0')}`

export const boardId = trelloId(1)
const card = (place: number) => ({
  id: trelloId(1000 + place),
  name: `Card ${place}`,
  pos: place,
  desc: place ? '' : 'With **force**',
  due: place ? null : '2031-03-04T09:30:00.000Z',
  start: null,
  dueComplete: place === 1,
  idList: place < 3 ? 'doing' : 'ideas',
  idLabels: place ? [] : ['urgent'],
  members: place ? [] : [{ fullName: 'Mara Lindqvist' }],
  checklists: place
    ? []
    : [
        { id: 'b', name: 'Bring', pos: 2, checkItems: [{ id: '1', name: 'Cup', pos: 1, state: 'complete' }] },
        {
          id: 'a',
          name: 'Steps',
          pos: 1,
          checkItems: [
            { id: '3', name: 'Pour', pos: 2, state: 'incomplete', due: '2031-03-03T08:00:00.000Z' },
            { id: '2', name: 'Boil', pos: 1, state: 'complete', due: null },
          ],
        },
      ],
})
const cards = range(260).map(card)

const asanaTask = (place: number) => ({
  gid: String(place),
  name: `Task ${place}`,
  notes: place ? '' : 'Plain *words*',
  completed: place === 1,
  created_at: '2030-01-02T03:04:05.000Z',
  due_on: place ? null : '2031-03-04',
  start_on: place ? null : '2031-03-01',
  num_subtasks: place ? 0 : 1,
  tags: place ? [] : [{ name: 'Urgent' }],
  memberships: [{ project: { gid: '7' }, section: { name: place < 3 ? 'Doing' : 'Ideas' } }],
})
const todoTask = (place: number) => ({
  title: `Todo ${place}`,
  status: place === 1 ? 'completed' : 'notStarted',
  body: place
    ? { content: '', contentType: 'text' }
    : { content: '<html><body><b>Now</b></body></html>', contentType: 'html' },
  dueDateTime: place ? null : { dateTime: '2031-03-04T00:00:00.0000000', timeZone: 'UTC' },
  createdDateTime: '2030-01-02T03:04:05.1234567Z',
  categories: [],
  checklistItems: place ? [] : [{ displayName: 'Step', isChecked: true }],
})

type Answers = (url: URL) => unknown
const answerTrello: Answers = ({ pathname, searchParams }) => {
  if (pathname === '/1/members/me') return { id: 'me' }
  if (pathname === '/1/members/me/boards')
    return [
      {
        id: boardId,
        name: 'Tea',
        idOrganization: 'o1',
        organization: { id: 'o1', name: 'kitchen', displayName: 'Kitchen' },
      },
      { id: trelloId(2), name: 'Home', idOrganization: null },
    ]
  if (pathname === `/1/boards/${boardId}`)
    return {
      name: 'Tea',
      lists: [
        { id: 'done', name: 'Done', pos: 3 },
        { id: 'ideas', name: 'Ideas', pos: 1 },
        { id: 'doing', name: 'Brewing', pos: 2 },
      ],
      labels: [{ id: 'urgent', name: '', color: 'red_dark' }],
    }
  if (pathname === `/1/boards/${boardId}/cards/visible`) {
    const older = cards.filter(({ id }) => id < (searchParams.get('before') ?? '~'))
    return older.reverse().slice(0, Number(searchParams.get('limit')))
  }
  return undefined
}
const answerAsana: Answers = ({ pathname, searchParams }) => {
  const page = (all: object[]) => {
    const from = Number(searchParams.get('offset') ?? 0)
    const to = from + Number(searchParams.get('limit'))
    return { data: all.slice(from, to), next_page: to < all.length ? { offset: String(to) } : null }
  }
  if (pathname === '/api/1.0/users/me') return { data: { workspaces: [{ gid: '1', name: 'Kitchen' }] } }
  if (pathname === '/api/1.0/projects') return { data: [{ gid: '7', name: 'Tea' }] }
  if (pathname === '/api/1.0/projects/7') return { data: { name: 'Tea' } }
  if (pathname === '/api/1.0/projects/7/sections') return page(['Ideas', 'Doing'].map(name => ({ name })))
  if (pathname === '/api/1.0/tasks') return page(range(130).map(asanaTask))
  if (pathname === '/api/1.0/tasks/0/subtasks') return page([{ ...asanaTask(9), name: 'Step', due_on: '2031-03-02' }])
  return undefined
}
const answerMicrosoft: Answers = ({ pathname, searchParams, origin }) => {
  const folders = [
    { id: 'f1=', displayName: 'Tea' },
    { id: 'f2=', displayName: 'Shared', isOwner: false },
  ]
  if (pathname === '/v1.0/me/todo/lists/delta') return { value: folders }
  const [, id, isTasks] = /^\/v1\.0\/me\/todo\/lists\/([^/]+)(\/tasks)?$/.exec(decodeURIComponent(pathname)) ?? []
  const folder = folders.find(folder => folder.id === id)
  if (!folder || !isTasks) return folder
  const from = Number(searchParams.get('$skip') ?? 0)
  const next = `${origin}${pathname}?$expand=checklistItems&$top=100&$skip=${from + 100}`
  return {
    value: range(130)
      .map(todoTask)
      .slice(from, from + 100),
    ...(from + 100 < 130 && { '@odata.nextLink': next }),
  }
}

/** What browsers open, to ask for permission. Everybody gives it at once. */
function answerWindow({
  pathname,
  searchParams,
}: URL): { status: number; html?: string; location?: string } | undefined {
  if (pathname === '/1/authorize') {
    const target = JSON.stringify(new URL(searchParams.get('return_url') ?? '').origin)
    return { status: 200, html: `<script>opener.postMessage(${JSON.stringify(goodToken)}, ${target})</script>` }
  }
  if (!['/-/oauth_authorize', '/authorize'].includes(pathname)) return undefined
  const back = new URL(searchParams.get('redirect_uri') ?? '')
  back.searchParams.set('state', searchParams.get('state') ?? '')
  back.searchParams.set('code', searchParams.get('code_challenge') ?? '')
  return { status: 302, location: back.href }
}
/** The code is the challenge of whoever may trade it. */
function answerTrade(body: string): object | undefined {
  const given = new URLSearchParams(body)
  const challenge = createHash('sha256')
    .update(given.get('code_verifier') ?? '')
    .digest('base64url')
  const isRight = given.get('code') === challenge && given.get('client_secret') === 'known'
  return isRight ? { access_token: goodToken, token_type: 'bearer' } : undefined
}

const tokenOf = ({ headers }: IncomingMessage, { searchParams }: URL) =>
  searchParams.get('token') ?? headers.authorization?.replace('Bearer ', '')

/** Pages of other sites may ask. */
const open = { 'access-control-allow-origin': '*', 'access-control-allow-headers': 'authorization' }

type FakeRequest = IncomingMessage & { body: string }

/** `busyFor` counts down the requests that are put off. */
export function makeServices() {
  const state = { busyFor: 0 }
  function answerRequest(request: FakeRequest, response: ServerResponse): unknown {
    const url = new URL(request.url ?? '', `http://${request.headers.host}`)
    const answer = (status: number, body: unknown, headers = {}) =>
      response.writeHead(status, { ...open, 'content-type': 'application/json', ...headers }).end(JSON.stringify(body))
    const shown = answerWindow(url)
    if (shown) {
      const { status, html = '', location = '' } = shown
      return response.writeHead(status, { 'content-type': 'text/html', ...(location && { location }) }).end(html)
    }
    if (request.method === 'OPTIONS') return answer(204, undefined)
    if (['/-/oauth_token', '/token'].includes(url.pathname)) {
      const traded = answerTrade(request.body)
      return answer(traded ? 200 : 400, traded ?? { error: 'invalid_grant' })
    }
    if (state.busyFor > 0) {
      state.busyFor--
      return answer(429, {}, { 'retry-after': '0' })
    }
    if (tokenOf(request, url) !== goodToken) return answer(401, 'invalid token')
    const found = answerTrello(url) ?? answerAsana(url) ?? answerMicrosoft(url)
    return answer(found === undefined ? 404 : 200, found ?? {})
  }
  return { state, answerRequest }
}
