import { expect, test } from 'vitest'
import { bySortOrder, moveView } from './order'

test('only the moved view gets another place, until there is no number left between its neighbours', () => {
  // As they came about: two hold the same number.
  let views = ['a', 'b', 'c', 'd'].map((uuid, index) => ({ uuid, sortOrder: Math.min(index, 2) }))
  const order = () => bySortOrder(views).map(({ uuid }) => uuid)
  const changed: number[] = []
  const move = (toSortUuid: string, beforeAnchorUuid: string | null) => {
    const others = order().filter(uuid => uuid !== toSortUuid)
    const wanted = others.toSpliced(others.indexOf(beforeAnchorUuid ?? '') + 1, 0, toSortUuid)
    const moved = moveView(views, { toSortUuid, beforeAnchorUuid })
    changed.push(moved.length)
    views = views.map(view => moved.find(({ uuid }) => uuid === view.uuid) ?? view)
    expect(order()).toEqual(wanted)
  }
  move('d', null)
  move('d', 'c')
  move('b', 'a')
  expect(changed).toEqual([1, 1, 0])
  for (let count = 0; count < 100; count++) move(order()[2] as string, 'a')
  expect(changed.filter(count => count > 1).length).toBeLessThan(4)
  move('a', 'd')
  move('c', 'b')
})
