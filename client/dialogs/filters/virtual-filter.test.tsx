import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, peek } from '#client/core'
import type { FilterTree } from '#contract/entries'
import { taskFields } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import type { VirtualFilterElement } from './virtual-filter-tree'

/** Fields of several lists that mean the same: they and their categories are known by keys, whatever their ids are. */
const virtualElements = taskFields
  .filter(({ name }) => name === 'title' || name === 'stage')
  .map(field => ({
    ...field,
    key: `common-${field.name}`,
    elementData: {
      ...field.elementData,
      predefinedCategories: field.elementData?.predefinedCategories?.map(each => ({ ...each, key: `is-${each.name}` })),
    },
  })) as unknown as VirtualFilterElement[]

test('a filter over several lists names fields and categories by their keys, and reads them again', async () => {
  const { application } = await openTestPage()
  const virtualFilterTree$ = ObservableValue<FilterTree | null>(null)
  const open = () =>
    application
      .get('TavrikUiDialogService')
      .createDialog('VirtualFilterDialog', { virtualElements, virtualFilterTree$ }, { mode: 'modal' })
      .open()
      .catch(() => {})
  const press = async (name: string) => {
    const find = () =>
      [...document.querySelectorAll('button, [role=option]')].find(({ textContent }) => textContent?.includes(name))
    await expect.poll(find).toBeDefined()
    await userEvent.click(find() as Element)
  }
  const closed = open()
  await expect.poll(() => document.activeElement?.tagName).toBe('INPUT')
  await userEvent.keyboard('logo')
  await press('Add term')
  await press('stage')
  await press('Doing')
  const terms = [
    { elementKey: 'common-title', text: 'logo' },
    { elementKey: 'common-stage', filterCategories: ['is-Doing'] },
  ]
  await expect.poll(() => peek(virtualFilterTree$)).toMatchObject({ AND: { TERMS: terms } })
  await userEvent.keyboard('{Escape}')
  await closed
  // It leaves with an animation, and has buttons of the same names.
  await expect.poll(() => document.querySelector('.tavrik-term')).toBeNull()

  void open()
  await expect.poll(() => document.querySelector<HTMLInputElement>('.tavrik-term input')?.value).toBe('logo')
  await press('To do')
  const both = { ...terms[1], filterCategories: ['is-Doing', 'is-To do'] }
  await expect.poll(() => peek(virtualFilterTree$)).toMatchObject({ AND: { TERMS: [terms[0], both] } })
})
