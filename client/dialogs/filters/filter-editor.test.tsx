import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { anyElement, ListFilter } from '#client/filters'
import { aField } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { FilterEditor } from './filter-editor'

const hours = aField('Number', 'hours', { name: 'Hours' })

test('whoever has chosen how to compare types the number next', async () => {
  const filter = new ListFilter(1)
  filter.addTerm(hours)
  const opened = await openTestPage()
  opened.show(<FilterEditor filter={filter} listElements={[hours]} />)
  const mode = () => document.querySelector('li .tavrik-term__mode')
  await expect.poll(mode).not.toBeNull()
  await userEvent.click(mode() as Element)
  await userEvent.click(page.getByText('is more than'))
  await expect.poll(() => document.activeElement?.closest('.tavrik-term__value')).toBeTruthy()
  await userEvent.keyboard('12')
  expect(document.activeElement).toHaveProperty('value', '12')
})

const owner = aField('Persons', 'owner', { name: 'Owner' })
test.each([hours, owner])('whoever means $name alone says so where a term reads any field', async field => {
  const filter = new ListFilter(1)
  filter.addTerm(anyElement)
  const opened = await openTestPage()
  opened.show(<FilterEditor filter={filter} listElements={[field]} />)
  await page.getByRole('button', { name: 'Any field' }).click()
  await page.getByText(field.name).click()
  await expect.poll(() => filter.findTerms().map(({ element }) => element.name)).toEqual([field.name])
  await expect.poll(() => document.activeElement?.closest('.tavrik-term__value')).toBeTruthy()
})
