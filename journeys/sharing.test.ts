/** Sharing a list as people do it: with somebody new, with strangers, and for good. */
import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { receiveMails } from '../server/mail/testing'
import { choose, endTour, fill, follow, makeList, press } from './account-steps'
import { openApp } from './testing'

const wide = { viewport: { width: 1400, height: 900 } }

test('somebody new is invited by mail, finds the list with the given role, and can become its owner', async () => {
  const mails = await receiveMails()
  const app = await openApp()
  const { list } = await makeList(app)
  const path = `/c/${list.shortId}`
  const page = await app.visit(path, wide)
  await press(page, 'Share')
  await press(page, 'Add member')
  // Typed key by key, as the field reacts to typing. Nobody enters a name: the one looked for
  // below, "Lea Fournier", comes from the part of the address before the @.
  await page.getByRole('combobox').pressSequentially('lea.fournier@kestrel.example')
  await page.keyboard.press('Enter')
  await page.getByRole('checkbox', { name: /^Also as a member/ }).uncheck()
  await press(page, 'Invite')
  // The role is part of the button's name. So the button for "Administrator" shows what an
  // invitation starts with, and waiting for the one for "Commenter" makes sure that the change has
  // taken hold before she follows the link.
  await page.getByRole('button', { name: 'Administrator, role of Lea Fournier' }).click()
  await page.getByRole('menuitemradio', { name: /^Commenter/ }).click()
  await page.getByRole('button', { name: 'Commenter, role of Lea Fournier' }).waitFor()

  const lea = await app.visitAs(undefined, '/login', wide)
  await follow(lea, app, (await mails.next()).link)
  // Her name is there already, as the invitation has it.
  await fill(lea, { Password: 'eight-origins-2026' })
  // The list is what she was invited for: she is shown around there, but not how to do what she may not.
  await lea.getByRole('heading', { name: 'Create something new' }).waitFor()
  await endTour(lea)
  await lea.getByText('No tasks yet').waitFor()
  // The locator is looked up anew at each use. Here it has to find nothing, which means something
  // only because the empty list was waited for just before; counting itself doesn't wait. Once she
  // is the owner, the same locator has to find the button.
  const newTask = lea.getByRole('main').getByRole('button', { name: 'New task' })
  expect(await newTask.count()).toBe(0)

  await press(page, 'More for Lea Fournier')
  await choose(page, 'Make owner')
  await press(page, 'Hand over')
  // The dialog has to be gone before the roles are read. Mara isn't put out by handing over the
  // list: she stays as an administrator.
  await page.getByRole('button', { name: 'Leave them out' }).waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Administrator, role of Mara Lindqvist' }).waitFor()
  // There can be several such buttons, and waiting on a locator that fits more than one throws,
  // hence the first. Her page isn't loaded again, so the new right has to reach it while it is
  // open.
  await newTask.first().waitFor()
})

// Jonas gets in twice: as a member by the folder, and as a reader by the list itself. The access
// to the list counts there although it allows less, and when it is removed, the one from the
// folder shows again. The locator for his role as a member follows this: there, gone, and there
// again.
test('who is taken out of a list is said to keep what the folder around it gives', async () => {
  const app = await openApp()
  const { ask, list } = await makeList(app)
  const { uuid: userUUID, fullname } = await app.signIn(app.signInSample('jonas'))('GET users/me')
  const [workspaceAllId, listAllId] = [list.workspaceId as number, list.id]
  const around = { uuid: createUUID(), userUUID, roleId: 'workspaceUser' } as const
  await ask('POST workspaces/:workspaceAllId/accesses', around, { workspaceAllId })
  const page = await app.visit(`/c/${list.shortId}`, wide)
  await press(page, 'Share')
  const role = page.getByRole('button', { name: `Member, role of ${fullname}` })
  await role.waitFor()

  const here = { uuid: createUUID(), userUUID, roleId: 'readOnlyListUser' } as const
  await ask('POST lists/:listAllId/accesses', here, { listAllId })
  // The dialog is still open while the access is added from outside, so the row has to change from
  // the folder's role to the list's own.
  await role.waitFor({ state: 'detached' })
  await press(page, `More for ${fullname}`)
  await choose(page, 'Remove')
  // This dialog stays open, unanswered, while Amira has her turn. It is confirmed at the end, so
  // she still finds the access to remove.
  await page.getByText(`${fullname} keeps the access that comes from “Team”: Member.`).waitFor()

  // Whoever manages the list alone can't know who is in the folder.
  const { uuid: ofAmira } = await app.signIn(app.signInSample('amira'))('GET users/me')
  // An access to the list and none to the folder. Her dialog therefore can't name Jonas's role
  // there and has to put it as a condition, where Mara's states it.
  const manages = { uuid: createUUID(), userUUID: ofAmira, roleId: 'listAdmin' } as const
  await ask('POST lists/:listAllId/accesses', manages, { listAllId })
  const amira = await app.visitAs('amira', `/c/${list.shortId}`, wide)
  await press(amira, 'Share')
  await press(amira, `More for ${fullname}`)
  await choose(amira, 'Remove')
  await amira.getByText('Those who are also members of “Team” keep the access from there.').waitFor()

  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click()
  await role.waitFor()
})

test('whoever goes back from the details of an access is asked before they are saved', async () => {
  const app = await openApp()
  const { ask, list } = await makeList(app)
  const { uuid: userUUID, fullname } = await app.signIn(app.signInSample('jonas'))('GET users/me')
  const access = { uuid: createUUID(), userUUID, roleId: 'readOnlyListUser' } as const
  await ask('POST lists/:listAllId/accesses', access, { listAllId: list.id })
  const page = await app.visit(`/c/${list.shortId}`, wide)
  await press(page, 'Share')
  // The order matters. Discarding leaves him a reader, so the second round finds the same button
  // to start from; after saving, it would bear the name "Contributor" and the first line of the
  // loop would wait in vain.
  for (const [answer, role] of [
    ['Discard', 'Reader'],
    ['Save', 'Contributor'],
  ] as const) {
    await press(page, `Reader, role of ${fullname}`)
    await page.getByText('Limit entries and fields').click()
    await page.getByRole('button', { name: /^Contributor/ }).click()
    // The other role has been chosen but not saved, which is what makes going back ask.
    await press(page, 'Back')
    await page.getByRole('alertdialog').getByRole('button', { name: answer }).click()
    await page.getByRole('button', { name: `${role}, role of ${fullname}` }).waitFor()
  }
})

test('the preview of a published list knows nobody, and its switches change what is handed on', async () => {
  const app = await openApp()
  const { list } = await makeList(app)
  const page = await app.visit(`/c/${list.shortId}`, wide)
  await press(page, 'Share')
  await press(page, 'Publish')
  await page.getByRole('switch', { name: 'Published' }).click()
  await press(page, 'Publish')
  await page.getByRole('button', { name: 'Preview and embed code' }).click()
  const preview = page.getByRole('dialog', { name: 'What strangers see' })
  const frame = preview.frameLocator('iframe')
  // Mara is signed in on the page around the frame, yet the frame has to offer signing in. Whether
  // that is a link or a button makes no difference here.
  await frame
    .getByRole('link', { name: 'Sign in' })
    .or(frame.getByRole('button', { name: 'Sign in' }))
    .waitFor()
  await frame.getByRole('heading', { name: 'Harbour' }).waitFor()

  // One switch has to show in two places: the heading goes from the frame, and the code to be
  // copied gets the parameter that hides it. The frame is looked up anew at each use, so it may
  // load again in between.
  await preview.getByRole('switch', { name: 'Name of the list' }).click()
  await frame.getByRole('heading', { name: 'Harbour' }).waitFor({ state: 'detached' })
  await expect.poll(() => preview.getByLabel('Code for another page').inputValue()).toContain('hide=listName')
})
