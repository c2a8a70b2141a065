/*
 * Copies values with writeValue and pastes them with readValueFrom, then pastes texts from
 * elsewhere. The polyfill comes first because dates are read through the global Temporal.
 */
import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import type { CellContext } from '#client/controls'
import { setTexts } from '#client/core'
import type { ListEntry } from '#contract/entries'
import texts from '#localization/en/ui.json'
import { aField, anEntry } from '#shared/entries/testing'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import { readValueFrom, writeValue } from './value-on-clipboard'

const context = {
  settings: getUserSettingsWithDefaults({ decimalFormat: 0 }),
  timezone: 'Europe/Berlin',
} as CellContext
/**
 * Each cell has the field f, so a value copied from one fits the keys of another.
 */
const cell = (type: Parameters<typeof aField>[0], values: object = {}) => ({
  entry: anEntry('a', values as Partial<ListEntry>) as ListEntry,
  element: aField(type, 'f'),
  context,
})

// The first two types travel as plain text, the other two as JSON with the keys of the field.
test.each<[Parameters<typeof aField>[0], object]>([
  ['Textfield', { f_text: 'Milk' }],
  ['Number', { f_number: -1234.5 }],
  ['Categories', { f_categories: [3, 4] }],
  ['Date', { f_date: '2031-03-02', f_endDate: null, f_duration: '2 days', f_hasTime: false }],
])('a copied value of the type %s is the same in another entry', (type, values) =>
  expect(readValueFrom(writeValue(cell(type, values)), cell(type))).toEqual(values),
)

// An object is never taken as plain text: one with g_categories has no key of the field f, so even
// a text field gets nothing. The text "all" fails because categories must be an array. For kg
// there is no digit to read.
test.each<[string, string, Parameters<typeof aField>[0], object | undefined]>([
  ['a number with its unit', '12 kg', 'Number', { f_number: 12 }],
  ['a unit alone', 'kg', 'Number', undefined],
  ['a day', '2031-03-02', 'Date', { f_date: '2031-03-02', f_endDate: null }],
  ['no day', 'soon', 'Date', undefined],
  ['the value of another field', '{"g_categories":[1]}', 'Categories', undefined],
  ['the value of another field', '{"g_categories":[1]}', 'Textfield', undefined],
  ['a value of another kind', '{"f_categories":"all"}', 'Categories', undefined],
  ['what nobody can write', '5', 'Formula', undefined],
])('pasting %s: %s into the type %s', (_case, pasted, type, expected) => {
  setTexts(texts)
  expect(readValueFrom(pasted, cell(type))).toEqual(expected)
})
