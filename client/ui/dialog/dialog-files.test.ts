import { expect, test } from 'vitest'
import { isDialogThere } from './dialog-files'
import { pathOfDialog } from './dialog-imports'

const sources = import.meta.glob<string>('/client/**/*.dialog.tsx', { eager: true, query: '?raw', import: 'default' })

test.each(Object.keys(sources))('%s is named after the dialog that it offers', path => {
  const offered = sources[path]?.match(/interface Dialogs \{\s*(\w+)/)?.[1] ?? ''
  expect([pathOfDialog(offered), isDialogThere(offered)]).toEqual([path, true])
  expect(sources[path]).toMatch(new RegExp(`export const ${offered} = (inPanes\\(|(\\w+\\(\\s*)?defineDialog)`))
})
