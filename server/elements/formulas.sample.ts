import { typeNameOf } from '#shared/entries/rules'
import {
  buildAggregateEntryReferencesToNumberExpression,
  buildConstantExpression,
  buildCountEntryReferencesExpression,
  buildEntryElementValueExpression,
  buildFormulaIterationEntryExpression,
  buildMultiplyNumbersExpression,
  buildNumberElementValueExpression,
  buildReferencesIterationEntryExpression,
  buildSubtractNumbersExpression,
} from '#shared/expressions/build'
import { buildEntryReferencesExpressionForElement } from '#shared/expressions/formulas'
import { defineSample } from '../sample/define-sample'
import { euros } from '../sample/lists'
import { readElements } from './elements'

/** What a task earns, how many steps are open, and what each supplier gets of it. */
export default defineSample(({ database, lists: { rebrand, suppliers } }) => {
  const own = (key: string) =>
    buildEntryElementValueExpression({
      element: rebrand.field(key),
      entryIdentifiers: buildFormulaIterationEntryExpression(),
    })
  const work = buildMultiplyNumbersExpression({ factors: [own('workload'), buildConstantExpression(65)] })
  const left = buildSubtractNumbersExpression({ minuend: own('budget'), subtrahend: work })
  rebrand.add('margin', 'SAMPLES.MARGIN', 'Number', euros, buildNumberElementValueExpression({ number: left }))

  const done = rebrand.categories('stage').slice(-1)
  const isOpen = {
    AND: {
      TERMS: [{ elementId: rebrand.field('stage').id, modus: 'contains', filterCategories: done, negated: true }],
    },
  }
  const openSteps = buildCountEntryReferencesExpression({
    references: buildEntryReferencesExpressionForElement({ element: rebrand.field('subtasks') }),
    filter: buildConstantExpression(isOpen),
  })
  rebrand.add(
    'openSteps',
    'SAMPLES.OPEN_STEPS',
    'Number',
    { format: { name: 'integer' } },
    buildNumberElementValueExpression({ number: openSteps }),
  )
  rebrand.moveToEnd('notes', 'files', 'subtasks', 'dependencies')

  // The tasks that name a supplier are named there, too.
  const tasks = readElements(database, suppliers.listId).find(
    element =>
      typeNameOf(element) === 'References' && element.elementData?.mirrorElementUUID === rebrand.field('supplier').uuid,
  )
  if (!tasks) return undefined
  const ordered = buildAggregateEntryReferencesToNumberExpression({
    references: buildEntryReferencesExpressionForElement({ element: tasks }),
    operator: 'sum',
    iteratee: buildEntryElementValueExpression({
      element: rebrand.field('budget'),
      entryIdentifiers: buildReferencesIterationEntryExpression(),
    }),
  })
  suppliers.add('ordered', 'SAMPLES.ORDERED', 'Number', euros, buildNumberElementValueExpression({ number: ordered }))
  return undefined
})
