import { expect, test } from 'vitest'
import type { AutomationAction } from '#contract/automations'
import { createUUID } from '#shared/utils/random'
import { type AutomationSteps, findFaultInSteps, getListIdsOfSteps } from './steps'
import { archive, constant, createIn, whenCreatedIn } from './testing'

const matched = (filters: object) => ({
  trigger: { type: 'matched-entry-trigger', inputs: { listId: constant(1), ...filters } },
})
const fixed = (uuid: unknown) => archive({ type: 'entry-identifiers', listId: constant(2), uuid: constant(uuid) })
const entryOf = ({ uuid }: AutomationAction) => archive({ type: 'automation-action-entry', actionUUID: constant(uuid) })
const made = createIn(2)
const deep = Array.from({ length: 100_000 }).reduce(inner => ({ type: 'template', values: [inner] }), constant(''))

test.each<[string, object, string | undefined]>([
  [
    'a filter from which an entry comes',
    matched({ fromFilter: constant({ AND: { TERMS: [{ elementId: 1 }] } }) }),
    undefined,
  ],
  ['filters without terms', matched({ toFilter: constant({ AND: { TERMS: [] } }) }), 'trigger'],
  ['a filter that is none', matched({ toFilter: constant({ NOT: {} }) }), 'trigger'],
  ['no list', { trigger: whenCreatedIn(null) }, 'trigger'],
  ['an unknown trigger', { trigger: { ...whenCreatedIn(1), type: 'daily' } }, 'trigger'],
  ['no action', { actions: [] }, '1 to 10'],
  ['ten actions', { actions: Array.from({ length: 10 }, () => archive()) }, undefined],
  ['eleven', { actions: Array.from({ length: 11 }, () => archive()) }, '1 to 10'],
  ['one uuid twice', { actions: [made, made] }, 'uuid'],
  ['null for an action', { actions: [null] }, 'uuid'],
  ['a fixed entry', { actions: [fixed(createUUID())] }, undefined],
  ['an entry still to be picked', { actions: [fixed(null)] }, 'Action 1'],
  ['a comment without a message', { actions: [{ ...archive(), type: 'create-entry-comment-action' }] }, undefined],
  ['an update without values', { actions: [{ ...archive(), type: 'update-entry-action' }] }, 'Action 1'],
  ['the entry of an earlier action', { actions: [made, entryOf(made)] }, undefined],
  ['the entry of a later one', { actions: [entryOf(made), made] }, 'Action 1'],
  ['its own entry', { actions: [{ ...entryOf(made), uuid: made.uuid }] }, 'Action 1'],
  [
    'an unknown node',
    { actions: [createIn(2, [{ elementUUID: constant('a'), value: { type: 'script' } }])] },
    'Action 1',
  ],
  ['nodes without end', { actions: [createIn(2, [{ elementUUID: constant('a'), value: deep }])] }, 'Action 1'],
])('%s', (_case, given, fault) => {
  expect(findFaultInSteps({ trigger: whenCreatedIn(1), actions: [archive()], ...given } as AutomationSteps)).toEqual(
    fault && expect.stringContaining(fault),
  )
})

test('an automation counts for the list that it watches and those that it changes', () => {
  expect(getListIdsOfSteps({ trigger: whenCreatedIn(1), actions: [archive(), made, entryOf(made)] })).toEqual([1, 2])
})
