import { expect, test } from 'vitest'
import { pageServices } from '../../core/testing'
import { canReload, noteTyping } from './unsaved-text'

test('a page is not loaded anew while text stands in a field, nor where the browser would ask', () => {
  const { confirmUnsavedChangesBeforeUnload } = pageServices().get('TavrikGlobalEventService')
  let hasFiles = true
  const stop = confirmUnsavedChangesBeforeUnload(() => hasFiles)
  expect(canReload()).toBe(false)
  hasFiles = false
  expect(canReload()).toBe(true)
  stop()

  const field = document.createElement('input')
  document.body.append(field)
  field.value = 'Call Ana'
  field.addEventListener('input', noteTyping)
  field.dispatchEvent(new Event('input'))
  expect(canReload()).toBe(false)
  field.remove()
  expect(canReload()).toBe(true)
})
