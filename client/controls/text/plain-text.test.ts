/*
 * Checks that markdown is flattened to one readable line, and that neither endless markup signs
 * nor a huge value slows a cell down.
 */
import { expect, test } from 'vitest'
import type { CellProps } from '../field-view'
import { markFound } from './marked-text'
import { toPlainText } from './plain-text'

test('markdown stands in a cell without its signs', () =>
  expect(toPlainText('# A **b** `c`\n\n- [x] _d_ [e](f_(f))\n  1. (*g*) ~~h~~ 2*3*4', 'markdown')).toBe(
    'A b c d e 1. (g) h 2*3*4',
  ))

test('a table in markdown stands in a cell by its words', () =>
  expect(toPlainText('Print:\n\n| | Labels | Bags |\n| --- | ---: | --- |\n| Kenya | **40** | |\n', 'markdown')).toBe(
    'Print: Labels, Bags Kenya, 40',
  ))

// The backslashes keep the asterisks apart while the bold pattern runs. They are dropped only
// after it, so `**co**` survives.
test('what a formula took from other fields reads as it stands there', () =>
  expect(toPlainText('**For** Ask &lt;Jonas&gt; &amp; \\*\\*co\\*\\*', 'markdown')).toBe('For Ask <Jonas> & **co**'))

/**
 * Enough repeats that a pattern which rescans the rest at every sign would run into the time
 * limit.
 */
const many = 300_000
test.each(['[', '!['.repeat(2), '[a](', '[a](()', '\n', '\t\n', '**a `b ', '(*a ', '`', '|', '| \n'])(
  'many times %j keeps no page from showing its list: strangers write into forms, too',
  sign => expect(toPlainText(`${sign.repeat(many)}x`, 'markdown')).toMatch(/x$/),
)

// Without search terms `markFound` returns the cut string itself, so its length can be measured.
test('a cell holds no more than its line has room for', () =>
  expect(String(markFound('a'.repeat(many), { context: {} } as CellProps)).length).toBeLessThan(10_000))
