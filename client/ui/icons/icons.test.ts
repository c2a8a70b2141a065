import { expect, test } from 'vitest'
import { iconOf } from './class-names.mjs'
import { readIcons } from './read-icons.mjs'
import { iconsIn } from './vite-plugin.mjs'

test.each([
  ['ti ti-members-o', 'users'],
  ['fa fa-plane', 'plane'],
  ['fa fa-fw fa-calendar-o', 'calendar'],
  ['tavrik-colored-view-icon ti ti-mode-table', 'table'],
  ['ti ti-arrow-up_down space-left', 'selector'],
  ['', undefined],
  [null, undefined],
])('the stored classes "%s" are drawn as %s', (classNames, icon) => expect(iconOf(classNames)).toBe(icon))

test.each([
  ['a prop', `<Icon name="search" />`, ['search']],
  ['one of two', `<Button icon={isOpen ? 'chevron-down' : 'chevron-right'} />`, ['chevron-down', 'chevron-right']],
  ['a table of classes', `{ iconClassNames: 'ti ti-members-o' }`, ['users']],
  ['words that are no icons', `import { a } from 'somewhere-else'`, []],
])('the build finds %s', (_case, source, icons) => expect(iconsIn(source, readIcons(), 'file.ts')).toEqual(icons))

test('classes without an icon stop the build, and say where they stand', () => {
  expect(() => iconsIn(`'ti ti-nothing-like-it'`, readIcons(), 'client/some/file.ts')).toThrow(
    'client/some/file.ts: "ti ti-nothing-like-it"',
  )
})
