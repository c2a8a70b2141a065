import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { component, ObservableValue, peek } from '#client/core'
import { Form, makeForm } from '#client/ui'
import { aField, aList, taskFields } from '#shared/entries/testing'
import {
  buildAggregateEntryReferencesToNumberExpression,
  buildCountEntryReferencesExpression,
  buildEntryElementValueExpression,
  buildFormatEntryReferencesExpression,
  buildMultiplyNumbersExpression,
  buildNumberElementValueExpression,
  buildReferencesIterationEntryExpression,
  buildSubtractNumbersExpression,
} from '#shared/expressions/build'
import { buildEntryReferencesExpressionForElement } from '#shared/expressions/formulas'
import type { ExpressionNode } from '#shared/expressions/nodes'
import { openTestPage } from '../../testing'
import { FormulaElementSettings } from './formula-settings'

const own = (uuid: string): ExpressionNode => ({
  type: 'entry-element-value',
  entryIdentifiers: { type: 'formula-iteration-entry' },
  elementUUID: { type: 'constant', value: uuid },
})

async function openFormula(number: ExpressionNode, typedEarly?: string) {
  const formulaData = { expression: buildNumberElementValueExpression({ number }) }
  const field = aField('Number', 'left', { formulaData })
  const elements = [...taskFields, aField('Number', 'budget'), aField('Number', 'hours'), field]
  const { application, show, store, server } = await openTestPage({ elements })
  const element$ = ObservableValue(field)
  const list = await application.get('TavrikStore').list({ id: 1 }).load()
  const place = show(<FormulaElementSettings list$={ObservableValue(list)} element$={element$} />)
  if (typedEarly) {
    place.querySelector('textarea')?.focus()
    document.execCommand('insertText', false, typedEarly)
  }
  await expect.poll(() => place.querySelector('.tavrik-expression-editor__text')).not.toBeNull()
  const editor = place.querySelector('.tavrik-expression-editor__text') as HTMLElement
  return {
    editor,
    element$,
    field,
    store,
    server,
    readText: () => editor.textContent,
    readFormula: () =>
      (peek(element$).formulaData as { expression: { number?: ExpressionNode } }).expression.number ?? null,
    async pressInChip(name: string, item: string) {
      const chips = [...editor.querySelectorAll<HTMLElement>('[role=button]')]
      await userEvent.click(chips.find(chip => chip.textContent === name) as Element)
      const find = () =>
        [...document.querySelectorAll<HTMLElement>('[role=menuitem]')].find(each => each.textContent === item)
      await expect.poll(find).toBeDefined()
      await userEvent.click(find() as Element)
      // It fades, and the next one has the same items.
      await expect.poll(find).toBeUndefined()
    },
  }
}

test('chips are copied, pasted, deleted and brought back, and follow their fields', async () => {
  const subtract = buildSubtractNumbersExpression({ minuend: own('budget'), subtrahend: own('hours') })
  const { editor, element$, field, readText, readFormula, pressInChip, store, server } = await openFormula(subtract)
  await expect.poll(readText).toBe('budget - hours')
  expect(peek(element$)).toBe(field)

  await pressInChip('hours', 'Copy')
  await userEvent.keyboard(' * {Control>}v{/Control}')
  await expect.poll(readText).toBe('budget - hours * hours')
  const product = buildMultiplyNumbersExpression({ factors: [own('hours'), own('hours')] })
  expect(readFormula()).toEqual({ ...subtract, subtrahend: product })

  await pressInChip('budget', 'Delete')
  await expect.poll(readText).toBe(' - hours * hours')
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.poll(readText).toBe('budget - hours * hours')
  // No formula while it can't be read, and at once again when it can.
  await userEvent.click(editor)
  await userEvent.keyboard('{Control>}{End}{/Control} +')
  expect(readFormula()).toBeNull()
  await userEvent.keyboard(' 1')
  expect(readFormula()).toMatchObject({ type: 'add-numbers' })

  await server.doElsewhere(store.element({ listId: 1, uuid: 'hours' }).update({ name: 'Work' }))
  await expect.poll(readText).toBe('budget - Work * Work + 1')
  await server.doElsewhere(store.element({ listId: 1, uuid: 'budget' }).deprecate())
  await expect.poll(readText).toBe('Not available - Work * Work + 1')
})

test('what is typed before the editor has come goes on in it', async () => {
  const { readText, readFormula } = await openFormula(own('budget'), ' * 1')
  await userEvent.keyboard('2')
  await expect.poll(readText).toBe('budget * 12')
  expect(readFormula()).toMatchObject({ type: 'multiply-numbers', factors: [own('budget'), { value: 12 }] })
})

test('entries are counted in whole numbers, and what is worked out of their values has decimals or their currency', async () => {
  const formulaData = {
    expression: buildNumberElementValueExpression({ number: buildCountEntryReferencesExpression() }),
  }
  const field = aField('Number', 'students', { formulaData, elementData: { format: { name: 'integer' } } })
  const repairs = aField('References', 'repairs', { name: 'Repairs', elementData: { childList: { id: 2 } } })
  const euros = { format: { name: 'currency' }, currencyFormat: { code: 'EUR' } }
  const cost = aField('Number', 'cost', { listId: 2, name: 'Cost', elementData: euros })
  const lists = [aList({ id: 1 }), aList({ id: 2, name: 'Repairs' })]
  const { application, show } = await openTestPage({ lists, elements: [...taskFields, field, repairs, cost] })
  const element$ = ObservableValue(field)
  const list = await application.get('TavrikStore').list({ id: 1 }).load()
  const place = show(<FormulaElementSettings list$={ObservableValue(list)} element$={element$} isAggregation />)
  const choose = async (name: string, row = 0) => {
    const find = () => [...document.querySelectorAll('[role=option]')].find(each => each.textContent === name)
    const button = () => place.querySelectorAll<HTMLButtonElement>('button')[row]
    await expect.poll(() => button()?.disabled).toBe(false)
    await userEvent.click(button() as Element)
    await expect.poll(find).toBeDefined()
    await userEvent.click(find() as Element)
    await expect.poll(() => document.querySelector('[role=option]')).toBeNull()
  }
  const readFormat = () => peek(element$).elementData?.format
  await choose('Sum')
  await expect.poll(readFormat).toEqual({ name: 'decimal' })
  await choose('Repairs', 1)
  await choose('Cost', 2)
  await expect.poll(() => peek(element$).elementData).toMatchObject(euros)
  await choose('Number of entries')
  await expect.poll(readFormat).toEqual({ name: 'integer' })
})

test('who renames a field need not choose anew what its formula reads out of their sight', async () => {
  const own = aField('References', 'repairs', { elementData: { childList: { id: 2 } } })
  const hidden = aField('Number', 'cost', { listId: 2 })
  const average = buildAggregateEntryReferencesToNumberExpression({
    references: buildEntryReferencesExpressionForElement({ element: own }),
    iteratee: buildEntryElementValueExpression({
      element: hidden,
      entryIdentifiers: buildReferencesIterationEntryExpression(),
    }),
    operator: 'avg',
  })
  const formulaData = { expression: buildNumberElementValueExpression({ number: average }) }
  const field = aField('Number', 'usual', { formulaData })
  const { application, show } = await openTestPage({ elements: [...taskFields, own, field] })
  const element$ = ObservableValue(field)
  const list$ = ObservableValue(await application.get('TavrikStore').list({ id: 1 }).load())
  let form: ReturnType<typeof makeForm> | undefined
  const Settings = component('test-settings', (_props, scope) => {
    const made = makeForm(scope)
    form = made
    return () => (
      <Form of={made}>
        <FormulaElementSettings list$={list$} element$={element$} isAggregation />
      </Form>
    )
  })
  const place = show(<Settings />)
  const row = (index: number) => place.querySelectorAll<HTMLButtonElement>('button')[index]
  await expect.poll(() => row(1)?.textContent).toBe('repairs')
  expect(row(2)?.textContent).toBe('Not available')
  expect(form?.check()).toBe(true)

  await userEvent.click(row(0) as Element)
  const findSum = () => [...document.querySelectorAll('[role=option]')].find(each => each.textContent === 'Sum')
  await expect.poll(findSum).toBeDefined()
  await userEvent.click(findSum() as Element)
  await expect.poll(() => row(0)?.textContent).toBe('Sum')
  expect(form?.check()).toBe(false)
})

test('entries that are put into a text are written by their titles, until something else is wanted of them', async () => {
  const repairs = aField('References', 'repairs', { elementData: { childList: { id: 2 } } })
  const name = aField('Textfield', 'name', { listId: 2, name: 'Name', isPrimary: true })
  const lists = [aList({ id: 1 }), aList({ id: 2, name: 'Repairs' })]
  const { application } = await openTestPage({ lists, elements: [...taskFields, repairs, name] })
  const references = buildEntryReferencesExpressionForElement({ element: repairs })
  const dialog = application.get('TavrikUiDialogService').createDialog('FormatEntryReferencesExpressionDialog', {
    listId: 1,
    expression: buildFormatEntryReferencesExpression({ references }),
  })
  const result = dialog.open()
  await expect.poll(() => document.querySelector('.tavrik-expression-editor__text')?.textContent).toBe('Name')
  await userEvent.click([...document.querySelectorAll('button')].find(each => each.textContent === 'OK') as Element)
  const value = { type: 'entry-element-value', elementUUID: { value: 'name' } }
  expect(await result).toMatchObject({ iteratee: { values: [{ type: 'format-textfield-element-value', value }] } })
})
