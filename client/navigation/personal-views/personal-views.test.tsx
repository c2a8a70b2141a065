import { keyBy, sortBy } from 'es-toolkit'
import { expect, test } from 'vitest'
import { userViewModi } from '#shared/views/view-types'
import { hand } from '../../core/pointer/testing'
import { openTestPage } from '../../testing'
import { PersonalViews } from './personal-views'

test('personal views stand in the order that the user gives them', async () => {
  const views = ['View 1', 'View 2', 'View 3'].map((name, index) => ({
    id: index + 1,
    uuid: `view-${index}`,
    shortId: `short-${index}`,
    name,
    type: userViewModi.USER_ALL,
    sortOrder: index,
    settings: {},
  }))
  const { show, store } = await openTestPage({
    more: step => step.set('USER_VIEWS', {}, keyBy(views, ({ uuid }) => uuid) as never),
  })
  const shown = show(<PersonalViews />)
  const links = () => [...shown.querySelectorAll('a')]
  await expect.poll(() => links().map(link => link.textContent)).toEqual(['View 1', 'View 2', 'View 3'])
  const mouse = hand('mouse')
  await mouse.down(links()[2] as Element)
  await mouse.moveBy({ y: -80 }, 10)
  await mouse.up()
  await expect.poll(() => links().map(link => link.textContent)).toEqual(['View 3', 'View 1', 'View 2'])
  const stored = async () => sortBy(await store.userViews().load(), ['sortOrder']).map(({ name }) => name)
  await expect.poll(stored).toEqual(['View 3', 'View 1', 'View 2'])

  // What stands below them must not move while they load the next time.
  const heightOf = (place: Element) => place.firstElementChild?.getBoundingClientRect().height
  const height = heightOf(shown)
  await expect.poll(() => heightOf(show(<PersonalViews />))).toBe(height)
})
