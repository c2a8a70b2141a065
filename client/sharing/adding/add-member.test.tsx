import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { openTestPage } from '../../testing'

test('inviting somebody new is offered once those who are here already stand above it', async () => {
  const { application, server } = await openTestPage()
  const users = [{ id: 7, uuid: 'luca', fullname: 'Luca Greco', username: 'luca' }]
  let answer = () => {}
  const isAsked = new Promise<void>(resolve => {
    server.answer('GET users', () => {
      resolve()
      return new Promise(done => {
        answer = () => done({ users } as never)
      }) as never
    })
  })
  const dialogs = application.get('TavrikUiDialogService')
  dialogs.show('AddMemberDialog', { title: 'Add member', disabledUserIds: [], organizationId: 1 }).catch(() => {})
  const findOptions = () =>
    page
      .getByRole('option')
      .elements()
      .map(({ textContent }) => textContent)
  await isAsked
  await expect.element(page.getByRole('combobox')).toBeVisible()
  expect(findOptions()).toEqual([])
  answer()
  await expect.poll(findOptions).toEqual(['Luca Grecoluca', 'Invite somebody new'])
  expect(document.body.textContent).toContain('They may change everything here')
})

test('whoever is copied from a mail is invited with the address and the name', async () => {
  const { application } = await openTestPage()
  const dialogs = application.get('TavrikUiDialogService')
  dialogs.show('InviteMemberDialog', { email: 'Ana Sol <ana@x.org>' }).catch(() => {})
  await expect.element(page.getByLabelText('E-mail address')).toHaveValue('ana@x.org')
  await expect.element(page.getByLabelText('Name')).toHaveValue('Ana Sol')
})
