import { range } from 'es-toolkit'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Activity } from '#contract/activities'
import { activityTypes } from '#shared/constants/data-model/activities'
import { aList, anEntry } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import { testUser } from '../../store/testing'
import { openTestPage } from '../../testing'

const { TYPE, CREATED_IN, FILTER } = activityTypes
const inList = { created_in: CREATED_IN.LIST }

/** The chat of a list as a dialog, with messages of one minute each. */
async function openListChat(
  messages: readonly (Pick<Activity, 'created_in' | 'message' | 'listEntryUUID'> & { userId?: number })[],
  roleId?: string,
): Promise<void> {
  const comment = { type: TYPE.COMMENT, listId: 1, userId: 1, userDisplayname: 'Mara' }
  const activities = messages.map((each, minute) => ({
    ...comment,
    id: minute + 1,
    uuid: `message ${minute}`,
    created_at: new Date(Date.UTC(2031, 2, 3, 10, minute)).toISOString(),
    ...each,
  }))
  const { application } = await openTestPage({
    lists: [aList()],
    ...(roleId && { roleId }),
    more(step) {
      step.set('ACTIVITIES', { listId: 1 }, Object.fromEntries(activities.map(each => [each.uuid, each])))
      const synchronization = { listId: 1, wasSynchronizedAtLeastOnce: true, activitiesFilter: FILTER.NONE }
      step.set('LIST_SYNCHRONIZATION', { listId: 1 }, synchronization as never)
    },
  })
  void application.get('TavrikUiDialogService').createDialog('ListChatDialog', { listId: 1 }).open()
}

test('the chat of a list shows no comments of its entries where it opens as a dialog, either', async () => {
  await openListChat([
    { ...inList, message: 'To all of you' },
    { created_in: CREATED_IN.LIST_ENTRY, listEntryUUID: 'Logo', message: 'To a task' },
  ])
  await expect.element(page.getByText('To all of you')).toBeVisible()
  expect(page.getByText('To a task').elements()).toEqual([])
})

test.each([
  ['listUser', 1],
  ['readOnlyListUser', 0],
])('a message can be answered and reacted to by whoever may write in the chat: %s', async (roleId, count) => {
  await openListChat([{ ...inList, message: 'Call Tom', userId: 2 }], roleId)
  await page.getByRole('button', { name: 'More' }).click()
  await expect.element(page.getByText('Copy text')).toBeVisible()
  const offers = [page.getByRole('button', { name: 'Reply' }), page.getByText('React')]
  expect(offers.map(offer => offer.elements().length)).toEqual([count, count])
})

test('a tap on the status bar of a phone leads up, and the way back down is not offered beside an answer', async () => {
  await openListChat(range(40).map(number => ({ ...inList, message: `Point ${number}` })))
  await expect.element(page.getByText('Point 39')).toBeInViewport()
  const down = page.getByRole('button', { name: 'To the newest message' })
  await expect.element(down).not.toBeInTheDocument()
  window.dispatchEvent(new Event('statusTap'))
  await expect.element(page.getByText('Point 0')).toBeInViewport()
  await expect.element(down).toBeVisible()
  await page.getByRole('button', { name: 'Reply' }).first().click()
  await expect.element(down).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Don’t reply' }).click()
  await down.click()
  await expect.element(page.getByText('Point 39')).toBeInViewport()
})

test('what is typed behind the Enter that chooses a person waits for their chat, however late both come', async () => {
  const amira = { ...testUser, id: 7, uuid: 'amira', fullname: 'Amira Haddad' }
  const { application, server } = await openTestPage()
  server.answer('GET users', () => ({ users: [amira as never] }))
  const composer = document.createElement('textarea')
  onTestFinished(() => composer.remove())
  const chats = application.get('OpenChatService')
  const openChat = vi.spyOn(chats, 'ensureAndOpenPrivateChat').mockResolvedValue(undefined as never)
  void application.get('TavrikUiDialogService').createDialog('StartNewChatDialog', {}).open()
  await expect.element(page.getByRole('searchbox')).toHaveFocus()
  await userEvent.keyboard('Amira{Enter}Can you take the invoice?')
  await expect.poll(() => openChat.mock.calls.length).toBe(1)
  await userEvent.keyboard(' Thanks')
  document.body.append(composer)
  composer.focus()
  await expect.poll(() => composer.value).toBe('Can you take the invoice? Thanks')
})

test('each name that is typed for a new group ticks the first one found, also before the people are there', async () => {
  const people = ['Amira Haddad', 'Jonas Weber', 'Tomasz Zieliński'].map((fullname, index) => ({
    ...testUser,
    id: index + 7,
    uuid: fullname,
    fullname,
  }))
  const { application, server } = await openTestPage()
  let answer = () => {}
  const isAnswered = new Promise<void>(resolve => {
    answer = resolve
  })
  const request = 'GET users/me/views/user-assignments/suggested-users'
  server.answer(request, () => isAnswered.then(() => people) as never)
  void application.get('TavrikUiDialogService').createDialog('CreateGroupChatDialog', {}).open()
  await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveFocus()
  await userEvent.keyboard('Bakers{Tab}amira{Enter}tom')
  answer()
  await userEvent.keyboard('asz{Enter}')
  const ticked = () =>
    page
      .getByRole('checkbox')
      .elements()
      .map(box => (box as HTMLInputElement).checked)
  await expect.poll(ticked).toEqual([true, false, true])
})

test('words to somebody who is not here are sent to nobody whom they happen to find', async () => {
  const { application, server } = await openTestPage({ lists: [aList()] })
  server.answer('GET users', () => ({ users: [] }) as never)
  const desk = { ...anEntry('Desk'), displayString: 'Desk for Amira' }
  server.answer(
    'GET entries/search',
    request =>
      ({
        listEntries: JSON.stringify(request).includes('desk') ? [desk] : [],
        listElements: [],
        thereAreMoreResults: false,
      }) as never,
  )
  const openChat = vi.spyOn(application.get('OpenChatService'), 'openChatForListEntry')
  void application.get('TavrikUiDialogService').createDialog('StartNewChatDialog', {}).open()
  const search = page.getByRole('searchbox')
  await expect.element(search).toHaveFocus()
  await userEvent.keyboard('Jonathan{Enter}Is the desk here?{Enter}')
  // An Enter that was held leaves a blank, and one that came behind the answer none.
  const searched = () => (search.element() as HTMLInputElement).value.replaceAll(' ', '')
  await expect.poll(searched).toBe('JonathanIsthedeskhere?')
  await userEvent.keyboard('Thanks{Enter}')
  await expect.element(page.getByText('Desk for Amira')).toBeVisible()
  await expect.poll(searched).toBe('JonathanIsthedeskhere?Thanks')
  expect(openChat).not.toHaveBeenCalled()
})

test.each(['GET users', 'GET entries/search'] as const)(
  'where %s gets lost, what else was found stays in sight, and the rest comes by itself',
  async lost => {
    const amira = { ...testUser, id: 7, uuid: 'amira', fullname: 'Amira Haddad' }
    const entry = { ...anEntry('Desk'), displayString: 'Desk for Amira' }
    const { application, server } = await openTestPage({ lists: [aList()] })
    let isAway = true
    const answer = (name: typeof lost, found: object) =>
      server.answer(name, () => {
        if (isAway && name === lost) throw new TavrikError('UNKNOWN_ERROR')
        return found as never
      })
    answer('GET users', { users: [amira] })
    answer('GET entries/search', { listEntries: [entry], listElements: [], thereAreMoreResults: false })
    void application.get('TavrikUiDialogService').createDialog('StartNewChatDialog', {}).open()
    await page.getByRole('searchbox').fill('Amira')
    const [person, task] = [page.getByText('Amira Haddad'), page.getByText('Desk for Amira')]
    const [there, missing] = lost === 'GET users' ? [task, person] : [person, task]
    await expect.element(there).toBeVisible()
    await expect.element(page.getByRole('alert')).toHaveTextContent('This could not be loaded')
    isAway = false
    server.cut(true)
    server.cut(false)
    await expect.element(missing).toBeVisible()
    await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
    await expect.element(there).toBeVisible()
  },
)
