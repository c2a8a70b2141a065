import '#contract/all'
import { expect, test, vi } from 'vitest'
import { askedFor } from '#contract/define'
import { makeReminderModelService } from './reminder-model'
import { makeSubscriptionModelService, type RequestSender } from './subscription-model'

/** Answers with what it would send. */
const needs = {
  HttpService: { ask: async (name: string, ...given: unknown[]) => askedFor(name, given) },
} as RequestSender

test('following without a list fails at once, under the name of what was asked', async () => {
  // The refused call logs before it throws, which would clutter the output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const model = makeSubscriptionModelService(needs)
  // The list id 0 is falsy and is refused before there is a promise, so `toThrow` gets a function
  // to call, not a rejection.
  expect(() => model.getFilterSubscriptionForMe(0, 5)).toThrow(
    'SubscriptionModelService::getFilterSubscriptionForMe Error: listAllId is required',
  )
  expect(await model.createEntrySubscriptionForMe(3, 5)).toEqual({
    method: 'POST',
    address: 'users/me/subscriptions/lists/3/entries/5',
    body: {},
  })
})

test('options can not turn a question about reminders into another one', async () => {
  const model = makeReminderModelService(needs)
  // The cast gets `overdue: false` past the types; the service writes its own value after it.
  expect(await model.getOverdueRemindersForMe({ limit: 20, overdue: false } as object)).toMatchObject({
    address: 'users/me/reminders?limit=20&overdue=true',
  })
  const reminderTemplate = { uuid: 'a', offset: '1 day', listId: 1, elementId: 2, userId: 3 }
  expect(await model.addReminderTemplateForMe(reminderTemplate, { reminderTemplate: null } as object)).toMatchObject({
    body: { reminderTemplate },
  })
})
