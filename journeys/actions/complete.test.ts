import '#contract/all'
import { expect, test } from 'vitest'
import { allActions } from '#contract/define'
import type { Cases } from './cases'

const files = import.meta.glob<Cases>('./*.cases.ts', { eager: true, import: 'default' })
const tests = Object.keys(import.meta.glob('./*.test.ts'))

test('every action of the contract has a case that is run', () => {
  const run = Object.entries(files).flatMap(([file, cases]) =>
    tests.includes(file.replace('.cases.', '.test.')) ? Object.keys(cases) : [],
  )
  expect(allActions().flatMap(([name]) => (run.includes(name) ? [] : name))).toEqual([])
})
