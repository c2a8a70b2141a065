import { expect, test } from 'vitest'
import { joinTexts, keepBothTexts } from './join-texts'

test.each([
  ['one at each end', 'Two days', 'Only two days', 'Two days before', 'Only two days before'],
  [
    'in other words',
    'Ask Inkwell for the price',
    'Ask Fold for the price',
    'Ask Inkwell for the date',
    'Ask Fold for the date',
  ],
  ['both at the end', 'Agenda.', 'Agenda. Coffee', 'Agenda. Cake', 'Agenda. Coffee Cake'],
  ['both below it', '<p>One</p>', '<p>One</p><p>Two</p>', '<p>Nil</p><p>One</p>', '<p>Nil</p><p>One</p><p>Two</p>'],
  ['the same word', 'Ask Inkwell', 'Ask Fold', 'Ask nobody', undefined],
  ['inside what the other took away', 'One two three', 'One', 'One two and three', undefined],
])('two people write %s', (_where, began, theirs, ours, joined) => {
  expect(joinTexts(began, theirs, ours)).toBe(joined)
})

test.each([
  [
    'the same word',
    '<p>Ask Inkwell now</p>',
    '<p>Ask Fold now</p>',
    '<p>Ask Folke now</p>',
    '<p>Ask Fold Folke now</p>',
  ],
  ['the first words', '', '<p>Tea</p>', '<p>Milk</p>', '<p>Tea</p><p>Milk</p>'],
  ['the same', 'Ask', 'Ask Fold', 'Ask Fold', 'Ask Fold'],
  ['a word that the other took away', 'Ask Fold now', 'Ask now', 'Ask Folke now', 'Ask Folke now'],
])('where nobody can be asked, both keep %s', (_what, began, theirs, ours, kept) => {
  expect(keepBothTexts(began, theirs, ours)).toBe(kept)
})
