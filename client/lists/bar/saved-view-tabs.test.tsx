import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import type { SavedView } from '#contract/views'
import { openTestPage } from '../../testing'
import { type SavedViews, SavedViewTabs } from './saved-view-tabs'

async function showTabs(width: string) {
  const { show } = await openTestPage({})
  const views = ['Board', 'Table', 'Timeline'].map(name => ({ uuid: name, name, type: 'kanban', isPublic: true }))
  const saved = {
    views$: ObservableValue(views as unknown as SavedView[]),
    openUuid$: ObservableValue('Board'),
    canCreate: () => true,
    canReorder: () => false,
  } as unknown as SavedViews
  return show(
    <div class="tavrik-navigation-bar-container--width-is-less-than-600" style={{ display: 'flex', width }}>
      <SavedViewTabs saved={saved} />
    </div>,
  )
}

test('each view has its tab where there is room for all, though none for a button that leads to others', async () => {
  const bar = await showTabs('330px')
  const endOf = (element?: Element) => element?.getBoundingClientRect().right ?? Number.NaN
  await expect.poll(() => bar.querySelectorAll('[role=tab]').length).toBe(3)
  expect(endOf([...bar.querySelectorAll('button')].at(-1))).toBeLessThanOrEqual(endOf(bar.firstElementChild as Element))
})

test('the name of the open view can be read where little room is left, as beside an entry on a tablet', async () => {
  const bar = await showTabs('170px')
  await expect.poll(() => bar.querySelector('.tavrik-view-tabs__more')?.getAttribute('aria-label')).toBe('2 more')
  const findName = () => bar.querySelector('[role=tab] .ui-truncate') as HTMLElement
  const hidden = () => findName().scrollWidth - findName().clientWidth
  const outside = () =>
    findName().getBoundingClientRect().right -
    (findName().closest('[role=tablist]')?.getBoundingClientRect().right ?? 0)
  await expect.poll(() => [hidden(), outside() > 0]).toEqual([0, false])
})
