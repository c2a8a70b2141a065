import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, setTexts } from '#client/core'
import { ListFilter } from '#client/filters'
import { aField } from '#shared/entries/testing'
import { texts } from '../../catalogue/testing'
import { drawn, pageServices, show } from '../../core/testing'
import { TermValue } from './filter-terms'

test('a number that can not be read is shown as wrong, and filters nothing', async () => {
  setTexts(texts)
  const filter = new ListFilter(1)
  const term = filter.addTerm(aField('Number', 'hours'))
  const place = show(<TermValue filter={filter} term={term} />, applicationScope(pageServices()))
  const input = place.querySelector('input') as HTMLInputElement
  const state = () => [input.value, input.ariaInvalid, place.querySelector('[role=alert]')?.textContent, term.active]

  await userEvent.fill(input, '12 pieces')
  await drawn()
  expect(state()).toEqual(['12 pieces', 'true', texts['UI.FIELD.NOT_A_NUMBER'], false])
  await userEvent.fill(input, '12')
  await drawn()
  expect(state()).toEqual(['12', 'false', undefined, true])
})
