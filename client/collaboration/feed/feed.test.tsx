import { expect, test } from 'vitest'
import { page as screen, userEvent } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import type { Activity } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import { activityTypes } from '#shared/constants/data-model/activities'
import { aField, aList, anEntry, taskFields } from '#shared/entries/testing'
import type { StoreContents } from '../../store/testing'
import { openTestPage } from '../../testing'
import { EntryFeed } from './entry-feed'

const { TYPE, CREATED_IN, FILTER } = activityTypes
const about = {
  created_in: CREATED_IN.LIST_ENTRY,
  listId: 1,
  listEntryUUID: 'Logo',
  listEntryDisplayString: 'Logo',
  userId: 1,
  userDisplayname: 'Mara',
}
const title = taskFields.find(({ isPrimary }) => isPrimary)
const activities: Activity[] = [
  {
    ...about,
    uuid: 'said',
    id: 1,
    type: TYPE.COMMENT,
    message: 'Look',
    // It came along with its entry from another list.
    created_at: '2031-03-03T11:30:00.000Z',
    origin_created_at: '2031-03-03T10:00:00.000Z',
  },
  {
    ...about,
    uuid: 'done',
    id: 2,
    type: TYPE.UPDATED_AT,
    elementId: title?.id,
    elementName: 'Title',
    changedData: { text: { valueFrom: '', valueTo: '<i>Logo</i>' } },
    created_at: '2031-03-03T11:00:00.000Z',
  },
  {
    ...about,
    uuid: 'noted',
    id: 3,
    type: TYPE.UPDATED_AT,
    elementName: 'Notes',
    changedData: {
      text: {
        valueFrom: 'An **old** word',
        valueTo: 'A **new** word',
        textTypeFrom: 'markdown',
        textTypeTo: 'markdown',
      },
    },
    created_at: '2031-03-03T11:00:00.000Z',
  },
]

/** The device has all that was said and done in the list. */
const holding =
  (all: readonly Activity[]): NonNullable<StoreContents['more']> =>
  step => {
    step.set('ACTIVITIES', { listId: 1 }, Object.fromEntries(all.map(activity => [activity.uuid, activity])))
    const synchronization = { listId: 1, wasSynchronizedAtLeastOnce: true, activitiesFilter: FILTER.NONE }
    step.set('LIST_SYNCHRONIZATION', { listId: 1 }, synchronization as never)
  }

/** Who belongs to no organization reads comments alone. */
const ofOrganization = {
  id: 1,
  uuid: 'home',
  name: 'Home',
  resourceType: 'folder',
  organizationId: 1,
  parentWorkspaceId: null,
  visibility: 0,
} as const

test('a comment is edited where it stands and stays when the server refuses it; a change is told as text and taken back', async () => {
  const entry = anEntry('Logo', { title_text: '<i>Logo</i>' })
  const { show, store, server } = await openTestPage({
    entries: [entry],
    workspaces: [ofOrganization],
    more: holding(activities),
  })
  show(
    <EntryFeed
      list$={ObservableValue(aList())}
      listEntry$={ObservableValue(entry)}
      replyToActivity={null}
      scrollDownInitially={false}
    />,
  )
  const choose = async (row: string, item: string) => {
    await screen.getByRole('listitem').filter({ hasText: row }).getByRole('button', { name: 'More' }).click()
    await screen.getByRole('menuitem', { name: item }).click()
    // The next menu would stand beside the one that still closes.
    await expect.poll(() => document.querySelector('[role=menuitem]')).toBeNull()
  }
  await expect.element(screen.getByText('Mara set “Title” to <i>Logo</i>')).toBeVisible()
  expect(document.querySelector('[data-activity=said] time')?.getAttribute('datetime')).toBe('2031-03-03T10:00:00.000Z')
  await expect.poll(() => document.querySelector('.ui-text-diff')?.textContent).toMatch(/^[^*]*new[^*]*word$/)
  // An answer that is begun quotes what it says by now.
  await choose('Look', 'Reply')
  await choose('Look', 'Edit')
  await userEvent.keyboard(' here @al')
  await expect.element(screen.getByRole('option', { name: '@all' })).toBeVisible()
  await userEvent.keyboard('{Enter}{Enter}')
  await expect.element(screen.getByRole('listitem').getByText('Look here @all')).toBeVisible()
  await expect.poll(() => document.querySelector('.ui-composer__reply')?.textContent).toContain('Look here')
  await screen.getByRole('button', { name: 'Don’t reply to this' }).click()
  server.refuseNext('CREATE_LIST_ENTRY_COMMENT', 'MISSING_PERMISSIONS')
  // What somebody writes among the changes is seen, too.
  await screen.getByRole('tab', { name: 'Changes' }).click()
  await screen.getByRole('textbox').click()
  await userEvent.keyboard('Not lost{Enter}')
  await expect.element(screen.getByText('Not lost')).toBeVisible()
  await screen.getByRole('button', { name: 'Try again' }).click()
  await choose('set “Title”', 'Undo this change')
  await expect
    .poll(async () => (await store.entry({ listId: 1, uuid: 'Logo' }).load())?.[`${title?.uuid}_text`])
    .toBe('')
})

const feedOf = (entry: ListEntry) => (
  <EntryFeed
    list$={ObservableValue(aList())}
    listEntry$={ObservableValue(entry)}
    replyToActivity={null}
    scrollDownInitially={false}
  />
)

test('what was done while the connection was lost shows once it is back', async () => {
  const entry = anEntry('Logo', { title_text: 'Logo' })
  const { show, server, tell } = await openTestPage({
    entries: [entry],
    workspaces: [ofOrganization],
    more: holding([]),
  })
  show(feedOf(entry))
  await expect.element(screen.getByText('Nothing was said or done here yet')).toBeVisible()
  await server.change(holding(activities))
  tell({ name: 'legacyEvent', args: ['tavrik-activities-might-be-missing'] })
  await expect.element(screen.getByText('Mara set “Title”')).toBeVisible()
})

test('what was done with a field is gone with it, when that is hidden from whoever reads', async () => {
  const entry = anEntry('Logo', { title_text: 'Logo' })
  const { show, server } = await openTestPage({
    elements: [aField('Textfield', 'title', { isPrimary: true }), aField('Textfield', 'notes')],
    entries: [entry],
    workspaces: [ofOrganization],
    more: holding(activities),
  })
  show(feedOf(entry))
  const line = screen.getByText('Mara changed “Notes”')
  await expect.element(line).toBeVisible()
  await server.change(step => {
    holding(activities.filter(({ elementName }) => elementName !== 'Notes'))(step)
    step.set('LIST_ELEMENT', { listId: 1, uuid: 'notes' }, null)
  })
  await expect.poll(() => line.elements()).toHaveLength(0)
})

test('the line stays in sight when it gets the focus, and a phone shows the bar above its keyboard', async () => {
  const entry = anEntry('Logo', { title_text: 'Logo' })
  const { show } = await openTestPage({ entries: [entry] })
  const area = { current: null as HTMLDivElement | null }
  show(
    <div
      ref={area}
      style={{ height: '300px', overflow: 'auto' }}
      // As the bar does.
      onFocusIn={({ currentTarget }) => setTimeout(() => Object.assign(currentTarget.style, { height: '256px' }))}
    >
      <div style={{ height: '400px' }} />
      {feedOf(entry)}
    </div>,
  )
  const field = screen.getByRole('textbox')
  await expect.element(field).toBeInTheDocument()
  const box = area.current as HTMLDivElement
  box.scrollTo(0, box.scrollHeight)
  ;(field.element() as HTMLElement).focus()
  await expect.poll(() => box.offsetHeight).toBe(256)
  const bottomOf = (element: Element | null) => element?.getBoundingClientRect().bottom ?? Number.NaN
  await expect.poll(() => bottomOf(box.querySelector('.tavrik-composer')) - bottomOf(box)).toBeLessThan(1)
})

const someComments = (length: number) =>
  Array.from({ length }, (_, index): Activity => {
    const created_at = `2021-03-03T10:${index + 10}:00.000Z`
    return {
      ...about,
      uuid: `comment ${index}`,
      id: index + 1,
      type: TYPE.COMMENT,
      message: `Round ${index}`,
      created_at,
    }
  })

test('an entry opens at the comment that the search found, however old it is, also for whoever saw only changes', async () => {
  const entry = anEntry('Logo', { title_text: 'Logo' })
  const { show, scope } = await openTestPage({
    entries: [entry],
    workspaces: [ofOrganization],
    user: { settings: { listEntryActivityFilter: FILTER.SYSTEM_MESSAGES } },
    more: holding(someComments(45)),
  })
  const { listId, uuid: listEntryUUID } = entry
  scope.service('OpenChatService').queueActivityToBeHighlighted({ listId, listEntryUUID, activityUUID: 'comment 3' })
  show(<div style={{ display: 'flex', height: '400px' }}>{feedOf(entry)}</div>)
  await expect.element(screen.getByRole('tab', { name: 'Changes' })).toBeVisible()
  await expect.element(screen.getByText('Round 3', { exact: true })).toBeInViewport()
  // All that was said since stands below it.
  expect(document.querySelectorAll('[data-activity]')).toHaveLength(45)
})

test('who reads above hears of a new comment below, one press leads there, and writing one, too', async () => {
  const entry = anEntry('Logo', { title_text: 'Logo' })
  const { show, scope } = await openTestPage({
    entries: [entry],
    workspaces: [ofOrganization],
    more: holding(someComments(20)),
  })
  show(<div style={{ display: 'flex', height: '400px' }}>{feedOf(entry)}</div>)
  await expect.element(screen.getByText('Round 19')).toBeVisible()
  const down = screen.getByRole('button', { name: 'To the newest message' })
  expect(down.query()).toBeNull()
  document.querySelector('.tavrik-feed')?.scrollTo(0, -300)
  await expect.element(down).toBeVisible()
  expect(document.body.textContent).not.toContain('New messages')

  const late = { ...about, uuid: 'late', id: 99, type: TYPE.COMMENT, message: 'Late', userId: 2 }
  scope
    .service('ApplicationEventBus')
    .emit('tavrik-activities-added', [{ ...late, created_at: '2021-03-04T10:00:00.000Z' }])
  await screen.getByText('New messages').click()
  await expect.element(screen.getByText('Late')).toBeInViewport()
  await expect.poll(() => down.query()).toBeNull()

  document.querySelector('.tavrik-feed')?.scrollTo(0, -300)
  await expect.element(down).toBeVisible()
  await screen.getByRole('textbox').click()
  await userEvent.keyboard('My own{Enter}')
  await expect.element(screen.getByText('My own')).toBeInViewport()

  document.querySelector('.tavrik-feed')?.scrollTo(0, -300)
  await expect.element(down).toBeVisible()
  await screen.getByRole('tab', { name: 'Changes' }).click()
  await expect.poll(() => down.query()).toBeNull()
})

test('on a phone an own comment stays in sight, also when what was done before it arrives later, and so does the answer', async () => {
  const entry = anEntry('Logo', { title_text: 'Logo' })
  const { show, scope } = await openTestPage({ entries: [entry] })
  const place = show(
    <div style={{ height: '300px', overflow: 'auto' }}>
      <div style={{ height: '400px' }} />
      {feedOf(entry)}
    </div>,
  )
  // As in the details there.
  Object.assign(place.querySelector<HTMLElement>('.tavrik-entry-feed')?.style ?? {}, { display: 'contents' })
  await screen.getByRole('textbox').click()
  await userEvent.keyboard('My own{Enter}')
  await expect.element(screen.getByText('My own')).toBeInViewport()
  const before = Array.from({ length: 10 }, (_, index) => ({
    ...about,
    uuid: `before ${index}`,
    id: 100 + index,
    type: TYPE.COMMENT,
    message: `Before ${index}`,
    created_at: `2021-03-03T10:${index + 10}:00.000Z`,
  }))
  scope.service('ApplicationEventBus').emit('tavrik-activities-added', before)
  await expect.element(screen.getByText('Before 9')).toBeInTheDocument()
  await expect.element(screen.getByText('My own')).toBeInViewport({ ratio: 0.9 })

  // Whoever does something meanwhile is not held there.
  place.dispatchEvent(new WheelEvent('wheel', { bubbles: true }))
  const answer = { ...about, uuid: 'answer', id: 200, type: TYPE.COMMENT, message: 'An answer', userId: 2 }
  scope
    .service('ApplicationEventBus')
    .emit('tavrik-activities-added', [{ ...answer, created_at: '2031-03-03T12:00:00.000Z' }])
  await expect.element(screen.getByText('An answer')).toBeInViewport({ ratio: 0.9 })
})

test('the details of an own comment offer to edit it, and close when that is saved', async () => {
  const { application, store } = await openTestPage({
    more(step) {
      step.set('ACTIVITIES', { listId: 1 }, { said: activities[0] as Activity })
      step.set('LIST_SYNCHRONIZATION', { listId: 1 }, { listId: 1, wasSynchronizedAtLeastOnce: true } as never)
    },
  })
  await import('./activity-details.dialog')
  const dialog = application.get('TavrikUiDialogService').createDialog('ActivityDetailsDialog', {
    activity: activities[0],
    hideActivityTimestamps: false,
    modus: 'LIST',
  } as never)
  const closed = dialog.open()
  await screen.getByRole('button', { name: 'Edit' }).click()
  await userEvent.keyboard(' here{Enter}')
  await closed
  const { activities: saved } = await store.list({ id: 1 }).loadActivities({ filter: FILTER.COMMENTS })
  expect(saved.map(({ message }) => message)).toEqual(['Look here'])
})
