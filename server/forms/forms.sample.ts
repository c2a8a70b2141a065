import { filterTermModi } from '#shared/constants/data-model/filters'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { type FormSettings, makeControl, makePage } from '#shared/forms/pages'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { defineSample } from '../sample/define-sample'
import { SampleList } from '../sample/lists'
import type { TextKey } from '../texts'

const needs: readonly TextKey[] = [
  'SAMPLES.IDENTITY',
  'SAMPLES.PACKAGING',
  'SAMPLES.SIGNS_AND_WAYFINDING',
  'SAMPLES.SOMETHING_ELSE',
]
const sources: readonly TextKey[] = ['SAMPLES.WEBSITE', 'SAMPLES.RECOMMENDATION', 'SAMPLES.TRADE_FAIR']
const colors = ['#6e40e2', '#fb7125', '#007aff', '#8e8e93']

// biome-ignore format: a record a row
const enquiries = [
  { name: 'Lena Hofer', email: 'lena@hofer-honey.example', needs: [0, 1], products: 6, ready: 40, source: 0 },
  { name: 'Otter & Finch', email: 'hello@otterandfinch.example', needs: [1], products: 12, ready: 65, source: 1 },
  { name: 'Norrland Museum', email: 'shop@norrland.example', needs: [2], ready: 90, source: 2 },
  { name: 'Ravi Menon', email: 'ravi@menon-tea.example', needs: [0], ready: 30, source: 0 },
  { name: 'Café Mirabel', email: 'team@mirabel.example', needs: [3], ready: 14, source: 1 },
]

/** What the studio asks people who want to work with it. Nobody outside can open it before it is published. */
export default defineSample(sample => {
  const { act, translate, day, workspaces } = sample
  const list = new SampleList(sample, {
    name: translate('SAMPLES.ENQUIRIES'),
    itemName: translate('SAMPLES.ENQUIRY'),
    itemNamePlural: translate('SAMPLES.ENQUIRIES'),
    workspaceId: workspaces.studio,
    resourceType: 'database',
    iconClassNames: 'ti ti-forms',
    iconColor: '#30a46c',
  })
  const categories = (texts: readonly TextKey[]) =>
    texts.map((name, place) => ({ name: translate(name), colorHex: colors[place] }))
  list.add('email', 'SAMPLES.E_MAIL', 'Textfield')
  list.add('needs', 'SAMPLES.NEEDS', 'Categories', { predefinedCategories: categories(needs), multiple: true })
  list.add('products', 'SAMPLES.PRODUCTS', 'Number', { format: { name: 'integer' } })
  list.add('ready', 'SAMPLES.READY_BY', 'Date')
  list.add('examples', 'SAMPLES.EXAMPLES', 'Files')
  list.add('source', 'SAMPLES.SOURCE', 'Categories', {
    predefinedCategories: categories(sources),
    multiple: false,
  })
  list.moveToEnd('notes')
  const idOf = (key: string) => list.field(key).id
  const idsOf = (key: string, places: readonly number[]) => places.map(place => list.categories(key)[place])

  const products = makeControl('numberInput', {
    elementId: idOf('products'),
    title: translate('SAMPLES.HOW_MANY_PRODUCTS'),
    uiType: 'range',
    min: 1,
    max: 40,
  })
  const { term, filterTree } = makeFilterTreeBuilder({ listElements: [list.field('needs')] })
  const packaging = term({ elementId: idOf('needs'), modus: filterTermModi.CONTAINS, value: idsOf('needs', [1]) })
  const pages: FormSettings['pages'] = [
    makePage(String, {
      title: translate('SAMPLES.WORK_WITH_FERNHILL_STUDIO'),
      text: translate('SAMPLES.TELL_US_WHAT_YOU_ARE_PLANNING'),
      controls: [
        makeControl('textInput', {
          elementId: idOf('title'),
          title: translate('SAMPLES.YOUR_NAME'),
          placeholder: translate('SAMPLES.FIRST_AND_LAST_NAME'),
          required: true,
        }),
        makeControl('emailInput', { elementId: idOf('email'), title: translate('SAMPLES.E_MAIL'), required: true }),
        makeControl('categoriesInput', {
          elementId: idOf('needs'),
          title: translate('SAMPLES.WHAT_DO_YOU_NEED'),
          required: true,
          multiple: true,
        }),
      ],
    }),
    makePage(String, {
      title: translate('SAMPLES.ABOUT_THE_PROJECT'),
      text: translate('SAMPLES.ROUGH_ANSWERS_ARE_ENOUGH'),
      controls: [
        products,
        makeControl('dateInput', {
          elementId: idOf('ready'),
          title: translate('SAMPLES.WHEN_SHOULD_IT_BE_READY'),
          required: true,
        }),
        makeControl('fileInput', {
          elementId: idOf('examples'),
          title: translate('SAMPLES.ANYTHING_WE_SHOULD_SEE'),
          multiple: true,
        }),
        makeControl('categoriesInput', {
          elementId: idOf('source'),
          title: translate('SAMPLES.SOURCE'),
          visibility: 'hidden',
          defaultValue: list
            .field('source')
            .elementData?.predefinedCategories?.slice(0, 1)
            .map(({ uuid }) => uuid),
        }),
      ],
      conditionalLogic: [
        {
          key: createUUID(),
          filter: filterTree({ terms: [packaging] }),
          action: { type: 'showControl', targetControlKey: products.key },
        },
      ],
    }),
  ]
  const settings: FormSettings = {
    pages,
    showProgress: true,
    showNumberingForControls: true,
    successPage: {
      title: translate('SAMPLES.THANK_YOU'),
      text: translate('SAMPLES.WE_HAVE_YOUR_ENQUIRY'),
    },
  }
  const place = { listId: list.listId, uuid: createUUID() }
  act('CREATE_LIST_VIEW', place, { type: viewTypes.FORM, name: translate('VIEW_MODI.FORM'), isPublic: true, settings })

  list.fill(
    enquiries.map(enquiry => ({
      uuid: createUUID(),
      ...list.values({
        title: { text: enquiry.name },
        email: { text: enquiry.email },
        needs: { categories: idsOf('needs', enquiry.needs) },
        products: { number: enquiry.products },
        ready: { date: day(enquiry.ready) },
        source: { categories: idsOf('source', [enquiry.source]) },
      }),
    })),
  )
  return undefined
})
