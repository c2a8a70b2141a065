import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { aField, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('among the people to choose from stand those who have not come yet, and those who could do nothing', async () => {
  const { application, server } = await openTestPage()
  const came = { id: 5, uuid: 'five', fullname: 'Jonas Reiter', username: 'jonas-2', registered_at: '2031-01-01' }
  const invited = { id: 4, uuid: 'four', fullname: 'Jonas', username: 'jonas', registered_at: null, emailCount: 1 }
  const reader = { id: 6, uuid: 'six', fullname: 'Nora', username: 'nora', registered_at: '2031-01-01' }
  const roles = { 4: 'listAdmin', 5: 'listContributor', 6: 'readOnlyListUser' }
  server.answer(
    'GET lists/:listAllId/accesses',
    () =>
      ({
        accesses: Object.entries(roles).map(([id, roleId]) => ({
          id,
          uuid: id,
          listId: 1,
          userId: Number(id),
          roleId,
        })),
        users: [invited, came, reader],
      }) as never,
  )
  void application
    .get('TavrikUiDialogService')
    .show('SelectPersonDialog', { listId: 1 })
    .catch(() => {})
  const options = () =>
    page
      .getByRole('option')
      .elements()
      .map(({ textContent }) => textContent)
  await expect
    .poll(options)
    .toEqual([
      'JonasInvited, has not come yet',
      'Jonas Reiterjonas-2',
      'NoraCan’t change or tick off anything here',
      'Invite somebody',
    ])
})

test('whoever has left a list can be looked for, and is given nothing new', async () => {
  const carrier = aField('Persons', 'carrier', { name: 'Carried by' })
  const { application, server } = await openTestPage({
    elements: [aField('Textfield', 'title', { isPrimary: true }), carrier],
    entries: [anEntry('Crown', { carrier_persons: [7] } as never)],
  })
  const mara = { id: 1, uuid: 'mara', fullname: 'Mara Lind' }
  server.answer(
    'GET lists/:listAllId/accesses',
    () => ({ accesses: [{ id: 1, uuid: 'one', listId: 1, userId: 1, roleId: 'listAdmin' }], users: [mara] }) as never,
  )
  server.answer('GET users/:userAllId/public', () => ({ id: 7, fullname: 'Luca Greco' }) as never)
  const dialogs = application.get('TavrikUiDialogService')
  const offer = async (given: object) => {
    const open = dialogs.show('SelectPersonDialog', { listId: 1, showAddMember: false, ...given }).catch(() => {})
    await expect.poll(() => page.getByRole('option').elements().length).toBeGreaterThan(0)
    const names = page
      .getByRole('option')
      .elements()
      .map(({ textContent }) => textContent)
    await page.getByRole('option').first().click()
    await open
    await expect.poll(() => page.getByRole('option').elements().length).toBe(0)
    return names.some(name => name.includes('Luca Greco'))
  }
  expect(await offer({})).toBe(false)
  expect(await offer({ namedIn: carrier })).toBe(true)
})
