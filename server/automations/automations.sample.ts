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
export default defineSample(({ act, translate, database, lists: { rebrand, suppliers } }) => {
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
      term({ elementId: list.field(field).id, modus: filterTermModi.EQUALS, value }),
    )
    return buildMatchedEntryTrigger({ listId: list.listId, toFilter: filterTree({ terms }) })
  }
  const add = (name: string, trigger: AutomationTrigger, actions: AutomationAction[], active = true) =>
    act('CREATE_AUTOMATION', { organizationId, uuid: createUUID() }, { name, active, trigger, actions })

  const [, , review, done] = rebrand.categories('stage')
  const [, , print] = rebrand.categories('tags')
  const beforePrint = buildTemplateExpression([
    titleOf(rebrand),
    buildConstantExpression(translate('SAMPLES.GOES_TO_PRINT_NEXT_PLEASE_LOOK')),
  ])
  add(translate('SAMPLES.ONE_MORE_LOOK_BEFORE_PRINT'), when(rebrand, { stage: [review], tags: [print] }), [
    buildCreatedEntryCommentAction({ entryIdentifiers: entry, message: beforePrint }),
  ])

  const firstTask = buildCreateEntryAction({ listId: rebrand.listId })
  const values = {
    title: buildTextfieldElementValueExpression({
      text: buildTemplateExpression([buildConstantExpression(translate('SAMPLES.FIRST_ORDER')), titleOf(suppliers)]),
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
  const message = buildTemplateExpression([buildConstantExpression(translate('SAMPLES.THE_CONTRACT_IS_SIGNED'))])
  add(translate('SAMPLES.A_FIRST_ORDER_FOR_NEW_SUPPLIERS'), when(suppliers, { contract: 'selected' }), [
    { ...firstTask, inputs: { ...firstTask.inputs, entryPrototype } },
    buildCreatedEntryCommentAction({ entryIdentifiers: buildAutomationActionEntryExpression(firstTask), message }),
  ])

  add(
    translate('SAMPLES.ARCHIVE_WHAT_IS_DONE'),
    when(rebrand, { stage: [done] }),
    [buildDeprecateEntryAction({ entryIdentifiers: entry })],
    false,
  )
  return undefined
})
