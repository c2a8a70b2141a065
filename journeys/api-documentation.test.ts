/** What is written about the API is so: every request that is served is there, and every example does what it shows. */
import { expect, test } from 'vitest'
import { checked } from '#contract/check'
import { findRequest } from '#contract/define'
import { staffRequests } from '#contract/staff'
import { createUUID } from '#shared/utils/random'
import { apiDocumentationData, documentedRequests } from '../client/api-documentation/content/documentation'
import { apiDocumentationOverviewPages } from '../client/api-documentation/written/overview-pages'
import { openList } from '../server/lists/testing'
import { startServer } from '../server/testing'
import { requestNames } from './secrets/asking'
import { openApp } from './testing'

/** What browsers and other services are led through: no program of anybody's asks these. */
const isStep = (name: string) =>
  /^\w+ (auth\/|scim\/|users\/me\/oauth\/|\/|organizations\/:organizationId\/(saml|scim))/.test(name)

test('every request that the server answers is documented, and none besides', () => {
  const served = new Set([...requestNames, 'POST auth/logout'])
  const documented = new Set<string>(documentedRequests)
  const missing = [...served].filter(name => !(documented.has(name) || name in staffRequests || isStep(name)))
  expect(missing).toEqual([])
  expect([...documented].filter(name => !served.has(name))).toEqual([])
  const routes = apiDocumentationData.groups.flatMap(group => group.routes.map(({ id }) => `${group.id}/${id}`))
  expect(new Set(routes).size).toBe(documented.size)
})

test('every example of a body has the form that its request asks for', () => {
  const names = new Map(documentedRequests.map(name => [name.replace(' ', ' /api/v1/'), name]))
  const refused = apiDocumentationData.groups.flatMap(({ routes }) =>
    routes.flatMap(({ href, request: { method, exampleRendered } }) => {
      const name = names.get(`${method} ${href}`) ?? ''
      const { body } = findRequest(name) ?? {}
      if (!body || !exampleRendered) return []
      try {
        checked(JSON.parse(exampleRendered), body)
        return []
      } catch (error) {
        return [`${name}: ${(error as Error).message}`]
      }
    }),
  )
  expect(refused).toEqual([])
})

test('the bodies shown for everyday requests do what they are for', async () => {
  const { url, signIn, list, workspaceId, field } = await openList()
  const { apiKey } = await signIn()('POST users/me/apikey')
  const shown = new Map(
    apiDocumentationData.groups.flatMap(({ routes }) =>
      routes.map(({ href, request }) => [`${request.method} ${href.replace('/api/v1/', '')}`, request.exampleRendered]),
    ),
  )
  const titleId = field('title').uuid
  const values = { ...list, workspaceAllId: workspaceId, entryAllId: '', viewAllId: '' }
  const refused: unknown[] = []
  for (const name of [
    'POST workspaces',
    'PUT workspaces/:workspaceAllId',
    'POST workspaces/:workspaceAllId/lists',
    'PUT lists/:listAllId',
    'POST lists/:listAllId/elements',
    'POST lists/:listAllId/entries',
    'PUT lists/:listAllId/entries/:entryAllId',
    'POST lists/:listAllId/entries-bulk',
    'POST lists/:listAllId/entries/filter',
    'POST lists/:listAllId/entries/filter/total',
    'POST users/me/lists/:listAllId/activities',
    'POST users/me/lists/:listAllId/entries/:entryAllId/activities',
    'POST users/me/workspaces/:workspaceAllId/activities',
    'POST lists/:listAllId/views',
    'PUT lists/:listAllId/views/:viewAllId',
    'PUT lists/:listAllId/publish',
    'POST lists/:listAllId/invites',
    'POST workspaces/:workspaceAllId/invites',
    'POST users/me/tags',
    'PUT users/me/profile',
  ]) {
    const [method, path = ''] = name.split(' ')
    const own = createUUID()
    if (name === 'POST lists/:listAllId/entries') values.entryAllId = own
    if (name === 'POST lists/:listAllId/views') values.viewAllId = own
    const body = shown
      .get(name)
      ?.replaceAll('3f0e8c1a-52b4-4d0f-9a55-8f6f4f7f2a10', own)
      .replaceAll('1f3c9c52-6c0b-4b44-8c54-6a0e9b4e7d01', titleId)
      .replace('"elementId": 5', `"elementId": ${field('title').id}`)
    const response = await fetch(
      `${url}/api/v1/${path.replace(/:(\w+)/g, (_, key: keyof typeof values) => String(values[key]))}`,
      { method, headers: { authorization: `Bearer ${apiKey}`, 'content-type': 'application/json' }, body },
    )
    if (!response.ok) refused.push([name, (await response.json()).error.message, body])
  }
  expect(refused).toEqual([])
})

/** Says where the answer lacks something that is shown, or has it in another form. */
function differences(shown: unknown, given: unknown, path = 'answer'): string[] {
  if (Array.isArray(shown)) {
    if (!Array.isArray(given)) return [`${path} is no list`]
    return shown.length ? differences(shown[0], given[0], `${path}[0]`) : []
  }
  if (typeof shown !== 'object' || shown === null)
    return typeof shown === typeof given ? [] : [`${path} is ${JSON.stringify(given)}`]
  return Object.entries(shown).flatMap(([key, value]) =>
    differences(value, (given as Record<string, unknown> | undefined)?.[key], `${path}.${key}`),
  )
}

/** Ids are the server's. What the page shows for one stands for that one in all that follows. */
function noteIds(shown: unknown, given: unknown, ids: Map<string, string>, key = ''): void {
  if (typeof shown === 'object' && shown !== null)
    for (const [name, value] of Object.entries(shown))
      noteIds(value, (given as Record<string, unknown> | undefined)?.[name], ids, Array.isArray(shown) ? key : name)
  else if (/^(id|uuid)$/.test(key)) ids.set(String(shown), String(given))
}

test('the examples of the written pages answer as they show', async () => {
  const { url, signIn } = await startServer()
  const { apiKey } = await signIn()('POST users/me/apikey')
  const ids = new Map<string, string>()
  const filledIn = (text: string) =>
    text.replace(/[\da-f]{8}-[\da-f-]{27}|(?<![\w-])\d+(?![\w-])/g, shown => ids.get(shown) ?? shown)
  const blocks = apiDocumentationOverviewPages.flatMap(({ id, text }) =>
    [...text.matchAll(/```http\n([\s\S]+?)\n```(?:\n\n```json\n([\s\S]+?)\n```)?/g)].map(
      ([, request = '', answer]) => ({
        page: id,
        request,
        shown: answer && JSON.parse(answer),
      }),
    ),
  )
  expect(blocks.length).toBeGreaterThan(10)
  for (const { page, request, shown } of blocks) {
    const [head = '', body] = filledIn(request).split('\n\n')
    const [first = '', ...headers] = head.split('\n')
    const [method, path] = first.split(' ')
    const response = await fetch(url + path, {
      method,
      headers: headers.map((line): [string, string] => {
        const [name = '', value = ''] = line.split(': ')
        return [name, value.replace('YOUR_API_KEY', apiKey)]
      }),
      body,
    })
    const given = await response.json()
    const failed = response.ok ? undefined : given.error.code
    expect({ page, request: first, failed }).toEqual({ page, request: first, failed: shown?.error?.code })
    expect({ page, request: first, differs: shown ? differences(shown, given) : [] }).toMatchObject({ differs: [] })
    noteIds(shown, given, ids)
  }
})

test('a visitor follows a link to one request, opens what it answers, and finds others', async () => {
  const app = await openApp()
  const page = await app.visitAs(undefined, '/docs/api/lists/get-api-v1-lists-listallid', {
    viewport: { width: 1440, height: 900 },
  })
  await page.getByRole('heading', { name: 'Get a list', exact: true }).waitFor()
  await page.getByRole('button', { name: /^404/ }).click()
  const details = page.getByRole('complementary', { name: 'Response 404' })
  await details.getByRole('button', { name: 'Error', exact: true }).click()
  await page.getByRole('complementary', { name: 'Error' }).getByText('"description"').first().waitFor()
  const menu = page.getByRole('navigation', { name: 'Contents' })
  await menu.getByRole('searchbox').fill('TOKEN')
  await menu.getByRole('link', { name: /Token Exchange Endpoint/ }).click()
  await page.getByRole('heading', { name: 'Token Exchange Endpoint' }).waitFor()
  expect(await menu.getByRole('heading', { name: 'Overview' }).count()).toBe(0)
  expect(page.url()).toContain('/docs/api/authentication/post-api-v1-oauth-token')
})
