import { expect, test } from 'vitest'
import { nameWithFolder } from './names'

test('lists of the same name are told apart by their folders', () => {
  const [plan, copy, guests] = [
    { uuid: 'plan', name: 'Plan', workspaceId: 1 },
    { uuid: 'copy', name: 'Plan', workspaceId: 2 },
    { uuid: 'guests', name: 'Guests', workspaceId: 2 },
  ]
  const folders = [
    { id: 1, name: 'Template', lists: [plan] },
    { id: 2, name: 'Gala', lists: [copy, guests] },
    { id: 3, name: 'Empty' },
  ]
  const names = [plan, copy, guests].map(list => nameWithFolder(list, folders))
  expect(names).toEqual(['Plan (Template)', 'Plan (Gala)', 'Guests'])
})
