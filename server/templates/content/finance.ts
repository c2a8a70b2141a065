import { labels, type TemplateContent, template } from '../template-content'

// biome-ignore-start format: a record a row
const invoices = template({
  number: 13,
  name: 'SAMPLES.INVOICES',
  description: 'SAMPLES.WHAT_IS_SENT_DUE_AND_PAID',
  categories: ['finance'],
  cover: 'table',
  color: 'blue',
  resourceType: 'database',
  iconClassNames: 'ti ti-file-invoice',
  itemName: 'SAMPLES.INVOICE',
  itemNamePlural: 'SAMPLES.INVOICES',
  fields: {
    customer: { type: 'Textfield', name: 'SAMPLES.CUSTOMER' },
    amount: { type: 'Number', name: 'SAMPLES.AMOUNT', format: 'euros' },
    sent: { type: 'Date', name: 'SAMPLES.SENT' },
    payable: { type: 'Date', name: 'SAMPLES.PAYABLE_BY', isDeadline: true },
    state: labels('SAMPLES.STATE', {
      draft: { name: 'SAMPLES.DRAFT', colorHex: '#7f7f7f' },
      open: { name: 'SAMPLES.OPEN', colorHex: '#0089d1' },
      reminded: { name: 'SAMPLES.REMINDED', colorHex: '#fa8b1d' },
      paid: { name: 'SAMPLES.PAID', colorHex: '#3ba744' },
    }),
  },
  entries: [
    {
      title: 1041,
      is: { customer: { text: 'SAMPLES.CORNER_BOOKS' }, amount: 680, sent: -32, payable: -18, state: 'paid' },
    },
    {
      title: 1042,
      is: { customer: { text: 'SAMPLES.LENA_FIELDS' }, amount: 75, sent: -29, payable: -15, state: 'reminded' },
      notes: 'SAMPLES.REMINDED_BY_PHONE_SHE_PAYS_ON',
    },
    {
      title: 1043,
      is: { customer: { text: 'SAMPLES.THE_GREEN_BICYCLE' }, amount: 540, sent: -6, payable: 8, state: 'open' },
    },
    {
      title: 1044,
      is: { customer: { text: 'SAMPLES.BAKER_PARTNER' }, amount: 2350, sent: -2, payable: 12, state: 'open' },
    },
    { title: 1045, is: { customer: { text: 'SAMPLES.CITY_LIBRARY' }, amount: 1260, state: 'draft' } },
  ],
  views: [
    { type: 'TABLE', name: 'SAMPLES.ALL' },
    { type: 'KANBAN', name: 'SAMPLES.BY_STATE', by: 'state', sum: 'amount' },
    { type: 'CALENDAR', name: 'SAMPLES.PAYABLE' },
  ],
  colorBy: 'state',
})

const goals = template({
  number: 14,
  name: 'SAMPLES.GOALS',
  description: 'SAMPLES.A_FEW_NUMBERS_FOR_THE_QUARTER',
  categories: ['finance', 'projects'],
  cover: 'chart',
  color: 'purple',
  resourceType: 'database',
  iconClassNames: 'ti ti-target-arrow',
  itemName: 'SAMPLES.GOAL',
  itemNamePlural: 'SAMPLES.GOALS',
  fields: {
    area: labels('SAMPLES.AREA', {
      customers: { name: 'SAMPLES.CUSTOMERS', colorHex: '#fa8b1d' },
      team: { name: 'SAMPLES.TEAM', colorHex: '#34c77c' },
      money: { name: 'SAMPLES.MONEY', colorHex: '#007aff' },
    }),
    began: { type: 'Number', name: 'SAMPLES.BEGAN_WITH', format: 'integer' },
    now: { type: 'Number', name: 'SAMPLES.NOW', format: 'integer' },
    aim: { type: 'Number', name: 'SAMPLES.GOAL', format: 'integer' },
    light: labels('SAMPLES.LOOKS', {
      good: { name: 'SAMPLES.GOOD', colorHex: '#3ba744' },
      unsure: { name: 'SAMPLES.UNSURE', colorHex: '#ffb900' },
      bad: { name: 'SAMPLES.BAD', colorHex: '#ff2540' },
    }),
  },
  entries: [
    {
      title: 'SAMPLES.CUSTOMERS_WHO_BUY_AGAIN_IN_PERCENT',
      is: { area: 'customers', began: 38, now: 44, aim: 50, light: 'good' },
    },
    {
      title: 'SAMPLES.DAYS_FROM_ORDER_TO_DELIVERY',
      is: { area: 'customers', began: 12, now: 11, aim: 7, light: 'unsure' },
      notes: 'SAMPLES.WOOD_ARRIVES_LATE_TWO_SUPPLIERS_INSTEAD',
    },
    {
      title: 'SAMPLES.OPEN_INVOICES_IN_THOUSAND_EUROS',
      is: { area: 'money', began: 9, now: 4, aim: 3, light: 'good' },
    },
    {
      title: 'SAMPLES.EVENINGS_WITH_OVERTIME_A_MONTH',
      is: { area: 'team', began: 14, now: 15, aim: 5, light: 'bad' },
    },
    {
      title: 'SAMPLES.DAYS_OF_TRAINING_FOR_EACH_OF',
      is: { area: 'team', began: 0, now: 1, aim: 3, light: 'unsure' },
    },
  ],
  views: [
    { type: 'TABLE', name: 'SAMPLES.BY_AREA', by: 'area' },
    { type: 'KANBAN', name: 'SAMPLES.HOW_IT_LOOKS', by: 'light' },
  ],
})

const weeklyReview = template({
  number: 15,
  name: 'SAMPLES.WEEKLY_REVIEW',
  description: 'SAMPLES.A_SHORT_LIST_THAT_STARTS_ANEW',
  categories: ['finance', 'people'],
  cover: 'list',
  color: 'yellow',
  resourceType: 'taskList',
  iconClassNames: 'ti ti-refresh',
  fields: {},
  entries: [
    { title: 'SAMPLES.EMPTY_THE_INBOX', stage: 'todo', due: 4, isWeekly: true },
    {
      title: 'SAMPLES.LOOK_AT_WHAT_IS_LATE_AND',
      stage: 'todo',
      due: 4,
      isWeekly: true,
    },
    {
      title: 'SAMPLES.WRITE_THE_INVOICES_OF_THE_WEEK',
      stage: 'todo',
      due: 4,
      isWeekly: true,
    },
    {
      title: 'SAMPLES.THREE_THINGS_FOR_NEXT_WEEK_NO',
      stage: 'todo',
      due: 4,
      isWeekly: true,
      notes: 'SAMPLES.IF_THERE_ARE_FIVE_TWO_OF',
    },
    { title: 'SAMPLES.THANK_SOMEBODY', stage: 'todo', due: 4, isWeekly: true },
  ],
  views: [
    { type: 'LIST', name: 'VIEW_MODI.LIST' },
    { type: 'CALENDAR', name: 'VIEW_MODI.CALENDAR' },
  ],
})
// biome-ignore-end format: a record a row

export const finance: readonly TemplateContent[] = [invoices, goals, weeklyReview]
