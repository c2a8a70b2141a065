import { expect, test } from 'vitest'
import type { ListElement } from '#contract/lists'
import { anEntry } from '#shared/entries/testing'
import { findLostLabels } from './what-stays'

test('entries lose those of their labels that the other field lacks, and none of a field that stays behind', () => {
  const labels = (uuid: string, ...names: string[]) => {
    const predefinedCategories = names.map((name, id) => ({ id, name, deprecated_at: name === 'Old' ? '2031' : null }))
    return { uuid, elementData: { predefinedCategories } } as unknown as ListElement
  }
  const sources = [
    labels('kind', 'Print', 'Web', 'Film', 'Old'),
    labels('size', 'Large'),
    { uuid: 'title' } as ListElement,
  ]
  const map = { kind: 'type', size: null, title: 'name' }
  const entries = [anEntry('one', { kind_categories: [0, 1, 3], size_categories: [0] }), anEntry('two')]
  const targets = [labels('type', 'Old', 'web'), { uuid: 'name' } as ListElement]
  expect(findLostLabels(map, sources, targets, entries)).toEqual(['Print', 'Old'])
})
