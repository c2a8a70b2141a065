import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { component, ObservableValue, text } from '#client/core'
import { DecimalFormatContext } from '#client/ui'
import { aField, aList } from '#shared/entries/testing'
import { type DecimalFormat, decimalFormats } from '#shared/formats/numbers'
import type { FormPage } from '#shared/forms/pages'
import { testUser } from '../../store/testing'
import { openTestPage } from '../../testing'
import { FormFilling } from './form-filling'
import type { FormRunOptions } from './form-run'

/** What leads from page to page of a form. */
const pressIn = (form: HTMLElement) => (key: 'FORM.NEXT' | 'FORM.BACK') =>
  userEvent.click(
    [...form.querySelectorAll('button')].find(
      ({ offsetParent, textContent }) => offsetParent && textContent === text(key),
    ) as HTMLElement,
  )

/** With the field of its first question. */
async function openIn(show: Awaited<ReturnType<typeof openTestPage>>['show'], options: FormRunOptions) {
  const form = show(<FormFilling options={options} onSent={() => {}} />)
  await expect.poll(() => form.querySelector('input')).toBeTruthy()
  return { form, field: form.querySelector('input') as HTMLInputElement }
}

test('a number that can not be read outlasts a reload, and still has to be mended before the form is sent', async () => {
  const hours = aField('Number', 'hours')
  const control = { key: 'hours', type: 'numberInput', title: 'Hours', required: true, elementId: 1, element: hours }
  const pages = [{ key: 'page', controls: [control] }] as unknown as FormPage[]
  const { show, store } = await openTestPage({ elements: [hours] })
  const open = () => openIn(show, { list: aList(), pages, formViewId: 7 })
  const first = await open()
  await userEvent.fill(first.field, '3 h')
  dispatchEvent(new Event('pagehide'))
  first.form.remove()

  const { form, field } = await open()
  expect(field.value).toBe('3 h')
  const submit = [...form.querySelectorAll('button')].at(-1) as HTMLElement
  await userEvent.click(submit)
  await expect.poll(() => field.getAttribute('aria-invalid')).toBe('true')
  expect(form.querySelector('[role=alert]')?.textContent).toBe(text('UI.FIELD.NOT_A_NUMBER'))
  expect(await store.entries({ listId: 1 }).load()).toEqual([])
  await userEvent.fill(field, '3.5')
  await userEvent.click(submit)
  await expect.poll(async () => (await store.entries({ listId: 1 }).load())[0]).toMatchObject({ hours_number: 3.5 })
})

test('the limits of a number are named as this person writes decimals', async () => {
  const hours = aField('Number', 'hours')
  const control = { key: 'hours', type: 'numberInput', title: 'Hours', elementId: 1, element: hours, min: 0.5 }
  const pages = [{ key: 'page', controls: [control] }] as unknown as FormPage[]
  const { scope, show } = await openTestPage({ elements: [hours] })
  scope.offer(DecimalFormatContext, ObservableValue<DecimalFormat>(decimalFormats.DECIMAL_COMMA))
  const { form, field } = await openIn(show, { list: aList(), pages, formViewId: 14 })
  await userEvent.fill(field, '0,25')
  await userEvent.click([...form.querySelectorAll('button')].at(-1) as HTMLElement)
  await expect.poll(() => form.querySelector('[role=alert]')?.textContent).toMatch(/ 0,5$/)
})

test('a whole number is rounded once its field is left: while it is typed, 12.50 would become 120', async () => {
  const amount = aField('Number', 'amount', { elementData: { format: { name: 'integer' } } })
  const control = { key: 'amount', type: 'numberInput', title: 'Amount', elementId: 1, element: amount }
  const pages = [{ key: 'page', controls: [control] }] as unknown as FormPage[]
  const { show, store } = await openTestPage({ elements: [amount] })
  const { form, field } = await openIn(show, { list: aList(), pages, formViewId: 10 })
  await userEvent.type(field, '12.50')
  expect(field.value).toBe('12.50')
  await userEvent.tab()
  await expect.poll(() => field.value).toBe('12')
  await userEvent.click([...form.querySelectorAll('button')].at(-1) as HTMLElement)
  await expect.poll(async () => (await store.entries({ listId: 1 }).load())[0]).toMatchObject({ amount_number: 12 })
})

test('answers outlast a form that was left, and what one column gave is not taken along to the next', async () => {
  const hours = aField('Number', 'hours')
  const stage = aField('Number', 'stage')
  const control = { key: 'hours', type: 'numberInput', title: 'Hours', elementId: 1, element: hours }
  const pages = [{ key: 'page', controls: [control] }] as unknown as FormPage[]
  const { show, store } = await openTestPage({ elements: [hours, stage] })
  const open = (entryOverwrites: FormRunOptions['entryOverwrites']) =>
    openIn(show, { list: aList(), pages, formViewId: 8, entryOverwrites })
  const first = await open({ stage_number: 1, hours_number: 8 })
  await userEvent.fill(first.field, '3')
  dispatchEvent(new Event('pagehide'))
  first.form.remove()
  const again = await open({ stage_number: 1, hours_number: 8 })
  expect(again.field.value).toBe('3')
  again.form.remove()

  const { form } = await open({ stage_number: 2 })
  await userEvent.click([...form.querySelectorAll('button')].at(-1) as HTMLElement)
  await expect
    .poll(async () => (await store.entries({ listId: 1 }).load())[0])
    .toMatchObject({ hours_number: 3, stage_number: 2 })
})

test('a duplicated tab, which begins with the same answers, sends an entry of its own', async () => {
  const name = aField('Textfield', 'name')
  const control = { key: 'name', type: 'textInput', title: 'Name', elementId: 1, element: name }
  const pages = [{ key: 'page', controls: [control] }] as unknown as FormPage[]
  const { show, store } = await openTestPage({ elements: [name] })
  const open = () => openIn(show, { list: aList(), pages, formViewId: 14 })
  const first = await open()
  await userEvent.fill(first.field, 'Ana')
  dispatchEvent(new Event('pagehide'))
  const second = await open()
  expect(second.field.value).toBe('Ana')
  await userEvent.fill(second.field, 'Ben')
  for (const { form } of [first, second])
    await userEvent.click([...form.querySelectorAll('button')].at(-1) as HTMLElement)
  const readNames = async () => (await store.entries({ listId: 1 }).load()).map(entry => entry.name_text).sort()
  await expect.poll(readNames).toEqual(['Ana', 'Ben'])
})

test('arrows and Enter lead from answer to answer, and leave the caret alone inside of a text', async () => {
  const fields = ['name', 'city'].map(name => aField('Textfield', name))
  const controls = fields.map((element, index) => ({
    key: element.uuid,
    type: 'textInput',
    title: element.name,
    elementId: index + 1,
    element,
  }))
  const pages = [{ key: 'page', controls }] as unknown as FormPage[]
  const { show } = await openTestPage({ elements: fields })
  const form = show(<FormFilling options={{ list: aList(), pages, formViewId: 10 }} onSent={() => {}} />)
  await expect.poll(() => form.querySelectorAll('input')).toHaveLength(2)
  const stops = [...form.querySelectorAll<HTMLElement>('input, .tavrik-form__foot button')]
  await userEvent.fill(stops[0] as HTMLElement, 'Ada')
  const steps: [string, number][] = [
    ['{ArrowLeft}{ArrowRight}', 0],
    ['{ArrowDown}', 1],
    ['{Enter}', 2],
    ['{ArrowUp}', 1],
    ['{ArrowLeft}', 0],
    ['{ArrowUp}', 0],
  ]
  for (const [keys, place] of steps) {
    await userEvent.keyboard(keys)
    expect([keys, stops.indexOf(document.activeElement as HTMLElement)]).toEqual([keys, place])
  }
})

test('Enter leads from page to page, and never to the button that leads back', async () => {
  const fields = ['name', 'city'].map(name => aField('Textfield', name))
  const pages = fields.map((element, index) => ({
    key: element.uuid,
    controls: [{ key: element.uuid, type: 'textInput', title: element.name, elementId: index + 1, element }],
  })) as unknown as FormPage[]
  const { show, store } = await openTestPage({ elements: fields })
  const form = show(<FormFilling options={{ list: aList(), pages, formViewId: 11 }} onSent={() => {}} />)
  for (const [index, answer] of ['Ada', 'Turin'].entries()) {
    await expect.poll(() => form.querySelectorAll('input')).toHaveLength(index + 1)
    await userEvent.fill([...form.querySelectorAll('input')].at(-1) as HTMLElement, answer)
    await userEvent.keyboard('{Enter}{Enter}')
  }
  await expect
    .poll(async () => (await store.entries({ listId: 1 }).load())[0])
    .toMatchObject({ name_text: 'Ada', city_text: 'Turin' })
})

test('what is left empty is stored empty, also where the field begins new entries with a tick, a day or a text', async () => {
  const fields = [
    aField('Checkbox', 'news', { businessData: { checked: true } }),
    aField('Date', 'day', { businessData: { date: 'now' } }),
    aField('Textfield', 'color', { businessData: { text: 'Red' } }),
  ]
  const types = ['checkboxInput', 'dateInput', 'multipleChoiceTextInput']
  const controls = fields.map((element, index) => ({
    key: element.uuid,
    type: types[index],
    title: element.name,
    elementId: index + 1,
    element,
    options: [{ key: 'red', title: 'Red', value: 'Red' }],
  }))
  const pages = [{ key: 'page', controls }] as unknown as FormPage[]
  const { show, store } = await openTestPage({ elements: fields })
  const form = show(<FormFilling options={{ list: aList(), pages, formViewId: 11 }} onSent={() => {}} />)
  await expect
    .poll(() => [...form.querySelectorAll('input')].map(({ type, checked }) => [type, checked]))
    .toEqual([
      ['checkbox', false],
      ['date', false],
      ['radio', false],
    ])
  await userEvent.click([...form.querySelectorAll('button')].at(-1) as HTMLElement)
  await expect
    .poll(async () => (await store.entries({ listId: 1 }).load())[0])
    .toMatchObject({ news_checked: false, day_date: null, color_text: '' })
})

test('what is sent is what was shown: a default, a day without a time, and the start of a slider that was pressed', async () => {
  const fields = [
    aField('Textfield', 'city', { businessData: { text: 'Berlin', textType: 'plain' } }),
    aField('Number', 'seats', { businessData: { number: 2 } }),
    aField('Date', 'day'),
    aField('Number', 'stars'),
  ]
  const settings = [
    { type: 'textInput' },
    { type: 'numberInput' },
    { type: 'dateInput', showHasTime: true },
    { type: 'numberInput', uiType: 'range', min: 1, max: 5 },
  ]
  const controls = fields.map((element, index) => ({
    key: element.uuid,
    title: element.name,
    elementId: index + 1,
    element,
    ...settings[index],
  }))
  const pages = [{ key: 'page', controls }] as unknown as FormPage[]
  const { show, store } = await openTestPage({ elements: fields })
  const form = show(<FormFilling options={{ list: aList(), pages, formViewId: 13 }} onSent={() => {}} />)
  const values = () => [...form.querySelectorAll('input')].map(({ value }) => value)
  await expect.poll(values).toEqual(['Berlin', '2', '', '', '1'])
  await userEvent.fill(form.querySelector('input[type=date]') as HTMLElement, '2031-03-04')
  const slider = form.querySelector('input[type=range]') as HTMLElement
  await userEvent.click(slider, { position: { x: 2, y: slider.offsetHeight / 2 } })
  expect(values()).toEqual(['Berlin', '2', '2031-03-04', '', '1'])
  await userEvent.click([...form.querySelectorAll('button')].at(-1) as HTMLElement)
  await expect
    .poll(async () => (await store.entries({ listId: 1 }).load())[0])
    .toMatchObject({
      city_text: 'Berlin',
      seats_number: 2,
      day_date: '2031-03-04',
      day_hasTime: false,
      stars_number: 1,
    })
})

test('a question that needs a time is not answered by the day alone, and tells guests whose time it is', async () => {
  const day = aField('Date', 'day')
  const control = { key: 'day', type: 'dateInput', title: 'Tour', elementId: 1, element: day }
  const pages = [
    { key: 'page', controls: [{ ...control, showHasTime: true, required: true }] },
  ] as unknown as FormPage[]
  const { application, show, store } = await openTestPage({ elements: [day] })
  const form = show(<FormFilling options={{ list: aList(), pages, formViewId: 17 }} onSent={() => {}} />)
  await expect.poll(() => form.querySelectorAll('input')).toHaveLength(2)
  const submit = () => userEvent.click([...form.querySelectorAll('button')].at(-1) as HTMLElement)
  await userEvent.fill(form.querySelector('input[type=date]') as HTMLElement, '2031-03-04')
  await submit()
  await expect.poll(() => form.textContent).toContain(text('FORM.TIME_MISSING'))
  const isGuest = vi.spyOn(application.get('AuthenticationService'), 'isGuest').mockReturnValue(true)
  await userEvent.fill(form.querySelector('input[type=time]') as HTMLElement, '10:30')
  const sign = text('FORM.YOUR_TIME_ZONE', { zone: '' })
  await expect.poll(() => form.textContent).toMatch(new RegExp(`${sign}\\p{L}`, 'u'))
  isGuest.mockReturnValue(false)
  await submit()
  await expect.poll(async () => (await store.entries({ listId: 1 }).load())[0]).toMatchObject({ day_hasTime: true })
})

test.each([
  ['the list takes no answers', null, false, 'FORM.CLOSED'],
  ['their role keeps them from it, where strangers may answer', 'writeOnlyListUser', false, 'CONTROLS.NOT_ALLOWED'],
  ['the list takes no answers any more, as strangers', 'writeOnlyListUser', true, 'FORM.CLOSED'],
] as const)('whoever may add nothing reads before the first answer that %s', async (_, publicRole, isGuest, said) => {
  const hours = aField('Number', 'hours')
  const control = { key: 'hours', type: 'numberInput', title: 'Hours', elementId: 1, element: hours }
  const pages = [{ key: 'page', controls: [control] }] as unknown as FormPage[]
  const publicAccess = publicRole && { uuid: 'public', provider: 'public' as const, roleId: publicRole }
  const { application, show } = await openTestPage({ elements: [hours], roleId: 'readOnlyListUser' })
  vi.spyOn(application.get('AuthenticationService'), 'isGuest').mockReturnValue(isGuest)
  const form = show(<FormFilling options={{ list: aList({ publicAccess }), pages, formViewId: 9 }} onSent={() => {}} />)
  await expect.poll(() => form.textContent).toContain(text(said))
  expect([...form.querySelectorAll('button')].at(-1)?.disabled).toBe(true)
})

test('labels that are chosen in advance fit the question, and stay away once they were taken away', async () => {
  const labels = [1, 2].map(id => ({ id, uuid: `label-${id}`, name: `Label ${id}`, colorHex: '#6e40e2' }))
  const fields = ['one', 'several', 'hidden'].map(name =>
    aField('Categories', name, { elementData: { predefinedCategories: labels } }),
  )
  const controls = fields.map((element, index) => ({
    key: element.uuid,
    type: 'categoriesInput',
    title: element.name,
    elementId: index + 1,
    element,
    multiple: element.uuid === 'several',
    visibility: element.uuid === 'hidden' ? 'hidden' : 'visible',
    defaultValue: labels.map(({ uuid }) => uuid),
  }))
  const pages = [{ key: 'page', controls }] as unknown as FormPage[]
  const { show, store } = await openTestPage({ elements: fields })
  const open = () => show(<FormFilling options={{ list: aList(), pages, formViewId: 12 }} onSent={() => {}} />)
  const ticked = (form: HTMLElement) => [...form.querySelectorAll<HTMLInputElement>('input')].map(box => box.checked)
  const first = open()
  await expect.poll(() => ticked(first)).toEqual([true, false, true, true, true, false])
  for (const box of first.querySelectorAll('input[type=checkbox]')) await userEvent.click(box)
  dispatchEvent(new Event('pagehide'))
  first.remove()

  const form = open()
  await expect.poll(() => ticked(form)).toEqual([true, false, false, false, true, false])
  await userEvent.click([...form.querySelectorAll('button')].at(-1) as HTMLElement)
  await expect
    .poll(async () => (await store.entries({ listId: 1 }).load())[0])
    .toMatchObject({ one_categories: [1], several_categories: [], hidden_categories: [1] })
})

test('a photo that is too large is refused as it is chosen, not after everything is filled in', async () => {
  const photo = aField('Files', 'photo')
  const control = { key: 'photo', type: 'fileInput', title: 'Photo', elementId: 1, element: photo, maxFileSize: 3 }
  const pages = [
    { key: 'first', controls: [] },
    { key: 'second', controls: [control] },
  ] as unknown as FormPage[]
  const { show } = await openTestPage({ elements: [photo] })
  const form = show(<FormFilling options={{ list: aList(), pages, formViewId: 8 }} onSent={() => {}} />)
  const press = pressIn(form)
  await expect.poll(() => form.querySelector('button')).toBeTruthy()
  await press('FORM.NEXT')
  await expect.poll(() => form.querySelector('input[type=file]')).toBeTruthy()
  const input = form.querySelector('input[type=file]') as HTMLInputElement
  await userEvent.upload(input, new File(['1234'], 'wall.jpg', { type: 'image/jpeg' }))
  const readToasts = () => [...document.querySelectorAll('[class*=toast]')].map(toast => toast.textContent).join()
  await expect.poll(readToasts).toContain('wall.jpg is larger than')
  // On a phone it lies over the button that leads on.
  await press('FORM.BACK')
  await expect.poll(readToasts).not.toContain('wall.jpg')
})

test('what was picked on a page is still there after going back and on, and the caret stands there again', async () => {
  const photo = aField('Files', 'photo')
  const name = aField('Number', 'name')
  const pages = [
    { key: 'first', controls: [] },
    {
      key: 'second',
      controls: [
        { key: 'name', type: 'numberInput', title: 'Name', elementId: 1, element: name },
        { key: 'photo', type: 'fileInput', title: 'Photo', elementId: 2, element: photo },
      ],
    },
  ] as unknown as FormPage[]
  const { show } = await openTestPage({ elements: [name, photo] })
  const isShown$ = ObservableValue(true)
  const options = { list: aList(), pages, formViewId: 11 }
  const Screen = component('formOrResults', () => () => (
    <>{isShown$.getValue() && <FormFilling options={options} onSent={() => {}} />}</>
  ))
  const form = show(<Screen />)
  const press = pressIn(form)
  const nameHasFocus = () => document.activeElement === form.querySelector('input:not([type=file])')
  await expect.poll(() => form.querySelector('button')).toBeTruthy()
  await press('FORM.NEXT')
  await expect.poll(nameHasFocus).toBe(true)
  await userEvent.upload(
    form.querySelector('input[type=file]') as HTMLInputElement,
    new File(['1234'], 'wall.jpg', { type: 'image/jpeg' }),
  )
  await press('FORM.BACK')
  await press('FORM.NEXT')
  await expect.poll(nameHasFocus).toBe(true)
  expect(form.textContent).toContain('wall.jpg')

  // Somebody looks at the results in between.
  isShown$.setValue(false)
  await expect.poll(() => form.textContent).toBe('')
  isShown$.setValue(true)
  await expect.poll(() => form.querySelector('button')).toBeTruthy()
  await press('FORM.NEXT')
  await expect.poll(() => form.textContent).toContain('wall.jpg')
})

test('whoever was chosen for the entry is shown by name when the form opens again', async () => {
  const who = aField('Persons', 'who')
  const control = { key: 'who', type: 'personsInput', title: 'Who', elementId: 1, element: who }
  const pages = [{ key: 'page', controls: [control] }] as unknown as FormPage[]
  const { show } = await openTestPage({ elements: [who] })
  const options = { list: aList(), pages, formViewId: 12, entryDefaults: { who_persons: [testUser.id] } }
  const form = show(<FormFilling options={options} onSent={() => {}} />)
  await expect.poll(() => form.textContent).toContain(testUser.fullname)
})

test('a signature can take all of its frame, and is still there for whoever comes back to the form', async () => {
  const signature = aField('Files', 'signature')
  const control = { key: 'signature', type: 'drawingInput', title: 'Sign here', elementId: 1, element: signature }
  const pages = [{ key: 'page', controls: [control] }] as unknown as FormPage[]
  const { show } = await openTestPage({ elements: [signature] })
  const isShown$ = ObservableValue(true)
  const options = { list: aList(), pages, formViewId: 9 }
  const Screen = component('formOrResults', () => () => (
    <>{isShown$.getValue() && <FormFilling options={options} onSent={() => {}} />}</>
  ))
  const form = show(<Screen />)
  const heightOf = (selector: string) => form.querySelector(selector)?.clientHeight
  await expect.poll(() => form.querySelector('canvas + canvas')).toBeTruthy()
  expect(heightOf('.tavrik-form-drawing')).toBeGreaterThan(200)
  await expect.poll(() => heightOf('canvas')).toBe(heightOf('.tavrik-form-drawing'))

  const hasInk = () => {
    const canvas = form.querySelector('canvas')
    const { width = 0, height = 0 } = canvas ?? {}
    const pixels = width && height ? canvas?.getContext('2d')?.getImageData(0, 0, width, height).data : undefined
    return pixels?.some((value, index) => index % 4 === 0 && value < 50 && pixels[index + 3] === 255) ?? false
  }
  expect(hasInk()).toBe(false)
  const top = form.querySelector('canvas + canvas') as HTMLElement
  const { left, top: y } = top.getBoundingClientRect()
  const send = (type: string, target: EventTarget, x: number) =>
    target.dispatchEvent(new MouseEvent(type, { clientX: left + x, clientY: y + 50, bubbles: true, button: 0 }))
  send('mousedown', top, 20)
  send('mousemove', document, 120)
  send('mouseup', document, 120)
  await expect.poll(hasInk).toBe(true)
  // Somebody looks at the results in between.
  isShown$.setValue(false)
  await expect.poll(() => form.querySelector('canvas')).toBeNull()
  isShown$.setValue(true)
  await expect.poll(hasInk).toBe(true)
})

test('whoever sends a form that was closed meanwhile reads so, and not that a link is incomplete', async () => {
  const name = aField('Textfield', 'name')
  const control = { key: 'name', type: 'textInput', title: 'Name', elementId: 1, element: name }
  const pages = [{ key: 'page', controls: [control] }] as unknown as FormPage[]
  const { show, server } = await openTestPage({ elements: [name] })
  const options: FormRunOptions = { list: aList(), pages, formViewId: 8, waitForServerResponse: true }
  const form = show(<FormFilling options={options} onSent={() => {}} />)
  await expect.poll(() => form.querySelector('input')).toBeTruthy()
  await userEvent.fill(form.querySelector('input') as HTMLElement, 'Ana')
  server.refuseNext('SUBMIT_LIST_ENTRY_FORM', 'NOT_FOUND')
  await userEvent.click([...form.querySelectorAll('button')].at(-1) as HTMLElement)
  await expect.poll(() => form.textContent).toContain(text('FORM.CLOSED'))
})

test('whoever sends a form again once the line is back need not wait until the page has noticed', async () => {
  const name = aField('Textfield', 'name')
  const control = { key: 'name', type: 'textInput', title: 'Name', elementId: 1, element: name }
  const pages = [{ key: 'page', controls: [control] }] as unknown as FormPage[]
  const { show, server, store } = await openTestPage({ elements: [name] })
  const options: FormRunOptions = { list: aList(), pages, formViewId: 8, waitForServerResponse: true }
  const onSent = vi.fn()
  const form = show(<FormFilling options={options} onSent={onSent} />)
  await expect.poll(() => form.querySelector('input')).toBeTruthy()
  await userEvent.fill(form.querySelector('input') as HTMLElement, 'Ana')
  server.cut(true)
  await expect.poll(() => store.isOnline$.getValue()).toBe(false)
  const send = () => userEvent.click([...form.querySelectorAll('button')].at(-1) as HTMLElement)
  const look = vi.spyOn(store, 'checkConnection').mockResolvedValue(null)
  await send()
  await expect.poll(() => form.textContent).toContain(text('FORM.OFFLINE'))
  look.mockImplementation(async () => {
    setTimeout(() => server.cut(false), 100)
    return null
  })
  await send()
  await expect.poll(() => onSent.mock.calls.length).toBe(1)
})
