import { expect, test } from 'vitest'
import type { Checklist } from '#contract/entries'
import { mergeChecklists } from './merge-checklists'

/** "Trip: Book x, Pack" is a list with two items, of which the first is ticked. */
const read = (written: string): Checklist[] =>
  written
    .split('; ')
    .filter(Boolean)
    .map(list => {
      const [name = '', items = ''] = list.split(': ')
      return {
        uuid: name.toLowerCase(),
        name,
        items: items
          .split(', ')
          .filter(Boolean)
          .map(item => ({ text: item.replace(/ x$/, ''), checked: item.endsWith(' x') })),
      }
    })
const write = (checklists: readonly Checklist[]) =>
  checklists
    .map(({ name, items }) => `${name}: ${items.map(({ text, checked }) => text + (checked ? ' x' : '')).join(', ')}`)
    .join('; ')

const seen = 'Trip: Book, Pack, Go'
test.each([
  ['both tick', 'Trip: Book x, Pack, Go', 'Trip: Book, Pack x, Go', 'Trip: Book x, Pack x, Go'],
  ['both tick the same', 'Trip: Book x, Pack, Go', 'Trip: Book x, Pack, Go', 'Trip: Book x, Pack, Go'],
  [
    'one renames what the other ticks',
    'Trip: Book x, Pack, Go',
    'Trip: Reserve, Pack, Go',
    'Trip: Reserve x, Pack, Go',
  ],
  [
    'both write in the same',
    'Trip: Book a room, Pack, Go',
    'Trip: Please Book, Pack, Go',
    'Trip: Please Book a room, Pack, Go',
  ],
  ['both add', 'Trip: Book, Pack, Go, Eat', 'Trip: Book, Pack, Go, Rest', 'Trip: Book, Pack, Go, Rest, Eat'],
  ['one moves what the other ticks', 'Trip: Book, Pack x, Go', 'Trip: Go, Book, Pack', 'Trip: Go, Book, Pack x'],
  ['one removes what the other ticks', 'Trip: Book, Go', 'Trip: Book, Pack x, Go', 'Trip: Book, Go'],
  ['one adds a list', 'Trip: Book, Pack, Go; Food: Tea', 'Trip: Book x, Pack, Go', 'Trip: Book x, Pack, Go; Food: Tea'],
  [
    'both write into a list that is new',
    'Trip: Book, Pack, Go; Food: Tea',
    'Trip: Book, Pack, Go; Food: Bread',
    'Trip: Book, Pack, Go; Food: Bread, Tea',
  ],
  ['one removes the list, the other another item', '', 'Trip: Book, Pack, Go; Food: Tea', 'Food: Tea'],
  ['one removes the list, the other writes into it', '', 'Trip: Book, Pack, Go, Eat', 'Trip: Book, Pack, Go, Eat'],
])('%s', (_case, present, wanted, expected) =>
  expect(write(mergeChecklists(read(present), { checklists: read(wanted), seen: read(seen) }))).toBe(expected),
)
