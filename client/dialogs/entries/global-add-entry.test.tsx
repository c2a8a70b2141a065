import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { type DeviceShell, ObservableValue } from '#client/core'
import { typedInVain } from '#client/ui'
import type { OwnAccess } from '#contract/accesses'
import type { List, Workspace } from '#contract/lists'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { aField, aList } from '#shared/entries/testing'
import { makeVirtualDevice } from '../../shell/device/virtual-device'
import { openTestPage } from '../../testing'

test('a new entry asks for its fields by their names, and what is typed there stands in them', async () => {
  const elements = [
    aField('Textfield', 'title', { isPrimary: true }),
    aField('Textfield', 'remark', { name: 'Remarks' }),
    aField('Date', 'due', { name: 'Due' }),
  ]
  const { application, store } = await openTestPage({ elements })
  const created = application.get('TavrikUiDialogService').show('GlobalAddEntryDialog', { selectedList: aList() })
  const find = (name: string) =>
    [...document.querySelectorAll<HTMLElement>('.tavrik-ui-dialog label')].find(
      label => label.textContent?.trim() === name,
    ) as HTMLLabelElement
  await expect.poll(() => find('Remarks')).toBeTruthy()
  expect(document.querySelector('.tavrik-ui-dialog')?.textContent).toContain('Due')
  const [title, remarks] = document.querySelectorAll<HTMLElement>('.tavrik-ui-dialog :is(input, textarea)')
  await userEvent.fill(title as HTMLElement, 'Call the roofer')
  await userEvent.fill(remarks as HTMLElement, 'Before noon')
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  await expect.poll(() => store.entries({ listId: 1 }).load()).toMatchObject([{ remark_text: 'Before noon' }])
  await created
})

test('the date that a filter gives a new entry is told before it is made', async () => {
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Date', 'due', { id: 2, name: 'Due' })]
  const { application } = await openTestPage({ elements })
  const day = { dateType: dateTimeFilterModi.CUSTOM, dateFrom: '2031-05-03', dateTo: '2031-05-03' }
  application
    .get('TavrikUiDialogService')
    .show('GlobalAddEntryDialog', {
      selectedList: aList({ resourceType: 'taskList' }),
      getFilterForList: () => ({ AND: { TERMS: [{ elementId: 2, ...day }] } }),
    })
    .catch(() => {})
  await expect.poll(() => document.querySelector('.tavrik-ui-dialog')?.textContent).toContain('05/03/2031')
})

test('a list without a field for more text asks for none', async () => {
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Date', 'due', { name: 'Due' })]
  const { application } = await openTestPage({ elements })
  application
    .get('TavrikUiDialogService')
    .show('GlobalAddEntryDialog', { selectedList: aList() })
    .catch(() => {})
  await expect.poll(() => document.querySelector('.tavrik-ui-dialog')?.textContent).toContain('Due')
  expect(document.querySelector('.tavrik-ui-dialog textarea')).toBeNull()
})

test('what is typed once a new entry was named is offered, and its spaces do not ask for the next one', async () => {
  const { application, show } = await openTestPage()
  let presses = 0
  const create = () => {
    presses++
    void application.get('TavrikUiDialogService').show('GlobalAddEntryDialog', { selectedList: aList() })
  }
  const place = show(
    <main>
      <button type="button" onClick={create}>
        New
      </button>
    </main>,
  )
  place.querySelector('button')?.focus()
  await userEvent.keyboard(' ')
  await expect.poll(() => document.activeElement?.matches('.tavrik-ui-dialog input')).toBe(true)
  await userEvent.keyboard('Frog{Enter}')
  await expect.poll(() => document.activeElement?.textContent).toBe('New')
  const offered = new Promise(resolve => addEventListener(typedInVain, resolve, { once: true }))
  // On a busy machine there are pauses between the keys.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  await userEvent.keyboard(' Toad and newt{Enter}')
  vi.advanceTimersByTime(1000)
  expect(await offered).toMatchObject({ detail: 'Toad and newt\n' })
  expect(presses).toBe(1)
})

test('an entry that was named and ended before its lists are known is made in the first of them', async () => {
  const { application, store } = await openTestPage({ elements: [aField('Textfield', 'title', { isPrimary: true })] })
  let answer = (_: readonly Workspace[]) => {}
  const lists = [{ ...aList(), workspaceId: 1 }]
  const places = new Promise<readonly Workspace[]>(resolve => (answer = resolve))
  void application.get('TavrikUiDialogService').show('GlobalAddEntryDialog', { getWorkspacesWithLists: () => places })
  await expect.poll(() => document.activeElement?.matches('.tavrik-ui-dialog input')).toBe(true)
  await userEvent.keyboard('Frog{Enter}')
  answer([{ ...folder, lists }])
  await expect.poll(() => store.entries({ listId: 1 }).load()).toMatchObject([{ title_text: 'Frog' }])
})

test('what is typed behind Enter names the next entry, at once or while the first one is made', async () => {
  const elements = [aField('Textfield', 'title', { isPrimary: true })]
  const { application, store } = await openTestPage({ elements })
  const created = application.get('TavrikUiDialogService').show('GlobalAddEntryDialog', { selectedList: aList() })
  await expect.poll(() => document.activeElement?.matches('.tavrik-ui-dialog input')).toBe(true)
  await userEvent.keyboard('Frog{Enter}Cat{Enter}Dog')
  const readTitles = async () => (await store.entries({ listId: 1 }).load()).map(entry => entry.title_text)
  await expect.poll(readTitles).toEqual(['Frog', 'Cat'])
  await expect.poll(() => (document.activeElement as HTMLInputElement).value).toBe('Dog')
  await userEvent.keyboard('{Enter}')
  expect(await created).toMatchObject({ title_text: 'Dog' })
  expect(await readTitles()).toEqual(['Frog', 'Cat', 'Dog'])
})

test('in the phone app a file of the device can be attached to a new entry', async () => {
  const { application } = await openTestPage({ elements: [aField('Textfield', 'title', { isPrimary: true })] })
  const { shell } = makeVirtualDevice()
  const folder = await shell.files?.find(shell.files.folders.temporary)
  const plan = await folder?.file('plan.txt', { create: true })
  await plan?.write(new Blob(['Roof'], { type: 'text/plain' }))
  const chosen = { address: plan?.address ?? '', name: 'plan.txt', mimetype: 'text/plain' }
  const files = { ...shell.files, choose: async () => chosen }
  application.provide('DeviceShell', { ...shell, files, media: { takePicture: async () => '' } } as DeviceShell)
  const files$ = ObservableValue<readonly { uri: string }[]>([])
  void application
    .get('TavrikUiDialogService')
    .show('GlobalAddEntryDialog', { selectedList: aList(), files$ })
    .catch(() => {})
  const press = async (name: string) => {
    const find = () => [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === name)
    await expect.poll(find).toBeDefined()
    await userEvent.click(find() as Element)
  }
  await press('Attach')
  await press('Choose file')
  await expect.poll(() => document.querySelector('.tavrik-ui-dialog')?.textContent).toContain('plan.txt')
  expect(files$.getValue()).toEqual([{ uri: plan?.address, fileName: 'plan.txt', mimetype: 'text/plain' }])
})

test('a picture that is pasted comes along with the new entry', async () => {
  const fields = [aField('Textfield', 'title', { isPrimary: true }), aField('Files', 'files')]
  const { application, store } = await openTestPage({ elements: fields })
  const dispatch = vi.spyOn(store, 'dispatch')
  void application
    .get('TavrikUiDialogService')
    .show('GlobalAddEntryDialog', { selectedList: aList() })
    .catch(() => {})
  await expect.poll(() => document.activeElement?.localName).toBe('input')
  const clipboardData = new DataTransfer()
  clipboardData.items.add(new File(['…'], 'roof.png', { type: 'image/png' }))
  document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  await expect.poll(() => document.querySelector('.tavrik-ui-dialog')?.textContent).toContain('roof.png')
  await userEvent.keyboard('Roof{Enter}')
  const uploads = () =>
    dispatch.mock.calls.flatMap(([{ action, payload }]) =>
      action === 'UPLOAD_FILE_FOR_LIST_ENTRY' ? (payload as unknown as { file: File }).file.name : [],
    )
  await expect.poll(uploads).toEqual(['roof.png'])
})

const named = (name: string, id: number) => aList({ id, name, shortId: name, sortOrder: id, workspaceId: 1 })
const onlyRead = named('Only read', 10)
const first = named('First', 11)
const second = named('Second', 12)
const third = named('Third', 13)
const lists = [onlyRead, first, second, third]
const folder: Workspace = {
  id: 1,
  uuid: 'folder',
  name: 'Studio',
  resourceType: 'folder',
  parentWorkspaceId: null,
  visibility: 0,
}
interface DialogCase {
  selectedList?: List
  recentLists?: readonly List[]
  getWorkspacesWithLists?: () => readonly Workspace[]
}

test.each<[string, DialogCase, List[], string, string?]>([
  ['the first that takes entries', {}, [], 'First'],
  ['the one opened last', {}, [onlyRead, second], 'Second'],
  ['the one used last, before that', { recentLists: [onlyRead, third] }, [second], 'Third'],
  ['the open one, before both', { selectedList: second, recentLists: [third] }, [], 'Second'],
  [
    'another one than the open one that may only be read',
    { selectedList: onlyRead, recentLists: [third] },
    [],
    'Third',
  ],
  [
    'none but those that are offered',
    { recentLists: [third], getWorkspacesWithLists: () => [{ ...folder, lists: [onlyRead, second] }] },
    [first],
    'Second',
  ],
  ['a new one, where nothing may be added', { selectedList: first }, [], 'New project', 'readOnlyListUser'],
])('a new task goes to %s', async (_case, given, opened, expected, roleId = 'listUser') => {
  const own = { userId: 1, updated_at: '2031-01-01' }
  const accesses: OwnAccess[] = [
    { ...own, resourceType: 'Organization', resourceId: 1, roleId: 'organizationUser' },
    ...lists.map(({ id }): OwnAccess => {
      return { ...own, resourceType: 'List', resourceId: id, roleId: id === onlyRead.id ? 'readOnlyListUser' : roleId }
    }),
  ]
  const { application } = await openTestPage({
    user: { settings: { recentListShortIds: opened.map(({ name }) => name) } },
    workspaces: [folder],
    lists,
    more: step => step.set('ACCESSES', {}, accesses),
  })
  const { can } = application.get('UserAccessService')
  await expect.poll(() => can('CREATE_REMINDER', { listId: first.id })).toBe(true)
  void application
    .get('TavrikUiDialogService')
    .show('GlobalAddEntryDialog', given)
    .catch(() => {})
  const read = () => document.querySelector('.tavrik-ui-dialog .ui-section')?.textContent ?? ''
  const names = [...lists.map(({ name }) => name), 'New project']
  await expect.poll(() => names.filter(name => read().includes(name))).toEqual([expected])
})
