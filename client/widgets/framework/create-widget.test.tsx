import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import { partialResult } from '#client/ui'
import { openTestPage } from '../../testing'
import type { Dashboard } from './widgets'

async function addWidget() {
  const { application } = await openTestPage()
  const dashboard = {
    scope: 'userView',
    lists$: ObservableValue([]),
    fields$: ObservableValue(partialResult({})),
    virtualElements$: ObservableValue([]),
    workspaceId$: ObservableValue(null),
    defaultSourceFilter$: ObservableValue(null),
    canEdit$: ObservableValue(true),
  } as unknown as Dashboard
  const added = application
    .get('TavrikUiDialogService')
    .show('TavrikCreateWidgetDialog', { widgets$: ObservableValue([]), dashboard })
  return { added }
}

test('Enter adds the first widget that a search finds, and nothing before anybody searches', async () => {
  const { added } = await addWidget()
  const findPresets = (marked = '') => [...document.querySelectorAll(`.tavrik-create-widget__preset${marked} strong`)]
  await expect.poll(() => findPresets().length).toBeGreaterThan(1)
  await userEvent.click(document.querySelector('.tavrik-create-widget__tools input') as Element)
  await userEvent.keyboard('{Enter}')
  expect(findPresets('[aria-current]')).toHaveLength(0)

  await userEvent.keyboard('sticky')
  await expect.poll(() => findPresets('[aria-current]').map(({ textContent }) => textContent)).toEqual(['Sticky notes'])
  await userEvent.keyboard('{Enter}')
  expect(await added).toMatchObject({ type: 'stickyNote' })
})

test('a chart that nobody names is called after its groups', async () => {
  const { added } = await addWidget()
  await userEvent.click(page.getByText('Custom chart', { exact: true }))
  const findTitle = () => document.querySelector('.tavrik-widget-editor__preview .tavrik-widget__header')?.textContent
  await expect.poll(findTitle).toBe('Location')
  await userEvent.click(page.getByRole('button', { name: 'Create', exact: true }))
  expect(await added).toMatchObject({ title: 'Location' })
})

test('a typed title takes the place of the proposed one, and the preview has nothing to press', async () => {
  const { added } = await addWidget()
  await userEvent.click(page.getByText('Custom chart', { exact: true }))
  const title = page.getByLabelText('Title')
  await expect.element(title).toHaveFocus()
  await userEvent.keyboard('Who does what')
  await expect.element(title).toHaveValue('Who does what')
  const findHeader = () => document.querySelector('.tavrik-widget-editor__preview .tavrik-widget__header')
  await expect.poll(() => findHeader()?.textContent).toBe('Who does what')
  expect(findHeader()?.querySelector('button')).toBe(null)
  await userEvent.click(page.getByRole('button', { name: 'Create', exact: true }))
  expect(await added).toMatchObject({ title: 'Who does what' })
})
