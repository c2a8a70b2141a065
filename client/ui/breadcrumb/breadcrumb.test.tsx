/*
 * Checks the arithmetic that shortens a path on its own, then the drawn breadcrumb with its menu
 * of hidden places. Both use the same four entries, and the width of 300 pixels gives the same
 * split in both.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue, setTexts } from '#client/core'
import { texts } from '../../catalogue/testing'
import { pageServices, show } from '../../core/testing'
import { withDialogs } from '../dialog/testing'
import { Breadcrumb } from './breadcrumb'
import { type PathEntry, shortenPath } from './shorten-path'

const onClick = vi.fn()
/**
 * A star at the end of a name asks for an icon, which makes the entry 20 pixels wider. It is cut
 * from the title but stays in the key.
 */
const entries = (...titles: string[]): PathEntry[] =>
  titles.map(title => ({
    key: title,
    title: title.replace('*', ''),
    iconClassNames: title.endsWith('*') ? 'ti ti-folder' : undefined,
    onClick: event => onClick(title, event.type),
  }))
const path = entries('Home*', 'Workspace A*', 'List B*', 'Entry C')

// The four entries take 68, 124, 84 and 72 pixels, 348 together, so that width just fits. With
// 300, 76 are left after Home, Entry C and List B, too few for 124. In the last case B would fit,
// but the longer title behind it does not, and the search ends there.
test.each<[number, PathEntry[], string[], string[]]>([
  [300, path, ['Workspace A*'], ['List B*', 'Entry C']],
  [348, path, [], ['Workspace A*', 'List B*', 'Entry C']],
  [0, path, ['Workspace A*', 'List B*', 'Entry C'], []],
  [0, path.slice(0, 1), [], []],
  [200, entries('A', 'B', 'A much longer title', 'C'), ['B', 'A much longer title'], ['C']],
])('with %s pixels of %o %o is hidden', (width, given, hidden, last) => {
  const shown = shortenPath(given, width)
  expect(shown.first).toBe(given[0])
  expect([shown.hidden, shown.last].map(part => part.map(({ key }) => key))).toEqual([hidden, last])
})

test('hidden places are found behind the dots, and choosing one goes there', async () => {
  setTexts(texts)
  const scope = applicationScope(withDialogs(pageServices()))
  const page = show(<Breadcrumb path$={ObservableValue(path)} pathTitle$={ObservableValue('Path')} />, scope)
  page.style.width = '300px'
  const titles = () => [...page.querySelectorAll('li')].map(({ textContent }) => textContent)
  await expect.poll(() => titles()).toEqual(['Home', '...', 'List B', 'Entry C'])
  await userEvent.click(page.querySelector('[aria-label=Path] [aria-label=Path]') as Element)
  await expect.poll(() => document.querySelectorAll('[role=option]')).toHaveLength(1)
  await userEvent.click(document.querySelector('[role=option]') as Element)
  // The event that arrives is the click on the dots, not one on the option.
  await expect.poll(() => onClick).toHaveBeenCalledExactlyOnceWith('Workspace A*', 'click')
  await expect.poll(() => page.querySelector('.tavrik-ui-dialog-toggle--open')).toBe(null)
})
