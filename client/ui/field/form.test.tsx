import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, component, ObservableValue, setTexts } from '#client/core'
import texts from '#localization/en/ui.json'
import { drawn, pageServices, show } from '../../core/testing'
import { Checkbox } from '../controls/box'
import { NumberInput } from '../input/number-input'
import { Field } from './field'
import { Form, FormErrorMessage, makeForm, SubmitButton } from './form'
import { TextField } from './text-field'

function open(onSubmit: () => unknown, values = { name: '', hours: 8 as number | null }) {
  setTexts(texts)
  const name$ = ObservableValue(values.name)
  const hours$ = ObservableValue(values.hours)
  const agreement$ = ObservableValue<string | null>(null)
  const page = show(
    <Form onSubmit={onSubmit}>
      <TextField label="Full name" value$={name$} isRequired />
      <Field label="Hours">
        <NumberInput value$={hours$} min={1} />
      </Field>
      <Checkbox label="Public" value$={ObservableValue(false)} />
      <FormErrorMessage message$={agreement$} />
      <SubmitButton>Save</SubmitButton>
    </Form>,
    applicationScope(pageServices()),
  )
  const field = (label: string) =>
    page.querySelector(
      `#${[...page.querySelectorAll('label')].find(each => each.textContent === label)?.htmlFor}`,
    ) as HTMLInputElement
  const errors = () => [...page.querySelectorAll('[role=alert]')].map(({ textContent }) => textContent)
  const press = async (keys: string) => {
    await userEvent.keyboard(keys)
    await drawn()
    await drawn()
  }
  return { page, field, errors, press, name$, agreement$ }
}

test('a missing value is told only when somebody tries to save; then its field has the focus, and filling it is enough', async () => {
  const save = vi.fn()
  const { field, errors, press } = open(save)
  expect(errors()).toEqual([])
  field('Hours').focus()
  await press('{Enter}')
  expect(errors()).toEqual(['Full name is missing'])
  expect([document.activeElement, field('Full name').ariaInvalid]).toEqual([field('Full name'), 'true'])
  await press('Mara{Enter}')
  expect([errors(), save.mock.calls.length]).toEqual([[], 1])
  await press('{Tab}{Tab} {Enter}')
  expect([document.activeElement?.getAttribute('type'), save.mock.calls.length]).toEqual(['checkbox', 2])
})

test('a letter that follows Enter without a pause goes into the field that is missing', () => {
  const { field } = open(vi.fn())
  field('Hours').focus()
  field('Hours').dispatchEvent(new KeyboardEvent('keydown', { keyCode: 13, bubbles: true, cancelable: true }))
  expect(document.activeElement).toBe(field('Full name'))
})

test.each([
  ['a value out of bounds', { name: 'Mara', hours: 0 }, null, ['Minimum: 1']],
  ['an error of no field', { name: 'Mara', hours: 8 }, 'Two people need to agree', ['Two people need to agree']],
])('%s keeps a form from being saved', async (_case, values, message, expected) => {
  const save = vi.fn()
  const { page, errors, agreement$ } = open(save, values)
  agreement$.setValue(message)
  await userEvent.click(page.querySelector('button') as Element)
  await drawn()
  expect([errors(), save.mock.calls.length]).toEqual([expected, 0])
})

test('while it saves it takes no second press; when that fails it says so in sight, and everything typed is still there', async () => {
  let fail = (_: Error) => {}
  const save = vi.fn(() => new Promise((_, reject) => (fail = reject)))
  const { page, field, errors, press } = open(save, { name: 'Mara', hours: 8 })
  page.style.cssText = 'height: 90px; overflow: auto'
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  field('Full name').focus()
  await press('{Enter}{Enter}')
  expect(save).toHaveBeenCalledOnce()
  fail(new Error('The server is away'))
  await drawn()
  expect([errors(), field('Full name').value]).toEqual([[texts['UI.FORM.NOT_SAVED']], 'Mara'])
  expect(page.querySelector('[role=alert]')?.getBoundingClientRect().top).toBeLessThan(
    page.getBoundingClientRect().bottom,
  )
  await press('{Enter}')
  expect(save).toHaveBeenCalledTimes(2)
})

test('a field that goes takes its error along', async () => {
  const isShown$ = ObservableValue(true)
  let form: ReturnType<typeof makeForm> | undefined
  const Page = component('page', (_, scope) => {
    form = makeForm(scope)
    return () => <Form of={form}>{isShown$.getValue() && <TextField label="Name" value="" isRequired />}</Form>
  })
  show(<Page />)
  await drawn()
  expect(form?.isValid$.getValue()).toBe(false)
  isShown$.setValue(false)
  await drawn()
  expect(form?.check()).toBe(true)
})
