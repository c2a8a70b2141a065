import { type TemplateContent, template } from '../template-content'

// biome-ignore-start format: a record a row
const hiring = template({
  number: 8,
  name: ['Hiring', 'Bewerbungen'],
  description: ['Applicants from their first letter to the offer.', 'Bewerber vom ersten Brief bis zum Angebot.'],
  categories: ['people'],
  cover: 'board',
  color: 'mint',
  resourceType: 'database',
  iconClassNames: 'ti ti-user-search',
  itemName: ['Applicant', 'Bewerber'],
  itemNamePlural: ['Applicants', 'Bewerber'],
  fields: {
    stage: {
      type: 'Categories',
      name: ['Stage', 'Stufe'],
      options: {
        letter: { name: ['Letter', 'Brief'], colorHex: '#43bfff' },
        call: { name: ['Call', 'Telefonat'], colorHex: '#6e40e2' },
        day: { name: ['Trial day', 'Probetag'], colorHex: '#fa8b1d' },
        offer: { name: ['Offer', 'Angebot'], colorHex: '#3ba744' },
        no: { name: ['Declined', 'Abgesagt'], colorHex: '#7f7f7f' },
      },
    },
    role: {
      type: 'Categories',
      name: ['Position', 'Stelle'],
      options: {
        workshop: { name: ['Workshop', 'Werkstatt'], colorHex: '#439ba1' },
        office: { name: ['Office', 'Büro'], colorHex: '#007aff' },
      },
    },
    meets: { type: 'Date', name: ['We meet', 'Wir treffen uns'] },
    answered: { type: 'Checkbox', name: ['Has an answer', 'Hat eine Antwort'] },
  },
  entries: [
    {
      title: ['Nora Winter', 'Nora Winter'],
      is: { stage: 'day', role: 'workshop', meets: 3, answered: true },
      notes: [
        'Calm with customers. Ask her about the summer in Bergen.',
        'Ruhig im Umgang mit Kunden. Nach dem Sommer in Bergen fragen.',
      ],
    },
    { title: ['Idris Kaya', 'Idris Kaya'], is: { stage: 'call', role: 'office', meets: 1, answered: true } },
    { title: ['Elena Marsh', 'Elena Marsch'], is: { stage: 'letter', role: 'workshop', answered: false } },
    { title: ['Paul Novak', 'Paul Novak'], is: { stage: 'letter', role: 'office', answered: false } },
    { title: ['Grace Oduya', 'Grace Oduya'], is: { stage: 'offer', role: 'office', answered: true } },
    { title: ['Tim Ashford', 'Tim Aschfeld'], is: { stage: 'no', role: 'workshop', answered: true } },
  ],
  views: [
    { type: 'KANBAN', name: ['Board', 'Tafel'], by: 'stage' },
    { type: 'TABLE', name: ['By position', 'Nach Stelle'], by: 'role' },
    { type: 'CALENDAR', name: ['Meetings', 'Termine'] },
  ],
  colorBy: 'role',
})

const firstWeek = template({
  number: 9,
  name: ['First week', 'Erste Woche'],
  description: [
    'What a new colleague needs, from the key to the first task of their own.',
    'Was neue Kollegen brauchen, vom Schlüssel bis zur ersten eigenen Aufgabe.',
  ],
  categories: ['people'],
  cover: 'list',
  color: 'sky',
  resourceType: 'taskList',
  iconClassNames: 'ti ti-backpack',
  fields: {
    who: {
      type: 'Categories',
      name: ['Who does it', 'Wer macht das'],
      options: {
        office: { name: ['Office', 'Büro'], colorHex: '#007aff' },
        mentor: { name: ['Mentor', 'Patin oder Pate'], colorHex: '#fa8b1d' },
        newcomer: { name: ['New colleague', 'Neue Kollegin oder neuer Kollege'], colorHex: '#34c77c' },
      },
    },
  },
  entries: [
    {
      title: ['Desk, key and laptop are ready', 'Tisch, Schlüssel und Laptop liegen bereit'],
      stage: 'doing',
      due: 1,
      is: { who: 'office' },
      steps: [
        ['Key', 'Schlüssel'],
        ['Laptop with accounts', 'Laptop mit Zugängen'],
        ['Name on the door', 'Name an der Tür'],
      ],
    },
    { title: ['Walk through the house', 'Rundgang durchs Haus'], stage: 'todo', due: 3, is: { who: 'mentor' } },
    { title: ['Lunch with the team', 'Mittagessen mit dem Team'], stage: 'todo', due: 3, is: { who: 'mentor' } },
    {
      title: ['Read how we work', 'Lesen, wie wir arbeiten'],
      stage: 'todo',
      due: 4,
      is: { who: 'newcomer' },
      notes: [
        'Write down what you did not understand. It is probably badly written.',
        'Schreib auf, was du nicht verstanden hast. Wahrscheinlich ist es schlecht erklärt.',
      ],
    },
    {
      title: ['Sit beside three colleagues for an hour each', 'Bei drei Kollegen je eine Stunde zusehen'],
      stage: 'todo',
      due: 5,
      is: { who: 'newcomer' },
    },
    {
      title: ['A first task that can be finished in a day', 'Eine erste Aufgabe, die an einem Tag fertig wird'],
      stage: 'todo',
      due: 6,
      is: { who: 'mentor' },
    },
    {
      title: ['Talk on Friday: what was strange?', 'Gespräch am Freitag: Was war seltsam?'],
      stage: 'todo',
      due: 7,
      is: { who: 'mentor' },
    },
  ],
  views: [
    { type: 'LIST', name: ['List', 'Liste'] },
    { type: 'KANBAN', name: ['Who does what', 'Wer macht was'], by: 'who' },
  ],
})

const timeOff = template({
  number: 10,
  name: ['Time off', 'Urlaub'],
  description: ['Who is away, and who stands in.', 'Wer weg ist, und wer vertritt.'],
  categories: ['people'],
  cover: 'calendar',
  color: 'blue',
  resourceType: 'database',
  iconClassNames: 'ti ti-beach',
  itemName: ['Absence', 'Abwesenheit'],
  itemNamePlural: ['Absences', 'Abwesenheiten'],
  fields: {
    days: { type: 'Date', name: ['Days', 'Tage'] },
    kind: {
      type: 'Categories',
      name: ['Kind', 'Art'],
      options: {
        holiday: { name: ['Holiday', 'Urlaub'], colorHex: '#34c77c' },
        course: { name: ['Course', 'Fortbildung'], colorHex: '#6e40e2' },
        family: { name: ['Family', 'Familie'], colorHex: '#fa8b1d' },
      },
    },
    standIn: { type: 'Textfield', name: ['Stands in', 'Vertretung'] },
    agreed: { type: 'Checkbox', name: ['Agreed', 'Genehmigt'] },
  },
  entries: [
    { title: ['Nora', 'Nora'], is: { days: [2, 6], kind: 'holiday', standIn: ['Idris', 'Idris'], agreed: true } },
    { title: ['Idris', 'Idris'], is: { days: [8, 9], kind: 'course', standIn: ['Grace', 'Grace'], agreed: true } },
    { title: ['Grace', 'Grace'], is: { days: [13, 20], kind: 'holiday', standIn: ['Nora', 'Nora'], agreed: false } },
    {
      title: ['Paul', 'Paul'],
      is: { days: -1, kind: 'family', standIn: ['Nobody needed', 'Nicht nötig'], agreed: true },
    },
    { title: ['Elena', 'Elena'], is: { days: [16, 17], kind: 'course', standIn: ['Paul', 'Paul'], agreed: false } },
  ],
  views: [
    { type: 'CALENDAR', name: ['Calendar', 'Kalender'] },
    { type: 'TABLE', name: ['Table', 'Tabelle'] },
  ],
  colorBy: 'kind',
})

const equipment = template({
  number: 11,
  name: ['Equipment', 'Ausstattung'],
  description: [
    'What you own, who has it, and until when it is under guarantee.',
    'Was euch gehört, wer es hat, und bis wann die Garantie läuft.',
  ],
  categories: ['people', 'finance'],
  cover: 'table',
  color: 'grey',
  resourceType: 'database',
  iconClassNames: 'ti ti-devices',
  itemName: ['Thing', 'Gerät'],
  itemNamePlural: ['Things', 'Geräte'],
  fields: {
    kind: {
      type: 'Categories',
      name: ['Kind', 'Art'],
      options: {
        computer: { name: ['Computer', 'Computer'], colorHex: '#007aff' },
        camera: { name: ['Camera', 'Kamera'], colorHex: '#6e40e2' },
        tool: { name: ['Tool', 'Werkzeug'], colorHex: '#fa8b1d' },
      },
    },
    place: { type: 'Textfield', name: ['Who has it', 'Wer hat es'] },
    price: { type: 'Number', name: ['Price', 'Preis'], format: 'euros' },
    guarantee: { type: 'Date', name: ['Guarantee until', 'Garantie bis'] },
    works: { type: 'Checkbox', name: ['Works', 'Funktioniert'] },
  },
  entries: [
    {
      title: ['Laptop 14"', 'Laptop 14"'],
      is: { kind: 'computer', place: ['Nora', 'Nora'], price: 1390, guarantee: 410, works: true },
    },
    {
      title: ['Laptop 16"', 'Laptop 16"'],
      is: { kind: 'computer', place: ['Idris', 'Idris'], price: 1980, guarantee: 180, works: true },
    },
    {
      title: ['Large screen', 'Großer Bildschirm'],
      is: { kind: 'computer', place: ['Meeting room', 'Besprechungsraum'], price: 640, guarantee: 60, works: true },
    },
    {
      title: ['Camera with two lenses', 'Kamera mit zwei Objektiven'],
      is: {
        kind: 'camera',
        place: ['Cupboard, top shelf', 'Schrank, oberstes Fach'],
        price: 2250,
        guarantee: 300,
        works: true,
      },
    },
    {
      title: ['Tripod', 'Stativ'],
      is: { kind: 'camera', place: ['Cupboard, top shelf', 'Schrank, oberstes Fach'], price: 180, works: false },
      notes: ['One leg slips. A new clamp costs 12 euros.', 'Ein Bein rutscht. Eine neue Klemme kostet 12 Euro.'],
    },
    {
      title: ['Cordless drill', 'Akkuschrauber'],
      is: { kind: 'tool', place: ['Workshop', 'Werkstatt'], price: 145, guarantee: 90, works: true },
    },
  ],
  views: [
    { type: 'TABLE', name: ['By kind', 'Nach Art'], by: 'kind' },
    { type: 'KANBAN', name: ['Board', 'Tafel'], by: 'kind', sum: 'price' },
  ],
})

const handbook = template({
  number: 12,
  name: ['Team handbook', 'Handbuch fürs Team'],
  description: [
    'How you work, written down once, as pages that everybody can improve.',
    'Wie ihr arbeitet, einmal aufgeschrieben, als Seiten, die alle verbessern können.',
  ],
  categories: ['people'],
  cover: 'list',
  color: 'purple',
  resourceType: 'database',
  iconClassNames: 'ti ti-book',
  itemName: ['Page', 'Seite'],
  itemNamePlural: ['Pages', 'Seiten'],
  fields: {
    chapter: {
      type: 'Categories',
      name: ['Chapter', 'Kapitel'],
      options: {
        day: { name: ['Every day', 'Jeden Tag'], colorHex: '#0089d1' },
        customers: { name: ['With customers', 'Mit Kunden'], colorHex: '#fa8b1d' },
        trouble: { name: ['When something breaks', 'Wenn etwas schiefgeht'], colorHex: '#ff2540' },
      },
    },
  },
  entries: [
    {
      title: ['When we meet', 'Wann wir uns treffen'],
      is: { chapter: 'day' },
      notes: [
        '<p>Monday at nine, for fifteen minutes. Everybody says what they need from others, not what they did.</p>',
        '<p>Montags um neun, eine Viertelstunde. Alle sagen, was sie von anderen brauchen, nicht was sie getan haben.</p>',
      ],
    },
    {
      title: ['How we write to each other', 'Wie wir einander schreiben'],
      is: { chapter: 'day' },
      notes: [
        '<ul><li>Questions go to the task, not into a chat</li><li>Nobody has to answer after six</li></ul>',
        '<ul><li>Fragen gehören zur Aufgabe, nicht in einen Chat</li><li>Nach sechs muss niemand antworten</li></ul>',
      ],
    },
    {
      title: ['The first call', 'Der erste Anruf'],
      is: { chapter: 'customers' },
      notes: [
        '<ol><li>Ask what they have tried</li><li>Say what it will cost, roughly</li><li>Write to them the same day</li></ol>',
        '<ol><li>Fragen, was sie schon versucht haben</li><li>Sagen, was es ungefähr kostet</li><li>Am selben Tag schreiben</li></ol>',
      ],
    },
    {
      title: ['Complaints', 'Beschwerden'],
      is: { chapter: 'customers' },
      notes: [
        '<p>Thank them first. Whoever picks up stays with it until it is solved.</p>',
        '<p>Erst danken. Wer abnimmt, bleibt dran, bis es gelöst ist.</p>',
      ],
    },
    {
      title: ['The website is down', 'Die Webseite ist weg'],
      is: { chapter: 'trouble' },
      notes: [
        '<ol><li>Call the host</li><li>Tell the others</li><li>Put a notice on the door</li></ol>',
        '<ol><li>Den Anbieter anrufen</li><li>Den anderen Bescheid geben</li><li>Einen Hinweis an die Tür hängen</li></ol>',
      ],
    },
  ],
  views: [
    { type: 'WIKI', name: ['Pages', 'Seiten'] },
    { type: 'TABLE', name: ['By chapter', 'Nach Kapitel'], by: 'chapter' },
  ],
})
// biome-ignore-end format: a record a row

export const people: readonly TemplateContent[] = [hiring, firstWeek, timeOff, equipment, handbook]
