/** Entries on their way into a list of another type. */
import { expect, test } from 'vitest'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openList } from '../server/lists/testing'
import { browser, client, maxTestWaitMs, tokenCookieFor } from './testing'

/** How the fields of the other list are called, and under which key an entry holds their main value. */
const otherFields = {
  // Only a number of the same name is proposed for one.
  Number: ['Number', 'number'],
  Date: ['When', 'date'],
  Persons: ['Who', 'persons'],
  Checkbox: ['Agreed', 'checked'],
  Link: ['Page', 'link'],
} as const satisfies Partial<Record<FieldTypeName, readonly [string, string]>>

test('the 50 of 80 tasks that a filter leaves move into a database, with the value of each mapped field', {
  timeout: 300_000,
}, async ({ onTestFinished }) => {
  const { ask, list, listId, workspaceId, field, addField, url, signInSample, runtime } = await openList({ client })
  const user = await ask('GET auth/currentuser')
  const act = runtime.actAs({ user })
  const ownFields = {
    Number: await addField('Number'),
    Date: field('dueDate'),
    Persons: field('assignments'),
    Checkbox: await addField('Checkbox'),
    Link: await addField('Link'),
  }
  const names = Object.keys(otherFields) as (keyof typeof otherFields)[]
  const makeValue = (name: (typeof names)[number], index: number) =>
    ({
      Number: index * 1.5,
      Date: `2031-03-${String((index % 28) + 1).padStart(2, '0')}`,
      Persons: index % 2 ? [user.id] : [],
      Checkbox: index % 3 === 0,
      Link: `https://example.org/${index}`,
    })[name]
  const entries = Array.from({ length: 80 }, (_, index) => ({
    uuid: createUUID(),
    ...toValue(`${field('title').uuid}_text`, `${index < 50 ? 'Invite' : 'Call'} ${index}`),
    ...Object.assign(
      {},
      ...names.map(name => toValue(`${ownFields[name].uuid}_${otherFields[name][1]}`, makeValue(name, index))),
    ),
  }))
  await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries })

  const other = await ask('POST workspaces/:workspaceAllId/lists', { name: 'People' }, { workspaceAllId: workspaceId })
  const into = { listAllId: other.id }
  for (const name of names) {
    const elementcategory = elementcategoriesByName[name].id
    await ask(
      'POST lists/:listAllId/elements',
      [{ uuid: createUUID(), name: otherFields[name][0], elementcategory }],
      into,
    )
  }
  const others = await ask('GET lists/:listAllId/elements', into)
  const title = others.find(({ isPrimary }) => isPrimary)

  const context = await browser.newContext({ locale: 'en', viewport: { width: 1600, height: 900 } })
  onTestFinished(() => context.close())
  context.setDefaultTimeout(maxTestWaitMs)
  await context.addCookies([tokenCookieFor(url, signInSample('mara'))])
  const page = await context.newPage()
  const { shortId } = await ask('GET lists/:listAllId', list)
  await page.goto(`${url}/c/${shortId}/tasks`)
  await page.getByPlaceholder('Search in this list').fill('invite')
  await page.getByText('50 tasks').first().waitFor()
  await page.getByRole('checkbox', { name: 'Select all' }).click()
  await page.getByRole('button', { name: 'Move tasks' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('table').waitFor()
  await dialog.getByRole('button', { name: 'Move', exact: true }).click()
  await page.getByText('50 tasks moved to People').waitFor()

  const read = (from: typeof into) => ask('POST lists/:listAllId/entries/filter', { limit: 100 }, from)
  await expect.poll(() => read(list)).toHaveLength(30)
  const moved = await read(into)
  const valuesOf = (entry: object) =>
    names.map(name => {
      const { uuid } = others.find(({ name: given }) => given === otherFields[name][0]) as { uuid: string }
      return entry[`${uuid}_${otherFields[name][1]}` as keyof typeof entry]
    })
  const numberIn = (entry: object) => Number(String(entry[`${title?.uuid}_text` as keyof typeof entry]).split(' ')[1])
  expect(moved.map(numberIn).sort((one, two) => one - two)).toEqual(entries.slice(0, 50).map((_, index) => index))
  expect(moved.map(valuesOf)).toEqual(moved.map(entry => names.map(name => makeValue(name, numberIn(entry)))))
})
