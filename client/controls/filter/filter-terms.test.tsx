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

test('a text is looked for as the search does it, without regard to accents', async () => {
  setTexts(texts)
  const filter = new ListFilter(1)
  const term = filter.addTerm(aField('Textfield', 'farm'))
  const place = show(<TermValue filter={filter} term={term} />, applicationScope(pageServices()))
  await userEvent.fill(place.querySelector('input') as HTMLInputElement, 'canada')
  expect(filter.buildFilterCriteria()).toMatchObject({ AND: { TERMS: [{ text: 'canada', ignoresAccents: true }] } })
})

test.each([
  ['added to a filter has a value at once', false, 'notSelected'],
  ['that only stands ready waits for one', true, undefined],
])('a term for ticks %s', async (_case, canWait, checked) => {
  setTexts(texts)
  const filter = new ListFilter(1)
  const term = filter.addTerm(aField('Checkbox', 'approved'))
  const scope = applicationScope(pageServices())
  const place = show(<TermValue filter={filter} term={term} canWait={canWait} />, scope)
  // The value that is there at once comes a moment after the drawing.
  await new Promise(resolve => scope.after(0, resolve as () => void))
  await drawn()
  expect([term.checked, term.active]).toEqual([checked, !canWait])
  const select = place.querySelector('select') as HTMLSelectElement
  await userEvent.selectOptions(select, texts['CONTROLS.CHECKBOX.FILTER_CHECKED'] as string)
  expect([term.checked, term.active]).toEqual(['selected', true])
  if (!canWait) return
  await userEvent.selectOptions(select, texts['CONTROLS.ALL_ENTRIES'] as string)
  expect([term.checked, term.active]).toEqual([undefined, false])
})
