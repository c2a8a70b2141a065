import type { AutomationAction, AutomationTrigger } from '#contract/automations'
import {
  buildAutomationTriggerTimestampDateElementExpression,
  buildCreatedEntryCommentAction,
  buildCreateEntryAction,
  buildDeprecateEntryAction,
  buildMatchedEntryTrigger,
} from '#shared/automations/build'
import { filterTermModi } from '#shared/constants/data-model/filters'
import {
  buildAddDurationToDateElementValueExpression,
  buildAutomationActionEntryExpression,
  buildAutomationTriggerEntryExpression,
  buildConstantExpression,
  buildEntryElementValueExpression,
  buildEntryPrototypeElementValue,
  buildEntryPrototypeExpression,
  buildEntryReferenceArrayExpression,
  buildFormatTextElementValueExpression,
  buildReferencesElementValueExpression,
  buildTemplateExpression,
  buildTextfieldElementValueExpression,
} from '#shared/expressions/build'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { createUUID } from '#shared/utils/random'
import { readElements } from '../elements/elements'
import { findOrganizationId, listTarget } from '../rights/rights'
import { defineSample } from '../sample/define-sample'
import type { SampleList } from '../sample/lists'

/** What the studio lets happen by itself. None of it has anything to do at the start. */
export default defineSample(({ act, words, database, lists: { rebrand, suppliers } }) => {
  const organizationId = findOrganizationId(database, listTarget(rebrand.listId)) as number
  const entry = buildAutomationTriggerEntryExpression()
  const titleOf = (list: SampleList) =>
    buildFormatTextElementValueExpression({
      value: buildEntryElementValueExpression({ element: list.field('title'), entryIdentifiers: entry }),
    })
  /** Once all these fields hold these values. */
  const when = (list: SampleList, values: Readonly<Record<string, unknown>>) => {
    const { term, filterTree } = makeFilterTreeBuilder({ listElements: readElements(database, list.listId) })
    const terms = Object.entries(values).map(([field, value]) =>
      term({ elementId: list.field(field).id as number, modus: filterTermModi.EQUALS, value }),
    )
    return buildMatchedEntryTrigger({ listId: list.listId, toFilter: filterTree({ terms }) })
  }
  const add = (name: string, trigger: AutomationTrigger, actions: AutomationAction[], active = true) =>
    act('CREATE_AUTOMATION', { organizationId, uuid: createUUID() }, { name, active, trigger, actions })

  const [, , review, done] = rebrand.categories('stage')
  const [, , print] = rebrand.categories('tags')
  const beforePrint = buildTemplateExpression([
    titleOf(rebrand),
    buildConstantExpression(
      words([
        ' goes to print next. Please look at it once more.',
        ' geht als Nächstes in den Druck. Bitte noch einmal ansehen.',
      ]),
    ),
  ])
  add(
    words(['One more look before print', 'Letzter Blick vor dem Druck']),
    when(rebrand, { stage: [review], tags: [print] }),
    [buildCreatedEntryCommentAction({ entryIdentifiers: entry, message: beforePrint })],
  )

  const firstTask = buildCreateEntryAction({ listId: rebrand.listId })
  const values = {
    title: buildTextfieldElementValueExpression({
      text: buildTemplateExpression([
        buildConstantExpression(words(['First order: ', 'Erster Auftrag: '])),
        titleOf(suppliers),
      ]),
    }),
    supplier: buildReferencesElementValueExpression({ references: buildEntryReferenceArrayExpression([entry]) }),
    dueDate: buildAddDurationToDateElementValueExpression({
      value: buildAutomationTriggerTimestampDateElementExpression({ hasTime: false }),
      duration: buildConstantExpression({ amount: 14, unit: 'day' }),
    }),
  }
  const entryPrototype = buildEntryPrototypeExpression(
    Object.entries(values).map(([field, value]) =>
      buildEntryPrototypeElementValue({ element: rebrand.field(field), value }),
    ),
  )
  const message = buildTemplateExpression([
    buildConstantExpression(words(['The contract is signed.', 'Der Vertrag ist unterschrieben.'])),
  ])
  add(
    words(['A first order for new suppliers', 'Erster Auftrag für neue Lieferanten']),
    when(suppliers, { contract: 'selected' }),
    [
      { ...firstTask, inputs: { ...firstTask.inputs, entryPrototype } },
      buildCreatedEntryCommentAction({ entryIdentifiers: buildAutomationActionEntryExpression(firstTask), message }),
    ],
  )

  add(
    words(['Archive what is done', 'Erledigtes archivieren']),
    when(rebrand, { stage: [done] }),
    [buildDeprecateEntryAction({ entryIdentifiers: entry })],
    false,
  )
  return undefined
})
