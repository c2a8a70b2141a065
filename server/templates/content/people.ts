import { labels, type TemplateContent, template } from '../template-content'

// biome-ignore-start format: a record a row
const hiring = template({
  number: 8,
  name: 'SAMPLES.HIRING',
  description: 'SAMPLES.APPLICANTS_FROM_THEIR_FIRST_LETTER_TO',
  categories: ['people'],
  cover: 'board',
  color: 'mint',
  resourceType: 'database',
  iconClassNames: 'ti ti-user-search',
  itemName: 'SAMPLES.APPLICANT',
  itemNamePlural: 'SAMPLES.APPLICANTS',
  fields: {
    stage: labels('SAMPLES.STAGE', {
      letter: { name: 'SAMPLES.LETTER', colorHex: '#43bfff' },
      call: { name: 'SAMPLES.CALL', colorHex: '#6e40e2' },
      day: { name: 'SAMPLES.TRIAL_DAY', colorHex: '#fa8b1d' },
      offer: { name: 'SAMPLES.OFFER', colorHex: '#3ba744' },
      no: { name: 'SAMPLES.DECLINED', colorHex: '#7f7f7f' },
    }),
    role: labels('SAMPLES.POSITION', {
      workshop: { name: 'SAMPLES.WORKSHOP', colorHex: '#439ba1' },
      office: { name: 'SAMPLES.OFFICE', colorHex: '#007aff' },
    }),
    meets: { type: 'Date', name: 'SAMPLES.WE_MEET' },
    answered: { type: 'Checkbox', name: 'SAMPLES.HAS_AN_ANSWER' },
  },
  entries: [
    {
      title: 'SAMPLES.NORA_WINTER',
      is: { stage: 'day', role: 'workshop', meets: 3, answered: true },
      notes: 'SAMPLES.CALM_WITH_CUSTOMERS_ASK_HER_ABOUT',
    },
    { title: 'SAMPLES.IDRIS_KAYA', is: { stage: 'call', role: 'office', meets: 1, answered: true } },
    { title: 'SAMPLES.ELENA_MARSH', is: { stage: 'letter', role: 'workshop', answered: false } },
    { title: 'SAMPLES.PAUL_NOVAK', is: { stage: 'letter', role: 'office', answered: false } },
    { title: 'SAMPLES.GRACE_ODUYA', is: { stage: 'offer', role: 'office', answered: true } },
    { title: 'SAMPLES.TIM_ASHFORD', is: { stage: 'no', role: 'workshop', answered: true } },
  ],
  views: [
    { type: 'KANBAN', name: 'VIEW_MODI.KANBAN', by: 'stage' },
    { type: 'TABLE', name: 'SAMPLES.BY_POSITION', by: 'role' },
    { type: 'CALENDAR', name: 'SAMPLES.MEETINGS' },
  ],
  colorBy: 'role',
})

const firstWeek = template({
  number: 9,
  name: 'SAMPLES.FIRST_WEEK',
  description: 'SAMPLES.WHAT_A_NEW_COLLEAGUE_NEEDS_FROM',
  categories: ['people'],
  cover: 'list',
  color: 'sky',
  resourceType: 'taskList',
  iconClassNames: 'ti ti-backpack',
  fields: {
    who: labels('SAMPLES.WHO_DOES_IT', {
      office: { name: 'SAMPLES.OFFICE', colorHex: '#007aff' },
      mentor: { name: 'SAMPLES.MENTOR', colorHex: '#fa8b1d' },
      newcomer: { name: 'SAMPLES.NEW_COLLEAGUE', colorHex: '#34c77c' },
    }),
  },
  entries: [
    {
      title: 'SAMPLES.DESK_KEY_AND_LAPTOP_ARE_READY',
      stage: 'doing',
      due: 1,
      is: { who: 'office' },
      steps: ['SAMPLES.KEY', 'SAMPLES.LAPTOP_WITH_ACCOUNTS', 'SAMPLES.NAME_ON_THE_DOOR'],
    },
    { title: 'SAMPLES.WALK_THROUGH_THE_HOUSE', stage: 'todo', due: 3, is: { who: 'mentor' } },
    { title: 'SAMPLES.LUNCH_WITH_THE_TEAM', stage: 'todo', due: 3, is: { who: 'mentor' } },
    {
      title: 'SAMPLES.READ_HOW_WE_WORK',
      stage: 'todo',
      due: 4,
      is: { who: 'newcomer' },
      notes: 'SAMPLES.WRITE_DOWN_WHAT_YOU_DID_NOT',
    },
    {
      title: 'SAMPLES.SIT_BESIDE_THREE_COLLEAGUES_FOR_AN',
      stage: 'todo',
      due: 5,
      is: { who: 'newcomer' },
    },
    {
      title: 'SAMPLES.A_FIRST_TASK_THAT_CAN_BE',
      stage: 'todo',
      due: 6,
      is: { who: 'mentor' },
    },
    {
      title: 'SAMPLES.TALK_AT_THE_END_OF_THE',
      stage: 'todo',
      due: 7,
      is: { who: 'mentor' },
    },
  ],
  views: [
    { type: 'LIST', name: 'VIEW_MODI.LIST' },
    { type: 'KANBAN', name: 'SAMPLES.WHO_DOES_WHAT', by: 'who' },
  ],
})

const timeOff = template({
  number: 10,
  name: 'SAMPLES.TIME_OFF',
  description: 'SAMPLES.WHO_IS_AWAY_AND_WHO_STANDS',
  categories: ['people'],
  cover: 'calendar',
  color: 'blue',
  resourceType: 'database',
  iconClassNames: 'ti ti-beach',
  itemName: 'SAMPLES.ABSENCE',
  itemNamePlural: 'SAMPLES.ABSENCES',
  fields: {
    days: { type: 'Date', name: 'SAMPLES.DAYS' },
    kind: labels('SAMPLES.KIND', {
      holiday: { name: 'SAMPLES.HOLIDAY', colorHex: '#34c77c' },
      course: { name: 'SAMPLES.COURSE', colorHex: '#6e40e2' },
      family: { name: 'SAMPLES.FAMILY', colorHex: '#fa8b1d' },
    }),
    standIn: { type: 'Textfield', name: 'SAMPLES.STANDS_IN' },
    agreed: { type: 'Checkbox', name: 'SAMPLES.AGREED' },
  },
  entries: [
    { title: 'SAMPLES.NORA', is: { days: [2, 6], kind: 'holiday', standIn: { text: 'SAMPLES.IDRIS' }, agreed: true } },
    { title: 'SAMPLES.IDRIS', is: { days: [8, 9], kind: 'course', standIn: { text: 'SAMPLES.GRACE' }, agreed: true } },
    {
      title: 'SAMPLES.GRACE',
      is: { days: [13, 20], kind: 'holiday', standIn: { text: 'SAMPLES.NORA' }, agreed: false },
    },
    {
      title: 'SAMPLES.PAUL',
      is: { days: -1, kind: 'family', standIn: { text: 'SAMPLES.NOBODY_NEEDED' }, agreed: true },
    },
    {
      title: 'SAMPLES.ELENA',
      is: { days: [16, 17], kind: 'course', standIn: { text: 'SAMPLES.PAUL' }, agreed: false },
    },
  ],
  views: [
    { type: 'CALENDAR', name: 'VIEW_MODI.CALENDAR' },
    { type: 'TABLE', name: 'VIEW_MODI.TABLE' },
  ],
  colorBy: 'kind',
})

const equipment = template({
  number: 11,
  name: 'SAMPLES.EQUIPMENT',
  description: 'SAMPLES.WHAT_YOU_OWN_WHO_HAS_IT',
  categories: ['people', 'finance'],
  cover: 'table',
  color: 'grey',
  resourceType: 'database',
  iconClassNames: 'ti ti-devices',
  itemName: 'SAMPLES.THING',
  itemNamePlural: 'SAMPLES.THINGS',
  fields: {
    kind: labels('SAMPLES.KIND', {
      computer: { name: 'SAMPLES.COMPUTER', colorHex: '#007aff' },
      camera: { name: 'SAMPLES.CAMERA', colorHex: '#6e40e2' },
      tool: { name: 'SAMPLES.TOOL', colorHex: '#fa8b1d' },
    }),
    place: { type: 'Textfield', name: 'SAMPLES.WHO_HAS_IT' },
    price: { type: 'Number', name: 'SAMPLES.PRICE', format: 'euros' },
    guarantee: { type: 'Date', name: 'SAMPLES.GUARANTEE_UNTIL' },
    works: { type: 'Checkbox', name: 'SAMPLES.WORKS' },
  },
  entries: [
    {
      title: 'SAMPLES.LAPTOP_14',
      is: { kind: 'computer', place: { text: 'SAMPLES.NORA' }, price: 1390, guarantee: 410, works: true },
    },
    {
      title: 'SAMPLES.LAPTOP_16',
      is: { kind: 'computer', place: { text: 'SAMPLES.IDRIS' }, price: 1980, guarantee: 180, works: true },
    },
    {
      title: 'SAMPLES.LARGE_SCREEN',
      is: { kind: 'computer', place: { text: 'SAMPLES.MEETING_ROOM' }, price: 640, guarantee: 60, works: true },
    },
    {
      title: 'SAMPLES.CAMERA_WITH_TWO_LENSES',
      is: {
        kind: 'camera',
        place: { text: 'SAMPLES.CUPBOARD_TOP_SHELF' },
        price: 2250,
        guarantee: 300,
        works: true,
      },
    },
    {
      title: 'SAMPLES.TRIPOD',
      is: { kind: 'camera', place: { text: 'SAMPLES.CUPBOARD_TOP_SHELF' }, price: 180, works: false },
      notes: 'SAMPLES.ONE_LEG_SLIPS_A_NEW_CLAMP',
    },
    {
      title: 'SAMPLES.CORDLESS_DRILL',
      is: { kind: 'tool', place: { text: 'SAMPLES.WORKSHOP' }, price: 145, guarantee: 90, works: true },
    },
  ],
  views: [
    { type: 'TABLE', name: 'SAMPLES.BY_KIND', by: 'kind' },
    { type: 'KANBAN', name: 'VIEW_MODI.KANBAN', by: 'kind', sum: 'price' },
  ],
})

const handbook = template({
  number: 12,
  name: 'SAMPLES.TEAM_HANDBOOK',
  description: 'SAMPLES.HOW_YOU_WORK_WRITTEN_DOWN_ONCE',
  categories: ['people'],
  cover: 'list',
  color: 'purple',
  resourceType: 'database',
  iconClassNames: 'ti ti-book',
  itemName: 'SAMPLES.PAGE',
  itemNamePlural: 'SAMPLES.PAGES',
  fields: {
    chapter: labels('SAMPLES.CHAPTER', {
      day: { name: 'SAMPLES.EVERY_DAY', colorHex: '#0089d1' },
      customers: { name: 'SAMPLES.WITH_CUSTOMERS', colorHex: '#fa8b1d' },
      trouble: { name: 'SAMPLES.WHEN_SOMETHING_BREAKS', colorHex: '#ff2540' },
    }),
  },
  entries: [
    {
      title: 'SAMPLES.WHEN_WE_MEET',
      is: { chapter: 'day' },
      notes: 'SAMPLES.MONDAY_AT_NINE_FOR_FIFTEEN_MINUTES',
    },
    {
      title: 'SAMPLES.HOW_WE_WRITE_TO_EACH_OTHER',
      is: { chapter: 'day' },
      notes: 'SAMPLES.QUESTIONS_GO_TO_THE_TASK_NOT',
    },
    {
      title: 'SAMPLES.THE_FIRST_CALL',
      is: { chapter: 'customers' },
      notes: 'SAMPLES.ASK_WHAT_THEY_HAVE_TRIED_SAY',
    },
    {
      title: 'SAMPLES.COMPLAINTS',
      is: { chapter: 'customers' },
      notes: 'SAMPLES.THANK_THEM_FIRST_WHOEVER_PICKS_UP',
    },
    {
      title: 'SAMPLES.THE_WEBSITE_IS_DOWN',
      is: { chapter: 'trouble' },
      notes: 'SAMPLES.CALL_THE_HOST_TELL_THE_OTHERS',
    },
  ],
  views: [
    { type: 'WIKI', name: 'SAMPLES.PAGES' },
    { type: 'TABLE', name: 'SAMPLES.BY_CHAPTER', by: 'chapter' },
  ],
})
// biome-ignore-end format: a record a row

export const people: readonly TemplateContent[] = [hiring, firstWeek, timeOff, equipment, handbook]
