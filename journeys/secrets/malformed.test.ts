/** Whatever stands in a body or a query, it is refused or carried out: it is never a fault of the server. */

import { expect, test, vi } from 'vitest'
import { checked } from '#contract/check'
import { findRequest } from '#contract/define'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import type { Descriptions } from '#shared/utils/validate'
import { isReading, listWays, type RequestValues, requestNames, send } from './asking'
import { openWorld } from './world'

const odd = [null, -1, 0.5, 1e300, '', 'x', [], [null], [{}], [[]], {}, { x: null }]

/** What its description refuses gets no further, so it need not be sent. */
function passes(values: unknown, descriptions: Descriptions): boolean {
  try {
    return Boolean(checked(values, descriptions))
  } catch (error) {
    return !(error instanceof TavrikError)
  }
}

function spoil(asked: RequestValues): RequestValues[] {
  const described = findRequest(asked.name)
  if (!described || described.isUpload) return []
  const { body = {}, query = {} } = described
  const vary = (values: object, descriptions: Descriptions) =>
    Object.entries(descriptions).flatMap(([key, description]) =>
      odd.filter(value => passes({ [key]: value }, { [key]: description })).map(value => ({ ...values, [key]: value })),
    )
  const bodies = 'anyBody' in described ? odd : [...(described.body ? [null] : []), ...vary(asked.body as object, body)]
  const inPath = [...asked.name.matchAll(/:(\w+)/g)].map(([, key]) => ({ ...asked.address, [key as string]: 'x' }))
  return [
    ...bodies.map(body => ({ ...asked, body })),
    ...[...inPath, ...vary(asked.address, query)].map(address => ({ ...asked, address })),
  ]
}

/** These would only wait for the hash of a password. */
const isSlow = (name: string) => Object.keys(findRequest(name)?.body ?? {}).some(key => /password/i.test(key))

test('odd values in any place of any request', { timeout: 300_000 }, async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const world = await openWorld('owner')
  const faults: string[] = []
  const ways = requestNames.filter(name => !isSlow(name)).map(name => listWays(world, name)[0] as RequestValues)
  for (const asked of ways.flatMap(spoil)) {
    const { status } = await send(world, asked)
    if (status >= 500) faults.push(`${asked.name} ${JSON.stringify([asked.address, asked.body])}`)
  }
  expect(faults).toEqual([])
})

test('odd values that a member gets into an entry keep nobody from reading', { timeout: 300_000 }, async () => {
  const world = await openWorld('member')
  const { list, seen, other } = world
  const elements = await world.ask('GET lists/:listAllId/elements', list)
  const ofFields = elements.flatMap(({ uuid, elementcategory }) =>
    Object.keys(elementcategoriesById[elementcategory].businessDataDefinition).map(key => `${uuid}_${key}`),
  )
  const waiting = world.field('dependencies').uuid
  const bodies = [
    ...[...ofFields, 'uuid', 'sortOrder', 'checklists', 'occurrence', 'originData', 'created_at'].flatMap(key =>
      odd.map(value => ({ [key]: value })),
    ),
    ...odd
      .flatMap(value => [value, { type: value }, { lag: value }])
      .map(tag => ({
        [`${waiting}_references`]: [other.entry.uuid],
        [`${waiting}_tags`]: { [other.entry.uuid]: tag },
      })),
  ]
  const usual = {
    [`${world.field('dueDate').uuid}_date`]: '2031-03-04',
    [`${world.field('title').uuid}_text`]: seen.entry.displayString,
  }
  const writes = bodies.map(body => ({
    name: 'POST lists/:listAllId/entries',
    address: list,
    body: { ...usual, ...body },
  }))
  const faults: string[] = []
  for (const asked of [...writes, ...requestNames.filter(isReading).flatMap(name => listWays(world, name))]) {
    if ((await send(world, asked)).status >= 500) faults.push(`${asked.name} ${JSON.stringify(asked.body)}`)
  }
  expect(faults).toEqual([])
})
