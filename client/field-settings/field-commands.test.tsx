/*
 * Runs the groupBoard command on a page with one public board and follows it through: the stored
 * grouping changes, a toast names board and field, and the toast's button puts the old grouping
 * back.
 */
import { expect, test } from 'vitest'
import { peek } from '#client/core'
import { aField, aList } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../testing'
import { fieldCommands } from './field-commands'

test('whoever groups a board that everybody has hears so, and can take it back', async () => {
  const elements = [
    aField('Categories', 'stage', { shortId: 's1' }),
    aField('Persons', 'who', { shortId: 'w1', name: 'Translator' }),
  ]
  const view = { id: 1, uuid: 'board', listId: 1, name: 'Board', type: viewTypes.KANBAN, isPublic: true }
  const { scope, store } = await openTestPage({ elements, views: [{ ...view, settings: { sortByX: 's1' } }] })
  const groupedBy = async () => {
    const [board] = await store.listViews({ listId: 1 }).load()
    return (board?.settings as { sortByX?: string } | undefined)?.sortByX
  }
  const element = elements[1] as (typeof elements)[number]
  // A rejection is dropped here: the checks below look at the stored setting and the toast, and
  // both come before the command's last step, which opens the board.
  await fieldCommands.groupBoard.run({ scope, list: aList(), element }).catch(() => {})
  expect(await groupedBy()).toBe('w1')
  const [toast] = peek(scope.service('ToastService').toasts$)
  expect(toast?.title).toBe('For everybody, “Board” is now grouped by “Translator”')
  toast?.onCustomButtonClicked?.(new MouseEvent('click'), toast)
  // Polled, since nothing here awaits what the button has started.
  await expect.poll(groupedBy).toBe('s1')
})
