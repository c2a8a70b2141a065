import ICAL from 'ical.js'
import { expect, test } from 'vitest'
import type { FilterTree } from '#contract/entries'
import type { User } from '#contract/users'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openList } from './testing'

test('the calendar of a list shows what the member sees who made its link, until that link is another', async () => {
  const { ask, list, listId, field, share, url, stages, runtime } = await openList()
  const act = runtime.actAs({ user: (await ask('GET auth/currentuser')) as User })
  const title = field('title')
  const due = field('dueDate')
  const notes = field('notes')
  const add = (name: string, date: object, more: object = {}) =>
    ask(
      'POST lists/:listAllId/entries',
      {
        uuid: createUUID(),
        ...toValue(`${title.uuid}_text`, name),
        ...Object.fromEntries(Object.entries(date).map(([key, value]) => [`${due.uuid}_${key}`, value])),
        ...more,
      },
      list,
    )
  await add(
    'Bread, butter; and\nmilk',
    { date: '2031-03-02' },
    {
      [`${notes.uuid}_text`]: '<p>A, <b>B</b></p><p>C &amp; D</p>',
      [`${notes.uuid}_textType`]: 'html',
    },
  )
  await add('Fair', { date: '2031-03-03', endDate: '2031-03-05' })
  await add('Sprint', { date: '2031-03-30', duration: '2 days' })
  await add('Call', { date: '2031-03-02T09:30:00.000Z', hasTime: true, duration: '45 minutes' })
  await add('Done', { date: '2031-04-01' }, toValue(`${field('stage').uuid}_categories`, [stages[2]]))
  await add('Some day', {})
  await add('For ever', { date: '2031-04-02', endDate: '9999-12-31' })
  const archived = await add('Archived', { date: '2031-03-04' })
  await act('DEPRECATE_LIST_ENTRY', { listId, uuid: archived.uuid }, {})

  const hash = createUUID()
  const filter = createUUID()
  const filterTree: FilterTree = {
    AND: { TERMS: [{ elementId: field('stage').id, modus: 'contains', filterCategories: [stages[2]] }] },
  }
  await act('CREATE_LIST_FILTER', { listId, uuid: filter }, { name: 'Done', isPublic: true, filterTree })
  const icalLink = { hash, summaryElementId: title.id, dateElementId: due.id, descriptionElementId: notes.id }
  const { uuid } = await ask('PUT lists/:listAllId', { settings: { icalLink } }, list)
  const read = async (key: string, query = '') => {
    const response = await fetch(`${url}/api/v1/lists/${uuid}/ical/${key}${query}`)
    if (!response.ok) return response.status
    return new ICAL.Component(ICAL.parse(await response.text()))
      .getAllSubcomponents('vevent')
      .map(event =>
        ['summary', 'dtstart', 'dtend', 'description']
          .map(name => event.getFirstPropertyValue(name)?.toString())
          .filter(Boolean),
      )
  }

  const done = ['Done', '2031-04-01', '2031-04-02']
  expect(await read(hash)).toEqual([
    ['Bread, butter; and\nmilk', '2031-03-02', '2031-03-03', 'A, B\n\nC & D'],
    ['Call', '2031-03-02T09:30:00Z', '2031-03-02T10:15:00Z'],
    ['Fair', '2031-03-03', '2031-03-06'],
    ['Sprint', '2031-03-30', '2031-04-01'],
    done,
    ['For ever', '2031-04-02', '9999-12-31'],
  ])
  expect(await read(hash, `?filter=${filter}`)).toEqual([done])
  expect([await read('unknown'), await read(hash, '?filter=unknown')]).toEqual([404, 404])

  // What Jonas sets up shows what he may see, and goes with his access.
  const jonas = await share('jonas', 'listAdmin')
  const own = { ...icalLink, hash: createUUID(), userId: 1 }
  await jonas.ask('PUT lists/:listAllId', { settings: { icalLink: own } }, list)
  expect([await read(own.hash), await read(hash)]).toEqual([expect.any(Array), 404])
  const access = { ...list, accessAllId: jonas.accessUuid }
  const readLink = async () => (await jonas.ask('GET lists/:listAllId', list)).settings?.icalLink
  expect(await readLink()).toMatchObject({ hash: own.hash })
  await ask('PUT lists/:listAllId/accesses/:accessAllId', { roleId: 'readOnlyListUser' }, access)
  expect(await readLink()).toBeUndefined()
  await ask(
    'PUT lists/:listAllId/accesses/:accessAllId',
    { roleId: 'listUser', entryRestrictions: { filter: filterTree } },
    access,
  )
  expect(await read(own.hash)).toEqual([done])
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', access)
  expect(await read(own.hash)).toBe(404)
})

test('nobody makes a list whose calendar sees with the eyes of somebody else, or writes events of their own', async () => {
  const { ask, signIn, signInSample, url, runtime } = await openList()
  const { id: maraId } = await ask('GET auth/currentuser')
  const jonas = signIn(signInSample('jonas'))
  const { id } = await jonas('POST workspaces', { name: 'Own' })
  const icalLink = { hash: createUUID(), userId: maraId }
  const name = 'Plan;\r\nEND:VCALENDAR\nBEGIN:VEVENT\rUID:1'
  const list = await jonas(
    'POST workspaces/:workspaceAllId/lists',
    { name, settings: { icalLink } },
    { workspaceAllId: id },
  )
  const { settings } = runtime.database.prepare('SELECT settings FROM lists WHERE id = ?').get(list.id) as object as {
    settings: string
  }
  expect(JSON.parse(settings).icalLink.userId).toBe((await jonas('GET auth/currentuser')).id)
  const feed = await (await fetch(`${url}/api/v1/lists/${list.uuid}/ical/${icalLink.hash}`)).text()
  expect(feed.match(/^(BEGIN|END|UID).*/gm)?.map(line => line.trim())).toEqual(['BEGIN:VCALENDAR', 'END:VCALENDAR'])
})

test('what repeats stands in the calendar before its day has come', async () => {
  const { ask, list, listId, field, url, runtime } = await openList()
  const act = runtime.actAs({ user: (await ask('GET auth/currentuser')) as User })
  const [title, due] = [field('title'), field('dueDate')]
  const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString().slice(0, 10)
  const values = { ...toValue(`${title.uuid}_text`, 'Stand-up'), ...toValue(`${due.uuid}_date`, inDays(5)) }
  const { id } = await act('CREATE_LIST_ENTRY', { listId, uuid: createUUID() }, values)
  const rule = { type: 'auto', frequency: 'daily', interval: 1, count: 4, timezone: 'UTC' }
  const made = await act('CREATE_RECURRENCE_RULE', { listId }, { elementId: due.id, entryId: id, rule } as never)
  await act('CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE', { listId, id: made.rule.id }, { sequence: 2 })
  const icalLink = { hash: createUUID(), summaryElementId: title.id, dateElementId: due.id }
  const { uuid } = await ask('PUT lists/:listAllId', { settings: { icalLink } }, list)
  const feed = await (await fetch(`${url}/api/v1/lists/${uuid}/ical/${icalLink.hash}`)).text()
  const events = new ICAL.Component(ICAL.parse(feed)).getAllSubcomponents('vevent')
  const read = (name: string) => events.map(event => event.getFirstPropertyValue(name)?.toString())
  expect(read('dtstart')).toEqual([5, 6, 8].map(inDays))
  expect(read('summary')).toEqual(['Stand-up', 'Stand-up', 'Stand-up'])
  expect(new Set(read('uid')).size).toBe(3)
})
