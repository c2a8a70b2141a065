import { type TemplateContent, template } from '../template-content'

// biome-ignore-start format: a record a row
const invoices = template({
  number: 13,
  name: ['Invoices', 'Rechnungen'],
  description: [
    'What is sent, due and paid, with the sum of each.',
    'Was verschickt, fällig und bezahlt ist, mit den Summen.',
  ],
  categories: ['finance'],
  cover: 'table',
  color: 'blue',
  resourceType: 'database',
  iconClassNames: 'ti ti-file-invoice',
  itemName: ['Invoice', 'Rechnung'],
  itemNamePlural: ['Invoices', 'Rechnungen'],
  fields: {
    customer: { type: 'Textfield', name: ['Customer', 'Kunde'] },
    amount: { type: 'Number', name: ['Amount', 'Betrag'], format: 'euros' },
    sent: { type: 'Date', name: ['Sent', 'Verschickt'] },
    payable: { type: 'Date', name: ['Payable by', 'Zahlbar bis'] },
    state: {
      type: 'Categories',
      name: ['State', 'Stand'],
      options: {
        draft: { name: ['Draft', 'Entwurf'], colorHex: '#7f7f7f' },
        open: { name: ['Open', 'Offen'], colorHex: '#0089d1' },
        reminded: { name: ['Reminded', 'Erinnert'], colorHex: '#fa8b1d' },
        paid: { name: ['Paid', 'Bezahlt'], colorHex: '#3ba744' },
      },
    },
  },
  entries: [
    {
      title: ['1041', '1041'],
      is: { customer: ['Corner Books', 'Bücher an der Ecke'], amount: 680, sent: -32, payable: -18, state: 'paid' },
    },
    {
      title: ['1042', '1042'],
      is: { customer: ['Lena Fields', 'Lena Felder'], amount: 75, sent: -29, payable: -15, state: 'reminded' },
      notes: ['Reminded by phone. She pays on Friday.', 'Telefonisch erinnert. Sie zahlt am Freitag.'],
    },
    {
      title: ['1043', '1043'],
      is: { customer: ['The Green Bicycle', 'Das grüne Fahrrad'], amount: 540, sent: -6, payable: 8, state: 'open' },
    },
    {
      title: ['1044', '1044'],
      is: { customer: ['Baker & Partner', 'Becker & Partner'], amount: 2350, sent: -2, payable: 12, state: 'open' },
    },
    { title: ['1045', '1045'], is: { customer: ['City library', 'Stadtbücherei'], amount: 1260, state: 'draft' } },
  ],
  views: [
    { type: 'TABLE', name: ['All', 'Alle'] },
    { type: 'KANBAN', name: ['By state', 'Nach Stand'], by: 'state', sum: 'amount' },
    { type: 'CALENDAR', name: ['Payable', 'Fällig'] },
  ],
  colorBy: 'state',
})

const goals = template({
  number: 14,
  name: ['Goals', 'Ziele'],
  description: [
    'A few numbers for the quarter: where you began, where you are, where you want to be.',
    'Wenige Zahlen fürs Quartal: wo ihr angefangen habt, wo ihr steht, wo ihr hinwollt.',
  ],
  categories: ['finance', 'projects'],
  cover: 'chart',
  color: 'purple',
  resourceType: 'database',
  iconClassNames: 'ti ti-target-arrow',
  itemName: ['Goal', 'Ziel'],
  itemNamePlural: ['Goals', 'Ziele'],
  fields: {
    area: {
      type: 'Categories',
      name: ['Area', 'Bereich'],
      options: {
        customers: { name: ['Customers', 'Kunden'], colorHex: '#fa8b1d' },
        team: { name: ['Team', 'Team'], colorHex: '#34c77c' },
        money: { name: ['Money', 'Geld'], colorHex: '#007aff' },
      },
    },
    began: { type: 'Number', name: ['Began with', 'Angefangen bei'], format: 'integer' },
    now: { type: 'Number', name: ['Now', 'Jetzt'], format: 'integer' },
    aim: { type: 'Number', name: ['Goal', 'Ziel'], format: 'integer' },
    light: {
      type: 'Categories',
      name: ['Looks', 'Sieht'],
      options: {
        good: { name: ['Good', 'Gut aus'], colorHex: '#3ba744' },
        unsure: { name: ['Unsure', 'Unsicher aus'], colorHex: '#ffb900' },
        bad: { name: ['Bad', 'Schlecht aus'], colorHex: '#ff2540' },
      },
    },
  },
  entries: [
    {
      title: ['Customers who buy again, in percent', 'Kunden, die wiederkommen, in Prozent'],
      is: { area: 'customers', began: 38, now: 44, aim: 50, light: 'good' },
    },
    {
      title: ['Days from order to delivery', 'Tage von der Bestellung bis zur Lieferung'],
      is: { area: 'customers', began: 12, now: 11, aim: 7, light: 'unsure' },
      notes: ['Wood arrives late. Two suppliers instead of one?', 'Das Holz kommt spät. Zwei Lieferanten statt einem?'],
    },
    {
      title: ['Open invoices, in thousand euros', 'Offene Rechnungen, in Tausend Euro'],
      is: { area: 'money', began: 9, now: 4, aim: 3, light: 'good' },
    },
    {
      title: ['Evenings with overtime a month', 'Abende mit Überstunden im Monat'],
      is: { area: 'team', began: 14, now: 15, aim: 5, light: 'bad' },
    },
    {
      title: ['Days of training for each of us', 'Tage Fortbildung für jeden'],
      is: { area: 'team', began: 0, now: 1, aim: 3, light: 'unsure' },
    },
  ],
  views: [
    { type: 'TABLE', name: ['By area', 'Nach Bereich'], by: 'area' },
    { type: 'KANBAN', name: ['How it looks', 'Wie es aussieht'], by: 'light' },
  ],
})

const weeklyReview = template({
  number: 15,
  name: ['Weekly review', 'Wochenrückblick'],
  description: ['A short list that starts anew every week.', 'Eine kurze Liste, die jede Woche neu beginnt.'],
  categories: ['finance', 'people'],
  cover: 'list',
  color: 'yellow',
  resourceType: 'taskList',
  iconClassNames: 'ti ti-refresh',
  fields: {},
  entries: [
    { title: ['Empty the inbox', 'Posteingang leeren'], stage: 'todo', due: 4, isWeekly: true },
    {
      title: ['Look at what is late, and say when it comes', 'Ansehen, was zu spät ist, und sagen, wann es kommt'],
      stage: 'todo',
      due: 4,
      isWeekly: true,
    },
    {
      title: ['Write the invoices of the week', 'Rechnungen der Woche schreiben'],
      stage: 'todo',
      due: 4,
      isWeekly: true,
    },
    {
      title: ['Three things for next week, no more', 'Drei Dinge für nächste Woche, nicht mehr'],
      stage: 'todo',
      due: 4,
      isWeekly: true,
      notes: [
        'If there are five, two of them are for the week after.',
        'Sind es fünf, gehören zwei in die Woche danach.',
      ],
    },
    { title: ['Thank somebody', 'Jemandem danken'], stage: 'todo', due: 4, isWeekly: true },
  ],
  views: [
    { type: 'LIST', name: ['List', 'Liste'] },
    { type: 'CALENDAR', name: ['Calendar', 'Kalender'] },
  ],
})
// biome-ignore-end format: a record a row

export const finance: readonly TemplateContent[] = [invoices, goals, weeklyReview]
