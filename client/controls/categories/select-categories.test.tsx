import '../../ui/styles/layers.css'
import { delay } from 'es-toolkit'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, setTexts } from '#client/core'
import type { List, ListElement } from '#contract/lists'
import controlTexts from '#localization/en/controls.json'
import coreTexts from '#localization/en/core.json'
import buttonTexts from '#localization/en/ui.confirm.json'
import uiTexts from '#localization/en/ui.json'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { pageServices } from '../../core/testing'
import { withDialogs } from '../../ui/dialog/testing'
import { SelectCategoriesDialog, type SelectCategoriesInput } from './select-categories.dialog'

async function choose(multiple: boolean, more: Partial<SelectCategoriesInput> = {}) {
  setTexts({ ...buttonTexts, ...coreTexts, ...uiTexts, ...controlTexts })
  const application = withDialogs(pageServices())
  application.get('TavrikGlobalEventService').userPrefersReducedMotion = () => true
  /** Each new label gets its number from the server, which takes a while. */
  async function save({ elementData }: ListElement): Promise<unknown> {
    await delay(100)
    const predefinedCategories = elementData?.predefinedCategories?.map((label, index) => ({ ...label, id: index + 1 }))
    return { ...listElement, elementData: { ...elementData, predefinedCategories } }
  }
  application.provide('UserAccessService', { hasPermissionsInResource: () => true } as never)
  application.provide('TavrikStore', {
    isOnline$: ObservableValue(true),
    currentUser: () => ({ setupObservablePermissions: () => () => () => {} }),
    element: () => ({ subscribe: () => () => {}, update: (changed: unknown) => changed }),
    dispatch: save,
  } as never)
  const listElement: ListElement = {
    id: 1,
    uuid: 'season',
    name: 'Season',
    listId: 1,
    elementcategory: elementcategoriesByName.Categories.id,
    elementData: {
      multiple,
      predefinedCategories: ['Spring', 'Summer', 'Autumn'].map((name, index) => ({
        id: index + 1,
        uuid: name,
        name,
        colorHex: '#439ba1',
      })),
    },
  }
  const dialogs = application.get('TavrikUiDialogService')
  const chosen = dialogs
    .createDialog(
      SelectCategoriesDialog,
      { listElement$: ObservableValue(listElement), initial: [], ...more },
      { mode: 'dropdown', toggleElement: document.body },
    )
    .open()
  await expect.poll(() => document.activeElement?.role).toBe('combobox')
  return { chosen }
}

test('a few labels are chosen by typing, too, though no search is in sight', async () => {
  const { chosen } = await choose(false)
  expect(document.activeElement?.closest('.tavrik-ui-select__search')?.clientHeight).toBe(0)
  await userEvent.keyboard('aut{Enter}')
  expect(await chosen).toEqual([3])
})

test('whoever has only the keyboard finds what saves several labels behind them', async () => {
  const { chosen } = await choose(true)
  await userEvent.keyboard('{ArrowDown}{Enter}{ArrowDown}{Enter}{Tab}')
  expect(document.activeElement?.textContent).toBe('Save')
  expect(document.activeElement?.clientHeight).toBeGreaterThan(20)
  await userEvent.keyboard('{Enter}')
  expect(await chosen).toEqual([1, 2])
})

test('new labels that are typed without a pause are all made and chosen', async () => {
  const { chosen } = await choose(true, { list$: ObservableValue({ id: 1 } as List) })
  await userEvent.keyboard('Winter{Enter}Harvest{Enter}Frost{Enter}{Control>}{Enter}{/Control}')
  expect(await chosen).toEqual([4, 5, 6])
})
