import { labels, type TemplateContent, template } from '../template-content'

// biome-ignore-start format: a record a row
const editorialCalendar = template({
  number: 5,
  name: 'SAMPLES.EDITORIAL_CALENDAR',
  description: 'SAMPLES.POSTS_AND_NEWSLETTERS_BY_DAY_AND',
  categories: ['sales'],
  cover: 'calendar',
  color: 'pink',
  resourceType: 'database',
  iconClassNames: 'ti ti-calendar-event',
  itemName: 'SAMPLES.POST',
  itemNamePlural: 'SAMPLES.POSTS',
  fields: {
    day: { type: 'Date', name: 'SAMPLES.APPEARS' },
    channel: labels('SAMPLES.CHANNEL', {
      blog: { name: 'SAMPLES.BLOG', colorHex: '#007aff' },
      newsletter: { name: 'SAMPLES.NEWSLETTER', colorHex: '#fa8b1d' },
      pictures: { name: 'SAMPLES.PICTURES', colorHex: '#ed008a' },
      talk: { name: 'SAMPLES.TALK', colorHex: '#34c77c' },
    }),
    state: labels('SAMPLES.STATE', {
      idea: { name: 'SAMPLES.IDEA', colorHex: '#7f7f7f' },
      draft: { name: 'SAMPLES.DRAFT', colorHex: '#ffb900' },
      checked: { name: 'SAMPLES.CHECKED', colorHex: '#6e40e2' },
      out: { name: 'SAMPLES.PUBLISHED', colorHex: '#3ba744' },
    }),
  },
  entries: [
    {
      title: 'SAMPLES.HOW_WE_CHOOSE_OUR_SUPPLIERS',
      is: { day: -6, channel: 'blog', state: 'out' },
    },
    {
      title: 'SAMPLES.FIVE_QUESTIONS_TO_OUR_FOUNDER',
      is: { day: -2, channel: 'newsletter', state: 'out' },
    },
    {
      title: 'SAMPLES.A_MORNING_IN_THE_WORKSHOP',
      is: { day: 1, channel: 'pictures', state: 'checked' },
      notes: 'SAMPLES.SIX_PICTURES_NO_TEXT_IN_THEM',
    },
    {
      title: 'SAMPLES.WHAT_OUR_CUSTOMERS_TAUGHT_US',
      is: { day: 4, channel: 'blog', state: 'draft' },
      notes: 'SAMPLES.THREE_CUSTOMERS_ONE_PARAGRAPH_EACH_ASK',
    },
    { title: 'SAMPLES.SPRING_LETTER', is: { day: 8, channel: 'newsletter', state: 'draft' } },
    { title: 'SAMPLES.TRADE_FAIR_OUR_TABLE', is: { day: [10, 12], channel: 'talk', state: 'idea' } },
    { title: 'SAMPLES.BEFORE_AND_AFTER', is: { day: 13, channel: 'pictures', state: 'idea' } },
    {
      title: 'SAMPLES.MISTAKES_THAT_WE_DO_NOT_MAKE',
      is: { day: 18, channel: 'blog', state: 'idea' },
    },
  ],
  views: [
    { type: 'CALENDAR', name: 'VIEW_MODI.CALENDAR' },
    { type: 'KANBAN', name: 'SAMPLES.BY_STATE', by: 'state' },
    { type: 'TABLE', name: 'VIEW_MODI.TABLE' },
  ],
  colorBy: 'channel',
})

const pipeline = template({
  number: 6,
  name: 'SAMPLES.SALES_PIPELINE',
  description: 'SAMPLES.LEADS_BY_STAGE_WITH_THEIR_VALUE',
  categories: ['sales', 'finance'],
  cover: 'chart',
  color: 'green',
  resourceType: 'database',
  iconClassNames: 'ti ti-filter-dollar',
  itemName: 'SAMPLES.LEAD',
  itemNamePlural: 'SAMPLES.LEADS',
  fields: {
    stage: labels('SAMPLES.STAGE', {
      contact: { name: 'SAMPLES.FIRST_CONTACT', colorHex: '#43bfff' },
      need: { name: 'SAMPLES.NEED_IS_CLEAR', colorHex: '#0089d1' },
      offer: { name: 'SAMPLES.OFFER_SENT', colorHex: '#fa8b1d' },
      won: { name: 'SAMPLES.WON', colorHex: '#3ba744' },
      lost: { name: 'SAMPLES.LOST', colorHex: '#7f7f7f' },
    }),
    value: { type: 'Number', name: 'SAMPLES.VALUE', format: 'euros' },
    next: { type: 'Date', name: 'SAMPLES.NEXT_STEP', isDeadline: true },
    website: { type: 'Link', name: 'SAMPLES.WEBSITE' },
  },
  entries: [
    {
      title: 'SAMPLES.OTTER_OAK_NEW_SHOP_SIGNS',
      is: { stage: 'offer', value: 8400, next: 2, website: 'https://example.org/otter' },
      notes: 'SAMPLES.ANA_DECIDES_HER_BROTHER_PAYS_CALL',
    },
    {
      title: 'SAMPLES.LIGHTHOUSE_CLINIC_WAITING_ROOM',
      is: { stage: 'need', value: 12500, next: 1 },
    },
    { title: 'SAMPLES.SMALL_KILN_CATALOGUE', is: { stage: 'contact', value: 3200, next: 5 } },
    {
      title: 'SAMPLES.CITY_LIBRARY_CHILDRENS_CORNER',
      is: { stage: 'need', value: 9800, next: 8 },
    },
    { title: 'SAMPLES.HARBOUR_ROWING_CLUB_BOAT_NAMES', is: { stage: 'won', value: 1900 } },
    {
      title: 'SAMPLES.NIGHT_BAKERY_DELIVERY_VANS',
      is: { stage: 'offer', value: 6700, next: 3 },
    },
    {
      title: 'SAMPLES.FERN_MOSS_GARDEN_MAPS',
      is: { stage: 'lost', value: 2400 },
      notes: 'SAMPLES.TOO_DEAR_FOR_THIS_YEAR_ASK',
    },
    {
      title: 'SAMPLES.TWO_BRIDGES_HOTEL_ROOM_NUMBERS',
      is: { stage: 'contact', value: 5600, next: 4 },
    },
  ],
  views: [
    { type: 'KANBAN', name: 'VIEW_MODI.KANBAN', by: 'stage', sum: 'value' },
    { type: 'TABLE', name: 'VIEW_MODI.TABLE' },
    { type: 'CALENDAR', name: 'SAMPLES.NEXT_STEPS' },
  ],
  colorBy: 'stage',
})

const customersAndOrders: TemplateContent = {
  number: 7,
  name: 'SAMPLES.CUSTOMERS_AND_ORDERS',
  description: 'SAMPLES.TWO_LISTS_THAT_KNOW_EACH_OTHER',
  categories: ['sales'],
  cover: 'table',
  color: 'ocean',
  lists: [
    {
      name: 'SAMPLES.CUSTOMERS',
      resourceType: 'database',
      iconClassNames: 'ti ti-address-book',
      itemName: 'SAMPLES.CUSTOMER',
      itemNamePlural: 'SAMPLES.CUSTOMERS',
      fields: {
        kind: labels('SAMPLES.KIND', {
          shop: { name: 'SAMPLES.SHOP', colorHex: '#fa8b1d' },
          office: { name: 'SAMPLES.OFFICE', colorHex: '#007aff' },
          person: { name: 'SAMPLES.PRIVATE', colorHex: '#34c77c' },
        }),
        contact: { type: 'Textfield', name: 'SAMPLES.CONTACT' },
        website: { type: 'Link', name: 'SAMPLES.WEBSITE' },
      },
      entries: [
        {
          title: 'SAMPLES.CORNER_BOOKS',
          is: {
            kind: 'shop',
            contact: { text: 'SAMPLES.INES_MORNINGS_ONLY' },
            website: 'https://example.org/books',
          },
        },
        {
          title: 'SAMPLES.BAKER_PARTNER',
          is: { kind: 'office', contact: { text: 'SAMPLES.MR_BAKER' } },
        },
        { title: 'SAMPLES.LENA_FIELDS', is: { kind: 'person', contact: { text: 'SAMPLES.BY_E_MAIL' } } },
        {
          title: 'SAMPLES.THE_GREEN_BICYCLE',
          is: {
            kind: 'shop',
            contact: { text: 'SAMPLES.SAMI_IN_THE_WORKSHOP' },
            website: 'https://example.org/bicycle',
          },
        },
      ],
      views: [
        { type: 'TABLE', name: 'VIEW_MODI.TABLE' },
        { type: 'KANBAN', name: 'SAMPLES.BY_KIND', by: 'kind' },
      ],
    },
    {
      name: 'SAMPLES.ORDERS',
      resourceType: 'database',
      iconClassNames: 'ti ti-package',
      itemName: 'SAMPLES.ORDER',
      itemNamePlural: 'SAMPLES.ORDERS',
      fields: {
        customer: { type: 'References', name: 'SAMPLES.CUSTOMER', to: 'before' },
        state: labels('SAMPLES.STATE', {
          ordered: { name: 'SAMPLES.ORDERED', colorHex: '#0089d1' },
          made: { name: 'SAMPLES.IN_WORK', colorHex: '#92278f' },
          sent: { name: 'SAMPLES.SENT', colorHex: '#ffb900' },
          paid: { name: 'SAMPLES.PAID', colorHex: '#3ba744' },
        }),
        amount: { type: 'Number', name: 'SAMPLES.AMOUNT', format: 'euros' },
        promised: { type: 'Date', name: 'SAMPLES.PROMISED_FOR', isDeadline: true },
      },
      entries: [
        {
          title: 'SAMPLES.TWO_SHELVES_FOR_THE_WINDOW',
          is: { customer: 0, state: 'made', amount: 680, promised: 6 },
        },
        {
          title: 'SAMPLES.MEETING_TABLE_OAK',
          is: { customer: 1, state: 'ordered', amount: 2350, promised: 20 },
        },
        { title: 'SAMPLES.REPAIR_OF_A_CHAIR', is: { customer: 2, state: 'paid', amount: 75 } },
        {
          title: 'SAMPLES.BENCH_FOR_WAITING_CUSTOMERS',
          is: { customer: 3, state: 'sent', amount: 540, promised: -1 },
        },
        {
          title: 'SAMPLES.SIGN_ABOVE_THE_DOOR',
          is: { customer: 3, state: 'ordered', amount: 310, promised: 12 },
        },
      ],
      views: [
        { type: 'KANBAN', name: 'VIEW_MODI.KANBAN', by: 'state', sum: 'amount' },
        { type: 'TABLE', name: 'VIEW_MODI.TABLE' },
      ],
    },
  ],
}
// biome-ignore-end format: a record a row

export const sales: readonly TemplateContent[] = [editorialCalendar, pipeline, customersAndOrders]
