import { expect, test } from 'vitest'
import { dayLength } from '#shared/dates/zones'
import { anja, openServer } from '../accounts/testing'
import { translatorIn } from '../texts'
import { allTemplates } from './templates'

test('a visitor finds templates in their language; whoever copies one has its entries and views, and no part in the original', async () => {
  const { guest, enter } = await openServer()
  const [english, german] = await Promise.all(['en', 'de-AT'].map(language => guest('GET templates', { language })))
  expect(english?.templates.map(({ id }) => id)).toEqual(allTemplates.map(({ number }) => number))
  expect([english, german].map(answer => answer?.templates[0]?.name)).toEqual(['Client project', 'Kundenprojekt'])
  expect(english?.categoryDetails.map(({ templateUUIDReferences }) => templateUUIDReferences.length)).toSatisfy(
    (counts: number[]) => counts.length === 4 && Math.min(...counts) >= 3,
  )

  // The account that owns them is not the first of the server, and nobody gets in as it.
  await guest('POST auth/register', anja)
  const { ask, user } = await enter(anja.email)
  expect(user).toMatchObject({ isSuperAdmin: true, appInstances: [] })
  expect((await ask('GET templates')).templateErrors).toEqual([])

  const workspaceAllId = (await ask('POST workspaces', { name: 'Mine' })).id
  for (const { listToClone, workspaceToClone } of german?.templates ?? []) {
    if (listToClone)
      await ask(
        'POST clone/template/list/:listAllId/workspace/:workspaceAllId',
        { name: listToClone.name },
        { listAllId: listToClone.id, workspaceAllId },
      )
    else
      await ask(
        'POST clone/template/source-workspace/:workspaceAllId/target-workspace/:targetWorkspaceAllId',
        {},
        { workspaceAllId: workspaceToClone?.id as number, targetWorkspaceAllId: workspaceAllId },
      )
  }
  const [mine] = await ask('GET users/me/workspacesWithLists')
  const inGerman = translatorIn('de')
  const contents = allTemplates.flatMap(({ lists }) => lists)
  expect(mine?.lists?.map(({ name }) => name)).toEqual(contents.map(({ name }) => inGerman(name)))
  for (const [index, { entries, views }] of contents.entries()) {
    const at = { listAllId: mine?.lists?.[index]?.id as number }
    const copied = await ask('POST lists/:listAllId/entries/filter', {}, at)
    expect(copied.length).toBeGreaterThanOrEqual(entries.length)
    const names = (await ask('GET users/me/lists/:listAllId/views', at)).map(({ name }) => name)
    expect(names).toEqual(views.map(({ name }) => inGerman(name)))
  }
  const { listToClone } = english?.templates[0] ?? {}
  const change = { listAllId: listToClone?.id as number }
  expect((await ask('PUT lists/:listAllId', { name: 'Taken' }, change)).error?.code).toBeDefined()
  const [owner] = (await ask('GET lists/:listAllId/accesses', change)).users
  expect((await ask('GET users', { query: owner?.username })).users).toEqual([])
})

test('of the steps of newcomers a number too large for the table is left out, and a flood is refused', async () => {
  const { guest, enter, database } = await openServer()
  await guest('POST auth/register', anja)
  const { ask } = await enter(anja.email)
  const tell = (count: number) => ask('POST users/me/onboarding/events', { event: { name: 'in-app-started', count } })
  await tell(1e300)
  expect(database.prepare('SELECT name, count FROM onboardingEvents').all()).toEqual([
    { name: 'in-app-started', count: null },
  ])
  for (let sent = 0; sent < 400; sent++) await tell(3)
  const { kept } = database.prepare('SELECT count(*) AS kept FROM onboardingEvents').get() as { kept: number }
  expect(kept).toBeLessThan(350)
})

test('dates that have grown old come near again, and keep their weekday', async () => {
  const { guest, database } = await openServer()
  const [first] = (await guest('GET templates')).templates
  const at = { listAllId: first?.listToClone?.id as number }
  const readDays = async () => {
    const elements = await guest('GET lists/:listAllId/elements', at)
    const due = elements.find(({ resourceRole }) => resourceRole === 'dueDate')?.uuid
    const entries = await guest('POST lists/:listAllId/entries/filter', {}, at)
    return entries.map(entry => Date.parse(entry[`${due}_date`] as string) / dayLength).sort((a, b) => a - b)
  }
  const before = await readDays()
  database.prepare('UPDATE templates SET dated_on = dated_on - 17').run()
  await guest('GET templates')
  expect(await readDays()).toEqual(before.map(day => day + 14))
})
