import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, peek } from '#client/core'
import type { MigrationParameters } from '#contract/elements'
import type { List } from '#contract/lists'
import { aField, taskFields } from '#shared/entries/testing'
import { openTestPage } from '../testing'
import { DateMigrationSettings } from './date-migration-settings'
import { ElementSettingsDialog } from './element-settings.dialog'

test('what was entered for a field that a colleague archives meanwhile is sent all the same', async () => {
  const field = aField('Textfield', 'extra')
  const { application, store, server } = await openTestPage({ elements: [...taskFields, field] })
  const dispatch = vi.spyOn(application.get('TavrikStore'), 'dispatch')
  const list = (await store.list({ id: 1 }).load()) as List
  const dialogs = application.get('TavrikUiDialogService')
  void dialogs.show(ElementSettingsDialog, { list, listElement: field }).catch(() => {})
  const find = (selector: string) => document.querySelectorAll<HTMLElement>(`.tavrik-field-dialog ${selector}`)
  await expect.poll(() => find('input').length).toBeGreaterThan(1)
  await userEvent.fill(find('input')[1] as HTMLElement, 'What is left to say')

  const gone = vi.fn()
  store.elements({ listId: 1 }).subscribe(({ elementsMap }) => elementsMap.extra ?? gone())
  await server.doElsewhere(store.element({ listId: 1, uuid: 'extra' }).deprecate())
  await expect.poll(() => gone.mock.calls.length).toBeGreaterThan(0)
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  await expect
    .poll(() => dispatch.mock.calls.map(([{ payload }]) => payload))
    .toContainEqual(expect.objectContaining({ description: 'What is left to say' }))
})

test('a name that is typed for a field goes along when somebody converts it instead', async () => {
  const field = aField('Textfield', 'extra', { name: 'Extra' })
  const { application, store } = await openTestPage({ elements: [...taskFields, field] })
  const list = (await store.list({ id: 1 }).load()) as List
  const dialogs = application.get('TavrikUiDialogService')
  void dialogs.show(ElementSettingsDialog, { list, listElement: field }).catch(() => {})
  const nameOf = () => document.querySelector<HTMLInputElement>('[role=dialog] form input')
  await expect.poll(() => nameOf()?.value).toBe('Extra')
  await userEvent.fill(nameOf() as HTMLInputElement, 'Rent')
  const convert = [...document.querySelectorAll('button')].find(button => button.textContent?.startsWith('Convert to'))
  await userEvent.click(convert as HTMLButtonElement)
  await expect.poll(() => document.querySelector('[role=dialog]')?.textContent).toContain('Convert “Extra”')
  // The settings wait behind.
  const forms = () => [...document.querySelectorAll('[role=dialog] form')]
  await expect.poll(() => forms().map(form => form.querySelector('input')?.value)).toEqual(['Rent', 'Rent'])
})

test.each([
  ['DD.MM.YYYY', 'day'],
  ['MM/DD/YYYY', 'month'],
] as const)(
  'texts that become dates are read in the order of %s, where people write them so: the %s first',
  async (dateFormat, first) => {
    const { application, show } = await openTestPage()
    const users = application.get('AuthenticationService')
    Object.assign(users, { userSettings$: ObservableValue({ ...peek(users.userSettings$), dateFormat }) })
    const parameters$ = ObservableValue<MigrationParameters>({})
    show(<DateMigrationSettings parameters$={parameters$} />)
    expect(peek(parameters$).dateFormat).toBe(first)
  },
)
