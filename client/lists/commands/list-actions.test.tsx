/*
 * Runs the duplication of a list with a mocked confirmation and a mocked `dispatch`, so that only
 * the command handed to the store is checked.
 */
import { expect, test, vi } from 'vitest'
import { aList } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('a list is duplicated beside itself once that is confirmed', async () => {
  const list = aList({ id: 1, workspaceId: 7, name: 'Rebrand' })
  const { application, store } = await openTestPage({ lists: [list] })
  const dispatch = vi.spyOn(store, 'dispatch').mockResolvedValue(null as never)
  // The first question is answered with no: the result is false and nothing may be dispatched.
  const confirm = vi.spyOn(application.get('TavrikConfirmService'), 'confirmAsBoolean').mockResolvedValueOnce(false)
  const lists = application.get('ListActionsService')
  expect(await lists.cloneList(list)).toBe(false)
  expect(dispatch).not.toHaveBeenCalled()
  confirm.mockResolvedValueOnce(true)
  expect(await lists.cloneList(list)).toBe(true)
  // The single expected call also shows that the refusal added none.
  expect(dispatch.mock.calls).toMatchObject([
    [{ action: 'CLONE_LIST', identifiers: { id: 1 }, payload: { workspaceId: 7, name: 'Copy of Rebrand' } }],
  ])
})
