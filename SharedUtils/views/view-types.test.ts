import { expect, test } from 'vitest'
import { findApp } from '../apps/apps'
import { isListViewType, isUserViewType, userViewTypeToNameTranslateId, viewTypes } from './view-types'

test('every stored number means one view, of a list or of a person', () => {
  const types = Object.values(viewTypes)
  expect(types).toEqual(types.map((_, index) => index))
  expect(types.filter(type => isListViewType(type) === isUserViewType(type))).toEqual([
    viewTypes.GRAPH,
    viewTypes.BADGE,
  ])
  expect(userViewTypeToNameTranslateId[26]).toBe('USER_VIEW_NAMES.USER_WIDGETS')
})

test('an app is found by its type, also one that is no longer offered', () => {
  expect(['todos', 'projects', 'constructor', ''].map(type => findApp(type)?.shortName)).toEqual([
    'To Do',
    'Projects',
    undefined,
    undefined,
  ])
})
