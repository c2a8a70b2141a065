/*
 * Compares the text keys that the code can ask for with the translation files. The keys are
 * gathered while the module loads, from exported tables, trigger names, rejected full names and
 * recurrence rules that are spelled out with a recording translator. The tests then look for
 * missing and doubled keys in English and German, and for simplified characters in the Chinese
 * texts.
 */
import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import waiting from '#localization/untranslated.json'
import { triggerTypes } from '../constants/data-model/connections'
import { recurrence } from '../constants/data-model/recurrence'
import type { RecurrenceRule } from '../recurrence/rule'
import { stringifyRecurrenceRule } from '../recurrence/rule-text'
import { validateFullname } from './names'

const modules = import.meta.glob<object>(['./**/*.ts', '!./contract/**', '!**/*.*.ts'], { eager: true })
const translations = import.meta.glob<Record<string, string>>('/localization/*/*.json', {
  eager: true,
  import: 'default',
})

/** Every table calls the members that hold the key of a text so. */
const isTextName = (name: string) => /translateId$/i.test(name)
/**
 * A matching name is handed down to everything below it: { translateId: { one: 'A', many: 'B' } }
 * gives both A and B. `seen` ends the search in tables that hold each other.
 */
function findKeys(value: unknown, name = '', seen = new Set<unknown>()): string[] {
  if (typeof value === 'string') return isTextName(name) ? [value] : []
  if (typeof value !== 'object' || value === null || seen.has(value)) return []
  seen.add(value)
  return Object.entries(value).flatMap(([key, inner]) => findKeys(inner, isTextName(name) ? name : key, seen))
}

function keysOfRules(): string[] {
  const keys: string[] = []
  // Returning the key lets the rule text be built as usual; only the recorded keys matter.
  const translate = (key: string) => {
    keys.push(key)
    return key
  }
  const start = { dateTimeStart: '2031-03-03T08:00:00.000Z' }
  // One and several repetitions, a readable end and an unreadable one: with two intervals that
  // makes eight rules for each frequency.
  const ends: Partial<RecurrenceRule>[] = [{ count: 1 }, { count: 2 }, { until: '2031-05-01' }, { until: 'soon' }]
  for (const { frequency } of Object.values(recurrence.frequencies)) {
    for (const interval of [1, 2])
      for (const end of ends) stringifyRecurrenceRule({ ...start, frequency, interval, ...end }, translate)
  }
  return keys
}

/**
 * A sample name that became valid would add the text "null" here and be reported like a missing
 * key.
 */
const named = [
  ...Object.values(modules).flatMap(exported => findKeys({ ...exported })),
  ...Object.keys(triggerTypes).flatMap(name => [`TRIGGER_TYPES.${name}`, `TRIGGER_TYPE_DESCRIPTIONS.${name}`]),
  ...['', '#', 'www.x.de', '4711', 'a b c d e f'].map(fullname => String(validateFullname(fullname))),
  ...keysOfRules(),
]

test.each(['en', 'de'])('every text that the tables name stands in one file (%s)', language => {
  const written = Object.entries(translations).flatMap(([file, texts]) =>
    file.startsWith(`/localization/${language}/`) ? Object.keys(texts) : [],
  )
  expect(named.filter(key => !written.includes(key) && !(waiting as string[]).includes(key))).toEqual([])
  // A key's second appearance has an index other than its first. Doubles within one file are
  // already merged when the JSON is read, so this finds those across files.
  expect(written.filter((key, index) => written.indexOf(key) !== index)).toEqual([])
})

test('Chinese is written as in Taiwan throughout', () => {
  const onlyInSimplified =
    /[动将这们为从对会时发开关进还给说话见观车门问间应该项选择单显计变码设备链标签页权数录达网络线状态频输约读写语议记试详误调护转较边过运违连适递邻钟钮银销锁错键长际难顺须预领题额风飞马验鸟]/
  const slips = Object.entries(translations).flatMap(([file, texts]) =>
    file.startsWith('/localization/zh/') ? Object.values(texts).filter(words => onlyInSimplified.test(words)) : [],
  )
  expect(slips).toEqual([])
})
