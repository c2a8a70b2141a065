import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { aField, aList } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

const press = async (name: string) => {
  const find = () =>
    [...document.querySelectorAll('[role=dialog] button')].findLast(({ textContent }) => textContent?.includes(name))
  await expect.poll(find).toBeDefined()
  await userEvent.click(find() as Element)
}
const select = async (label: string, option: string) => {
  const find = () => [...document.querySelectorAll('label')].find(({ textContent }) => textContent === label)?.control
  await expect.poll(find).toBeTruthy()
  await userEvent.selectOptions(find() as HTMLElement, option)
}

test('a list receives mails once somebody has saved that, with the fields that were chosen', async () => {
  const list = aList()
  const elements = [
    aField('Textfield', 'title', { isPrimary: true, id: 1 }),
    aField('Textfield', 'notes', { id: 2 }),
    aField('Textfield', 'sender', { id: 3 }),
    aField('Files', 'files', { id: 4 }),
  ]
  const { application, store } = await openTestPage({
    lists: [list],
    elements,
    more(step) {
      step.set('ACCESSES_PER_LIST', { listId: list.id }, [])
      step.set('ACCESSES_PER_WORKSPACE', { workspaceId: list.workspaceId }, [])
    },
  })
  const open = () =>
    application
      .get('TavrikUiDialogService')
      .show('EmailsAddonSettingsDialog', { list })
      .catch(() => 'left')
  const readEmails = async () => (await store.list({ id: list.id }).load()).settings?.emails

  const looking = open()
  await expect.poll(() => document.querySelector('[role=dialog] select')).toBeTruthy()
  await userEvent.keyboard('{Escape}')
  await looking
  expect(await readEmails()).toBeUndefined()
  await expect.poll(() => document.querySelector('[role=dialog]')).toBeNull()

  const changing = open()
  await press('What goes where')
  await select('Sender', 'sender')
  await select('Text', 'Not kept')
  await userEvent.keyboard('{Escape}')
  await select('New entries', 'At the bottom')
  // Here it keeps what was changed.
  await userEvent.keyboard('{Escape}')
  await changing
  expect(await readEmails()).toEqual({
    hash: expect.stringMatching(/^[\da-v]{16}$/),
    position: 'bottom',
    elementIds: { subject: 1, body: -1, attachments: 4, sender: 3 },
  })
})
