import { Editor } from '@tiptap/core'
import StarterKit from '@tiptap/starter-kit'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { NumberedList } from '.'

test.each([
  [
    'a list begins with its 1, and Enter goes on',
    '1. Tea{Enter}Milk',
    '<ol><li><p>Tea</p></li><li><p>Milk</p></li></ol>',
  ],
  ['a day stays what it is', '22. January{Enter}23. May', '<p>22. January</p><p>23. May</p>'],
  [
    'the next number goes on right below',
    '1. Tea{Enter}{Enter}2. Milk',
    '<ol><li><p>Tea</p></li><li><p>Milk</p></li></ol>',
  ],
  ['another one doesn’t', '1. Tea{Enter}{Enter}9. May', '<ol><li><p>Tea</p></li></ol><p>9. May</p>'],
])('%s: %s', async (_case, typed, expected) => {
  const element = document.body.appendChild(document.createElement('div'))
  const extensions = [StarterKit.configure({ orderedList: false, trailingNode: false }), NumberedList]
  const editor = new Editor({ element, extensions, content: '' })
  onTestFinished(() => {
    editor.destroy()
    element.remove()
  })
  editor.view.dom.focus()
  await userEvent.keyboard(typed)
  expect(editor.getHTML()).toBe(expected)
})
