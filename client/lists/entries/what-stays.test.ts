import { expect, test } from 'vitest'
import type { ListElement } from '#contract/lists'
import { anEntry } from '#shared/entries/testing'
import { findLostValues } from './what-stays'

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
  expect(findLostValues(map, sources, targets, entries)).toEqual({ labels: ['Print', 'Old'], surplus: [] })
})

test('where a field takes one person or label, the others stay behind', () => {
  const people = [{ displayname: 'Ada' }, { displayname: 'Ben' }]
  const predefinedCategories = ['Print', 'Web', 'Film'].map((name, id) => ({ id, name, colorHex: '' }))
  const [print, web, film] = predefinedCategories
  const entries = [
    anEntry('one', { who_persons_sort: people, kind_categories_sort: [print, web, film] as never }),
    anEntry('two', { who_persons_sort: people.slice(1), kind_categories_sort: [web, film] as never }),
  ]
  const sources = [{ uuid: 'who' }, { uuid: 'kind', elementData: { predefinedCategories } }] as ListElement[]
  const find = (multiple: boolean) => {
    const targets = [
      { uuid: 'owner', elementData: { multiple } },
      { uuid: 'type', elementData: { multiple, predefinedCategories: predefinedCategories.slice(0, 2) } },
    ] as unknown as ListElement[]
    return findLostValues({ who: 'owner', kind: 'type' }, sources, targets, entries).surplus
  }
  // Films are unknown there, and so are no reason for the web to stay.
  expect([find(false), find(true)]).toEqual([['Ada', 'Print'], []])
})
