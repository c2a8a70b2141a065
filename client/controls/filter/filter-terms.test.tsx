import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, setTexts } from '#client/core'
import { ListFilter } from '#client/filters'
import type { ElementData, ListElement } from '#contract/lists'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { aField } from '#shared/entries/testing'
import { texts } from '../../catalogue/testing'
import { drawn, pageServices, show } from '../../core/testing'
import { openTestPage } from '../../testing'
import { TermValue } from './filter-terms'
import { numberOf } from './term-changes'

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

test('what is typed into a filter means what it does in the field itself', async () => {
  setTexts(texts)
  const yen = { format: { name: 'currency' }, currencyFormat: { code: 'JPY' } } as ElementData
  const typed = async (element: ListElement, written: string) => {
    const filter = new ListFilter(1)
    const term = filter.addTerm(element)
    const place = show(<TermValue filter={filter} term={term} />, applicationScope(pageServices()))
    await userEvent.fill(place.querySelector('input') as HTMLInputElement, written)
    return numberOf(term)
  }
  expect([
    await typed(aField('Number', 'time', { name: 'Hours' }), '1:30'),
    await typed(aField('Number', 'price', { elementData: yen }), '1.250'),
  ]).toEqual([1.5, 1250])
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

test('a chosen day is the same for colleagues in other time zones', async () => {
  const due = aField('Date', 'due')
  const { show: showOnPage } = await openTestPage({ elements: [due] })
  const filter = new ListFilter(1)
  const term = filter.addTerm(due)
  // As a colleague in Tokyo chose it.
  Object.assign(term, { dateType: dateTimeFilterModi.CUSTOM, dateTo: '2031-03-12T23:59:59.999+09:00' })
  const place = showOnPage(<TermValue filter={filter} term={term} />)
  const [from, to] = [...place.querySelectorAll('input')] as [HTMLInputElement, HTMLInputElement]
  expect(to.value).toContain('12')
  await userEvent.fill(from, '2031-03-11')
  await userEvent.keyboard('{Enter}')
  const clockWithOffset = (clock: string) => expect.stringMatching(new RegExp(`^${clock}[+-]\\d\\d:\\d\\d$`))
  await expect
    .poll(() => [term.dateFrom, term.dateTo])
    .toEqual([clockWithOffset('2031-03-11T00:00:00.000'), clockWithOffset('2031-03-12T23:59:59.999')])
})
