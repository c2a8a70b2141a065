import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import { partialResult } from '#client/ui'
import { aField, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { followGroups } from './follow-groups'

test('whoever comes into another time zone sees the figures of the days there', async () => {
  const date = aField('Date', 'due', { resourceRole: 'dueDate' })
  const late = anEntry('Late call', { due_date: '2031-03-03T23:30:00.000Z', due_hasTime: true } as object)
  const { scope, server } = await openTestPage({
    user: { timezone: 'UTC' },
    elements: [date],
    entries: [late],
  })
  const groupBy = [{ by: 'day', elementId: date.id, from: '2031-03-01', to: '2031-03-09' } as const]
  const { answer$ } = followGroups(scope, ObservableValue(partialResult([{ listId: 1, groupBy }])))
  const readDays = () => answer$.getValue()?.groups[1]?.map(({ keys }) => keys[0])
  await expect.poll(readDays).toEqual(['2031-03-03'])
  await server.change(step => {
    const user = step.get('CURRENT_USER', {})
    if (user) step.set('CURRENT_USER', {}, { ...user, timezone: 'Europe/Berlin' })
  })
  await expect.poll(readDays).toEqual(['2031-03-04'])
})
