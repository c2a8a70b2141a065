import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { component, ObservableValue } from '#client/core'
import { holdTypingFor } from '#client/ui'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { WikiText, type WrittenText } from './wiki-text'

test('saving keeps what others have saved meanwhile, and asks where both changed the same words', async () => {
  const { show } = await openTestPage()
  const stored$ = ObservableValue<WrittenText>({ text: 'Two days before.', textType: 'plain' })
  const Page = component('testPage', () => () => (
    <WikiText
      stored={stored$.getValue()}
      canEdit
      onSave={async saved => stored$.setValue(saved)}
      title="Printing"
      placeholder=""
      tools={null}
      head={null}
    />
  ))
  show(<Page />)
  async function write(words: string): Promise<void> {
    await page.getByRole('button', { name: 'Edit' }).click()
    await expect.element(page.getByRole('textbox', { name: 'Printing' })).toHaveFocus()
    await userEvent.keyboard(words)
  }
  const writeElsewhere = (words: string) => stored$.setValue({ text: words, textType: 'plain' })

  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('textbox', { name: 'Printing' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('button', { name: 'Edit' })).toHaveFocus()
  await write(' Or three.')
  writeElsewhere('Four days before.')
  await page.getByRole('button', { name: 'Save' }).click()
  await expect.poll(() => stored$.getValue().text).toContain('Four days before. Or three.')

  await write('{Backspace}, never less.')
  writeElsewhere('Ask them')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('button', { name: 'Go on writing' }).click()
  expect(stored$.getValue().text).toBe('Ask them')
  await expect.poll(() => document.querySelector('[role=alertdialog]')).toBe(null)
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('button', { name: 'Replace their text' }).click()
  await expect.poll(() => stored$.getValue().text).toContain('Or three, never less.')
})

test('what is typed while a new page is on its way begins its text', async () => {
  const { show } = await openTestPage()
  holdTypingFor('cakes')
  await userEvent.keyboard('Lemon.{Enter}Pop')
  const props = { title: 'Cakes', placeholder: '', tools: null, head: null, onSave: async () => {} }
  show(<WikiText {...props} canEdit stored={{ text: '', textType: 'html' }} listEntry={anEntry('cakes')} />)
  await userEvent.keyboard('py seed.')
  const paragraphs = () => [...document.querySelectorAll('.ProseMirror p')].map(({ textContent }) => textContent)
  await expect.poll(paragraphs).toEqual(['Lemon.', 'Poppy seed.'])
})
