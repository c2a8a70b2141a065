import { expect, test, vi } from 'vitest'
import { Application, type Observable, ObservableValue } from '#client/core'
import { type GuardedAction, permitsAction } from '#contract/rights'
import { aField, aList } from '#shared/entries/testing'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { viewTypes } from '#shared/views/view-types'
import { makeAppConfig } from '../app-config'
import { usualAnswers } from '.'
import { answersOfAreas } from './of-areas'

function open(services: object = {}, dialogs: string[] = []) {
  const application = new Application()
  for (const [name, service] of Object.entries(services)) application.provide(name as never, service as never)
  const answers = usualAnswers(name => dialogs.includes(name))
  const appConfig = makeAppConfig('base', answers, application)
  appConfig.addUsualAnswers(answersOfAreas)
  application.provide('appConfig', appConfig)
  return appConfig
}

test.each([
  ['index', 'list.entry', 'in'],
  ['workspace', 'index', 'out'],
  ['list', 'workspace', undefined],
  ['index', 'listOfSomethingElse', undefined],
])('from %s to %s a phone slides %s', (from, to, slide) => {
  const getAnimation = open().getInContext('getAnimationParamsForStateTransitionOnMobilePhone')
  expect(getAnimation?.({ from: () => ({ name: from }), to: () => ({ name: to }) })?.slide).toBe(slide)
})

test.each([
  [viewTypes.USER_ASSIGNMENTS, 'taskList', [{ negated: true, filterCategories: [2] }]],
  [viewTypes.USER_ASSIGNMENTS, 'database', []],
  [viewTypes.USER_ALL, 'taskList', []],
])('a view of type %i leaves out of a %s: %o', (type, resourceType, terms) => {
  const predefinedCategories = [{ id: 2, uuid: 'done', name: 'Done', colorHex: '', resourceRole: 'done' as const }]
  const listElements = [aField('Categories', 'stage', { resourceRole: 'stage', elementData: { predefinedCategories } })]
  const context = {
    view: { type },
    list: aList({ resourceType }),
    listElements,
    filterBuilder: makeFilterTreeBuilder({ listElements }),
  }
  expect(open().getInContext('additionalFilterTerms', context)).toMatchObject(terms)
})

test.each<[string, object, string, boolean, string?]>([
  ['a file alone', { enrichments: [{ type: 'File' }] }, 'taskList', true],
  ['nothing', {}, 'taskList', false],
  ['a message outside a task list', { message: 'Call Tom' }, 'database', false],
  [
    'a message that has its task',
    { message: 'Call Tom', enrichments: [{ type: 'ListEntry', listId: 1 }] },
    'taskList',
    false,
  ],
  ['a message for somebody who adds no tasks', { message: 'Call Tom' }, 'taskList', false, 'commentOnlyListUser'],
])('a comment with %s becomes a task', (_, comment, resourceType, isConverted, roleId = 'listUser') => {
  const TavrikStore = { dispatch: vi.fn(), activity: () => ({ convertToEntry: () => ({}) }) }
  const list$ = ObservableValue(aList({ resourceType }))
  const UserAccessService = { can: (action: GuardedAction) => permitsAction(roleId, action, { listId: 1 }) }
  const logic = open({ TavrikStore, UserAccessService }).getInContext('tavrikChatContent.convertCommentToTaskLogic', {
    list$,
  })
  logic?.convertComment({ uuid: 'comment', ...comment } as never)
  expect(TavrikStore.dispatch).toHaveBeenCalledTimes(Number(isConverted))
})

test.each([{}, { workspaceId: 1 }])(
  'the first widgets of the dashboard %o fill it without a gap or an overlap',
  view => {
    const widgets = open().getInContext('defaultUserDashboardWidgets', { view }) ?? []
    const at = (column: number, top: number) =>
      widgets.filter(
        one =>
          column >= one.offsetColumns &&
          column < one.offsetColumns + one.columns &&
          top >= one.offsetTop &&
          top < one.offsetTop + one.height,
      )
    expect([0, 839].flatMap(top => Array.from({ length: 13 }, (_, column) => at(column, top).length)).join('')).toBe(
      '1111111111110'.repeat(2),
    )
  },
)

test('what is shared waits for the sign-in, and gathers in one dialog where there is one', async () => {
  const currentUser$ = ObservableValue<object | null>(null)
  const asked: { text$: Observable<string>; files$: Observable<object[]> }[] = []
  const createDialog = (_: string, input: (typeof asked)[number]) => ({
    open: () => new Promise(() => asked.push(input)),
  })
  const services = {
    AuthenticationService: { currentUser$ },
    WorkspacesAndListsLiveCache: { getWorkspacesWithLists: async () => [] },
    TavrikUiDialogService: { createDialog },
    TavrikUrlService: {},
  }
  expect(open(services).getInContext('mobileShareHandler')).toBeNull()

  const share = open(services, ['GlobalAddEntryDialog']).getInContext('mobileShareHandler')
  for (const text of ['a', 'b']) share?.({ items: [{ uri: 'file://plan', name: text }, { text }] })
  await vi.dynamicImportSettled()
  expect(asked).toEqual([])
  currentUser$.setValue({})
  await expect.poll(() => asked).toHaveLength(1)
  expect([asked[0]?.text$.getValue(), asked[0]?.files$.getValue()]).toEqual([
    'a\nb',
    [{ uri: 'file://plan', fileName: 'a' }],
  ])
})
