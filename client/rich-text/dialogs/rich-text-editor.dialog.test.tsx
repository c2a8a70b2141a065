import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { setTexts } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { texts, withKit } from '../../catalogue/testing'
import { pageServices } from '../../core/testing'
import type { TextType } from '../texts/text-service'
import { RichTextEditorDialog } from './rich-text-editor.dialog'

const { backButtonClicked, clickOutside, cancelButtonClicked } = reasonsToCloseDialog

function createDialog(text: string, textType: TextType) {
  setTexts(texts)
  const application = withKit(pageServices())
    .provide('TextfieldControlService', {} as never)
    .provide('TavrikEmbedRenderService', { localEmbedProviders: [] } as never)
  return application.get('TavrikUiDialogService').createDialog(RichTextEditorDialog, { title: 'Notes', text, textType })
}

test.each([
  ['Escape leaves', '{Escape}', undefined],
  [
    'Ctrl+Enter saves',
    'b{Control>}{Enter}{/Control}',
    { text: expect.stringMatching(/^<p>(ab|ba)<\/p>$/), textType: 'html' },
  ],
])('%s a formatted text, too', async (_what, keys, result) => {
  const answer = createDialog('<p>a</p>', 'html')
    .open()
    .catch(() => undefined)
  await expect.poll(() => document.activeElement?.getAttribute('contenteditable')).toBe('true')
  await userEvent.keyboard(keys)
  expect(await answer).toEqual(result)
})

test.each([
  ['back button of a phone keeps', backButtonClicked, { text: 'ab', textType: 'plain' }],
  ['press beside the dialog keeps', clickOutside, { text: 'ab', textType: 'plain' }],
  ['button to cancel discards', cancelButtonClicked, undefined],
])('the %s what was written', async (_what, reasonToClose, result) => {
  const dialog = createDialog('a', 'plain')
  const answer = dialog.open().catch(() => undefined)
  await expect.poll(() => document.activeElement?.className).toBe('tavrik-rich-text-editor__source')
  await userEvent.keyboard('b')
  await dialog.cancel(reasonToClose)
  expect(await answer).toEqual(result)
})

test('Escape on the question whether to save leads back to the text', async () => {
  const answer = createDialog('a', 'plain').open()
  const isWriting = () => document.activeElement?.className === 'tavrik-rich-text-editor__source'
  await expect.poll(isWriting).toBe(true)
  await userEvent.keyboard('b{Escape}')
  const question = page.getByRole('alertdialog')
  await expect.element(question).toBeVisible()
  const askedAt = performance.now()
  await expect.poll(() => performance.now()).toBeGreaterThan(askedAt + 500)
  await userEvent.keyboard('{Escape}')
  await expect.element(question).not.toBeInTheDocument()
  await expect.poll(isWriting).toBe(true)
  await userEvent.keyboard('c{Control>}{Enter}{/Control}')
  expect(await answer).toEqual({ text: 'abc', textType: 'plain' })
})
