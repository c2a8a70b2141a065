import { filterTermModi } from '#shared/constants/data-model/filters'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { type FormSettings, makeControl, makePage } from '#shared/forms/pages'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { defineSample } from '../sample/define-sample'
import { SampleList } from '../sample/lists'
import type { Text } from '../sample/texts'

const needs: readonly Text[] = [
  ['Identity', 'Erscheinungsbild'],
  ['Packaging', 'Verpackung'],
  ['Signs and wayfinding', 'Schilder und Wegweiser'],
  ['Something else', 'Etwas anderes'],
]
const sources: readonly Text[] = [
  ['Website', 'Webseite'],
  ['Recommendation', 'Empfehlung'],
  ['Trade fair', 'Messe'],
]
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
  const { act, words, day, workspaces } = sample
  const list = new SampleList(sample, {
    name: words(['Enquiries', 'Anfragen']),
    itemName: words(['Enquiry', 'Anfrage']),
    itemNamePlural: words(['Enquiries', 'Anfragen']),
    workspaceId: workspaces.studio,
    resourceType: 'database',
    iconClassNames: 'ti ti-forms',
    iconColor: '#30a46c',
  })
  const categories = (texts: readonly Text[]) =>
    texts.map((name, place) => ({ name: words(name), colorHex: colors[place] }))
  list.add('email', ['E-mail', 'E-Mail'], 'Textfield')
  list.add('needs', ['Needs', 'Bedarf'], 'Categories', { predefinedCategories: categories(needs), multiple: true })
  list.add('products', ['Products', 'Produkte'], 'Number', { format: { name: 'integer' } })
  list.add('ready', ['Ready by', 'Fertig bis'], 'Date')
  list.add('examples', ['Examples', 'Beispiele'], 'Files')
  list.add('source', ['Source', 'Quelle'], 'Categories', {
    predefinedCategories: categories(sources),
    multiple: false,
  })
  list.moveToEnd('notes')
  const idOf = (key: string) => list.field(key).id as number
  const idsOf = (key: string, places: readonly number[]) => places.map(place => list.categories(key)[place])

  const products = makeControl('numberInput', {
    elementId: idOf('products'),
    title: words(['How many products?', 'Wie viele Produkte?']),
    uiType: 'range',
    min: 1,
    max: 40,
  })
  const { term, filterTree } = makeFilterTreeBuilder({ listElements: [list.field('needs')] })
  const packaging = term({ elementId: idOf('needs'), modus: filterTermModi.CONTAINS, value: idsOf('needs', [1]) })
  const pages: FormSettings['pages'] = [
    makePage(String, {
      title: words(['Work with Fernhill Studio', 'Mit Fernhill Studio arbeiten']),
      text: words([
        'Tell us what you are planning. Mara or Jonas will answer within two working days.',
        'Erzähl uns, was du vorhast. Mara oder Jonas antwortet innerhalb von zwei Werktagen.',
      ]),
      controls: [
        makeControl('textInput', {
          elementId: idOf('title'),
          title: words(['Your name', 'Dein Name']),
          placeholder: words(['First and last name', 'Vor- und Nachname']),
          required: true,
        }),
        makeControl('emailInput', { elementId: idOf('email'), title: words(['E-mail', 'E-Mail']), required: true }),
        makeControl('categoriesInput', {
          elementId: idOf('needs'),
          title: words(['What do you need?', 'Was brauchst du?']),
          required: true,
          multiple: true,
        }),
      ],
    }),
    makePage(String, {
      title: words(['About the project', 'Über das Projekt']),
      text: words(['Rough answers are enough.', 'Ungefähre Antworten genügen.']),
      controls: [
        products,
        makeControl('dateInput', {
          elementId: idOf('ready'),
          title: words(['When should it be ready?', 'Wann soll es fertig sein?']),
          required: true,
        }),
        makeControl('fileInput', {
          elementId: idOf('examples'),
          title: words(['Anything we should see?', 'Gibt es etwas, das wir sehen sollten?']),
          multiple: true,
        }),
        makeControl('categoriesInput', {
          elementId: idOf('source'),
          title: words(['Source', 'Quelle']),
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
      title: words(['Thank you', 'Danke']),
      text: words(['We have your enquiry.', 'Wir haben deine Anfrage.']),
    },
  }
  const place = { listId: list.listId, uuid: createUUID() }
  act('CREATE_LIST_VIEW', place, { type: viewTypes.FORM, name: words(['Form', 'Formular']), isPublic: true, settings })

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
