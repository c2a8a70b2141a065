import { expect, test } from 'vitest'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { held, numberOf } from '../elements/testing'
import { openList } from '../lists/testing'
import { renewFormulas } from './daily-formulas.service'

test('a formula whose author has left goes on once somebody sees all that it reads', async () => {
  const { ask, list, addField, share, runtime, workspaceId } = await openList()
  const shifts = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Shifts' }, { workspaceAllId: workspaceId })
  const link = await addField('References', { childListUUID: shifts.uuid })
  const formula = {
    uuid: createUUID(),
    name: 'Booked',
    elementcategory: elementcategoriesByName.Number.id,
    formulaData: { expression: numberOf({ type: 'count-entry-references', references: held(link) }) },
  }
  await ask('POST lists/:listAllId/elements', [formula], list)
  const jonas = await share('jonas')
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: jonas.accessUuid })
  runtime.database
    .prepare("UPDATE elements SET formulaData = json_set(formulaData, '$.userId', ?) WHERE uuid = ?")
    .run(jonas.userId, formula.uuid)
  const shift = createUUID()
  await ask('POST lists/:listAllId/entries', { uuid: shift }, { listAllId: shifts.id })
  await ask(
    'POST lists/:listAllId/entries',
    { uuid: createUUID(), ...toValue(`${link.uuid}_references`, [shift]) },
    list,
  )
  const count = async () =>
    (await ask('POST lists/:listAllId/entries/filter', {}, list)).map(entry => entry[`${formula.uuid}_number`])
  expect(await count()).toEqual([null])
  await renewFormulas(runtime, true)
  expect(await count()).toEqual([1])
})
