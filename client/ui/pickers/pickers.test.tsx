import '../styles/layers.css'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, setTexts } from '#client/core'
import { TavrikError } from '#shared/errors/errors'
import { texts } from '../../catalogue/testing'
import { drawn, pageServices } from '../../core/testing'
import { buildNestedWorkspaces, byId } from '../../store/live-cache/workspace-tree'
import { withDialogs } from '../dialog/testing'
import { invoices, places, rebrand } from './sample-places'
import type { SelectListInput } from './select-list.dialog'

function start(failure?: TavrikError) {
  setTexts(texts)
  const failure$ = ObservableValue(failure)
  const cache = {
    buildNestedWorkspaces,
    failure$,
    workspacesById$: ObservableValue(byId(places)),
    reload: async () => {},
  }
  const getWorkspacesWithLists = async () => (failure$.getValue() ? [] : places)
  const application = withDialogs(pageServices()).provide('WorkspacesAndListsLiveCache', {
    ...cache,
    getWorkspacesWithLists,
  } as never)
  return { dialogs: application.get('TavrikUiDialogService'), failure$ }
}
const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)]
const rows = () => all('[role=option], .tavrik-ui-select__heading').map(({ textContent }) => textContent)
const opened = () => expect.poll(() => document.activeElement?.role).toBe('combobox')
const option = (title: string) => all('[role=option]').find(({ textContent }) => textContent === title) as HTMLElement

test.each<[string, SelectListInput, string, string[]]>([
  [
    'recent lists of any kind, then those of one kind',
    { recentLists: [rebrand], listType: 'database' },
    '',
    ['Recently chosen', 'Rebrand', 'Studio', 'Invoices', 'People', 'Salaries'],
  ],
  ['all lists of a workspace that is found', {}, 'PEOP', ['People', 'Time off', 'Salaries']],
  ['a list that is found, alone', {}, 'brand', ['Kestrel Coffee', 'Rebrand']],
])('the picker of lists shows %s', async (_, input, query, shown) => {
  void start().dialogs.show('SelectListDialog', input)
  await opened()
  if (query) await userEvent.keyboard(query)
  await expect.poll(rows).toEqual(shown)
})

test('a press chooses a list unless it is disabled, and the way back chooses none', async () => {
  const { dialogs } = start()
  const dialog = dialogs.createDialog('SelectListDialog', {
    selectedList: rebrand,
    isListDisabled: ({ name }) => name === 'Time off',
  })
  const chosen = dialog.open()
  await opened()
  for (const title of ['Time off', 'Invoices']) option(title).click()
  expect(await chosen).toBe(invoices)
  const left = dialog.open()
  await dialog.submit('back button clicked')
  await expect(left).rejects.toBe('back button clicked')
})

test('a failed load shows as one, and can be tried again', async () => {
  const { dialogs, failure$ } = start(new TavrikError('NOT_AVAILABLE_OFFLINE'))
  const chosen = dialogs.show('SelectWorkspaceDialog', { workspaceType: 'folder', offerCreation: false })
  await expect.poll(() => all('.ui-empty button').length).toBe(1)
  failure$.setValue(undefined)
  all('.ui-empty button')[0]?.click()
  await expect.poll(rows).toEqual(['Kestrel Coffee', 'Studio', 'People'])
  await opened()
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect((await chosen)?.name).toBe('Studio')
})

test.each([
  [true, ['Studio', 'Invoices', 'People', 'Time off']],
  [false, ['Studio', 'Invoices', 'People', 'Time off', 'Salaries']],
])(
  'a selected workspace covers what lies in it (visibility counts: %s)',
  async (considerResourceVisibilityForImplicitSelection, covered) => {
    const chosen = start().dialogs.show('SelectMultipleResourcesDialog', {
      considerResourceVisibilityForImplicitSelection,
    })
    await opened()
    expect(rows()).not.toContain('Mara and Jonas')
    expect(getComputedStyle(option('Time off')).paddingLeft).toContain('52px')
    option('Studio').click()
    await drawn()
    expect(all('[aria-selected=true]').map(({ textContent }) => textContent)).toEqual(covered)
    await userEvent.keyboard('{Control>}{Enter}{/Control}')
    expect(await chosen).toMatchObject([{ type: 'workspace', resource: { id: 2 } }])
  },
)
