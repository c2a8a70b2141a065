/*
 * Opens the dialog over a cell in a real browser page, types into the field that takes the focus,
 * and looks in the store for the entry that this makes.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import type { ListElement } from '#contract/lists'
import { aList, anEntry, taskFields } from '#shared/entries/testing'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import { openTestPage } from '../../testing'
import type { CellContext } from '../field-view'
import { openCellDialog } from './open-cell-dialog'

test('the subtasks of a cell begin with their field, also where their code is loaded for the first time', async () => {
  const entry = anEntry('Logo', { title_text: 'Logo' })
  const { scope, show, store } = await openTestPage({ entries: [entry] })
  const toggleElement = show(<button type="button">Logo</button>)
  const context: CellContext = {
    settings: getUserSettingsWithDefaults({}),
    taskData: null,
    now$: ObservableValue(0),
    // Stores nothing, so a title found in the store at the end can't have come through the cell's
    // own save.
    save: async () => {},
  }
  const element = taskFields.find(({ uuid }) => uuid === 'sub') as ListElement
  const cell = { element, entry, context }
  // Not awaited, since it settles only once the dialog closes, and the typing below needs it open.
  void openCellDialog(scope, { list: aList(), cell, toggleElement, isTyped: () => true }).catch(() => {})
  await expect
    .poll(() => document.activeElement?.matches('tavrik-ui-dialog input, tavrik-ui-dialog textarea'))
    .toBe(true)
  // Keys go to whatever has the focus, hence the wait above.
  await userEvent.keyboard('Call Ana{Enter}')
  const titles = async () => (await store.entries({ listId: 1 }).loadAll({})).map(({ title_text }) => title_text)
  await expect.poll(titles).toContain('Call Ana')
})
