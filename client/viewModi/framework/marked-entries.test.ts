import { expect, test } from 'vitest'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { anEntry } from '#shared/entries/testing'
import { findFolded } from './marked-entries'

test('a search leaves open what leads to its finds', () => {
  const tree = [
    anEntry('1', { tree_references: ['1.1', '1.2'] }),
    anEntry('1.1', { tree_parents: ['1'], tree_references: ['1.1.1'] }),
    anEntry('1.1.1', { tree_parents: ['1', '1.1'] }),
    anEntry('1.2', { tree_parents: ['1'] }),
  ]
  const search = (wanted: string) => findFolded(tree, ({ uuid }) => uuid === wanted, subentryKeysOf({ uuid: 'tree' }))
  expect(search('1.1.1')).toEqual([])
  expect(search('1.2')).toEqual(['1.1'])
})
