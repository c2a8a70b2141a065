import { type TemplateContent, template } from '../template-content'

// biome-ignore-start format: a record a row
const clientProject = template({
  number: 1,
  name: ['Client project', 'Kundenprojekt'],
  description: [
    'Phases, dates and a budget that adds itself up. Starts with nine tasks from kick-off to the last invoice.',
    'Phasen, Termine und ein Budget, das sich selbst zusammenzählt. Beginnt mit neun Aufgaben vom Auftakt bis zur letzten Rechnung.',
  ],
  categories: ['projects', 'sales'],
  cover: 'board',
  color: 'orange',
  resourceType: 'project',
  iconClassNames: 'ti ti-briefcase',
  fields: {
    phase: {
      type: 'Categories',
      name: ['Phase', 'Phase'],
      options: {
        client: { name: ['Client', 'Kunde'], colorHex: '#ffc600' },
        research: { name: ['Research', 'Recherche'], colorHex: '#43bfff' },
        design: { name: ['Design', 'Gestaltung'], colorHex: '#6e40e2' },
        delivery: { name: ['Delivery', 'Übergabe'], colorHex: '#34c77c' },
      },
    },
    budget: { type: 'Number', name: ['Budget', 'Budget'], format: 'euros' },
  },
  entries: [
    {
      title: ['Kick-off', 'Auftakt'],
      stage: 'done',
      due: -7,
      hours: 3,
      is: { phase: 'client', budget: 400 },
      notes: [
        'Who decides, who only has to know, and what would make this a success?',
        'Wer entscheidet, wer muss es nur wissen, und was wäre ein Erfolg?',
      ],
    },
    {
      title: ['Write the brief', 'Briefing schreiben'],
      stage: 'doing',
      due: [-4, 1],
      after: [0],
      hours: 6,
      is: { phase: 'client', budget: 600 },
      notes: [
        'One page. The client signs it before anybody draws.',
        'Eine Seite. Der Kunde gibt sie frei, bevor jemand zeichnet.',
      ],
    },
    {
      title: ['Look at competitors', 'Mitbewerber ansehen'],
      stage: 'doing',
      due: [-2, 3],
      hours: 9,
      is: { phase: 'research', budget: 900 },
    },
    {
      title: ['First sketches', 'Erste Entwürfe'],
      stage: 'todo',
      due: [4, 9],
      after: [1, 2],
      hours: 16,
      is: { phase: 'design', budget: 1500 },
    },
    {
      title: ['Present two directions', 'Zwei Richtungen zeigen'],
      stage: 'todo',
      due: 11,
      after: [3],
      hours: 8,
      is: { phase: 'design', budget: 800 },
      notes: [
        'Say what each one gives up, then ask for a choice.',
        'Sagen, worauf jede verzichtet, und dann nach einer Wahl fragen.',
      ],
    },
    {
      title: ['Collect feedback', 'Rückmeldungen sammeln'],
      stage: 'todo',
      due: [12, 15],
      after: [4],
      hours: 3,
      is: { phase: 'client', budget: 300 },
    },
    {
      title: ['Final artwork', 'Reinzeichnung'],
      stage: 'todo',
      due: [16, 24],
      after: [5],
      hours: 20,
      is: { phase: 'design', budget: 1800 },
    },
    {
      title: ['Hand over the files', 'Dateien übergeben'],
      stage: 'todo',
      due: 26,
      after: [6],
      hours: 4,
      is: { phase: 'delivery', budget: 450 },
      steps: [
        ['Print files', 'Druckdaten'],
        ['Web files', 'Dateien fürs Web'],
        ['Fonts and licences', 'Schriften und Lizenzen'],
      ],
    },
    {
      title: ['Send the last invoice', 'Schlussrechnung schicken'],
      stage: 'todo',
      due: 28,
      after: [7],
      hours: 1,
      is: { phase: 'delivery', budget: 150 },
    },
  ],
  views: [
    { type: 'KANBAN', name: ['Board', 'Tafel'], by: 'stage', sum: 'budget' },
    { type: 'TABLE', name: ['Table', 'Tabelle'] },
    { type: 'GANTT', name: ['Timeline', 'Zeitplan'] },
  ],
  colorBy: 'phase',
})

const launchPlan = template({
  number: 2,
  name: ['Launch plan', 'Markteinführung'],
  description: [
    'What waits for what, day by day, up to the launch and the week after it.',
    'Was auf was wartet, Tag für Tag, bis zum Start und der Woche danach.',
  ],
  categories: ['projects', 'sales'],
  cover: 'timeline',
  color: 'violet',
  resourceType: 'project',
  iconClassNames: 'ti ti-rocket',
  fields: {
    team: {
      type: 'Categories',
      name: ['Team', 'Team'],
      options: {
        product: { name: ['Product', 'Produkt'], colorHex: '#007aff' },
        marketing: { name: ['Marketing', 'Marketing'], colorHex: '#ed008a' },
        support: { name: ['Support', 'Kundendienst'], colorHex: '#34c77c' },
      },
    },
  },
  entries: [
    {
      title: ['Agree on the launch date', 'Termin festlegen'],
      stage: 'done',
      due: -3,
      hours: 2,
      is: { team: 'product' },
    },
    {
      title: ['Last round with test users', 'Letzte Runde mit Testkunden'],
      stage: 'doing',
      due: [-2, 5],
      after: [0],
      hours: 24,
      is: { team: 'product' },
    },
    {
      title: ['Product page', 'Produktseite'],
      stage: 'doing',
      due: [0, 8],
      after: [0],
      hours: 20,
      is: { team: 'marketing' },
      steps: [
        ['Text', 'Text'],
        ['Pictures', 'Bilder'],
        ['Prices', 'Preise'],
        ['Questions and answers', 'Fragen und Antworten'],
      ],
    },
    {
      title: ['Fix what the test users found', 'Beheben, was die Testkunden fanden'],
      stage: 'todo',
      due: [6, 13],
      after: [1],
      hours: 40,
      is: { team: 'product' },
    },
    { title: ['Help pages', 'Hilfeseiten'], stage: 'todo', due: [6, 12], hours: 16, is: { team: 'support' } },
    {
      title: ['Letter to existing customers', 'Brief an bestehende Kunden'],
      stage: 'todo',
      due: [9, 12],
      after: [2],
      hours: 5,
      is: { team: 'marketing' },
    },
    {
      title: ['Show the support team everything', 'Kundendienst einweisen'],
      stage: 'todo',
      due: 14,
      after: [4],
      hours: 4,
      is: { team: 'support' },
    },
    { title: ['Launch', 'Start'], stage: 'todo', due: 16, after: [3, 5, 6], is: { team: 'product' } },
    {
      title: ['Answer the first questions within an hour', 'Erste Fragen binnen einer Stunde beantworten'],
      stage: 'todo',
      due: [16, 20],
      after: [7],
      hours: 30,
      is: { team: 'support' },
    },
    {
      title: ['What went well, what did not', 'Was gut lief und was nicht'],
      stage: 'todo',
      due: 23,
      after: [8],
      hours: 2,
      is: { team: 'product' },
    },
  ],
  views: [
    { type: 'GANTT', name: ['Timeline', 'Zeitplan'] },
    { type: 'KANBAN', name: ['Board', 'Tafel'], by: 'stage' },
    { type: 'TABLE', name: ['By team', 'Nach Team'], by: 'team' },
  ],
  colorBy: 'team',
})

const event = template({
  number: 3,
  name: ['Event', 'Veranstaltung'],
  description: [
    'Venue, guests and programme, with the day itself hour by hour.',
    'Ort, Gäste und Programm, mit dem Tag selbst Stunde für Stunde.',
  ],
  categories: ['projects', 'people'],
  cover: 'timeline',
  color: 'red',
  resourceType: 'taskList',
  iconClassNames: 'ti ti-confetti',
  fields: {
    part: {
      type: 'Categories',
      name: ['Part', 'Bereich'],
      options: {
        venue: { name: ['Venue', 'Ort'], colorHex: '#0089d1' },
        guests: { name: ['Guests', 'Gäste'], colorHex: '#ed008a' },
        programme: { name: ['Programme', 'Programm'], colorHex: '#fa8b1d' },
      },
    },
    cost: { type: 'Number', name: ['Cost', 'Kosten'], format: 'euros' },
  },
  entries: [
    { title: ['Choose the date', 'Termin wählen'], stage: 'done', due: -10, is: { part: 'programme' } },
    { title: ['Visit three venues', 'Drei Orte ansehen'], stage: 'done', due: -5, is: { part: 'venue' } },
    {
      title: ['Book the venue', 'Ort buchen'],
      stage: 'doing',
      due: 2,
      is: { part: 'venue', cost: 1800 },
      notes: [
        'Ask for a quiet room beside the hall, and when the doors open for the set-up.',
        'Nach einem ruhigen Nebenraum fragen, und ab wann aufgebaut werden kann.',
      ],
    },
    { title: ['Write the guest list', 'Gästeliste schreiben'], stage: 'doing', due: 4, is: { part: 'guests' } },
    {
      title: ['Send the invitations', 'Einladungen verschicken'],
      stage: 'todo',
      due: 9,
      is: { part: 'guests', cost: 240 },
    },
    {
      title: ['Ask two speakers', 'Zwei Redner anfragen'],
      stage: 'todo',
      due: 10,
      is: { part: 'programme', cost: 900 },
    },
    {
      title: ['Order food and drinks', 'Essen und Getränke bestellen'],
      stage: 'todo',
      due: 21,
      is: { part: 'venue', cost: 1450 },
      steps: [
        ['Vegetarian', 'Vegetarisch'],
        ['Without nuts', 'Ohne Nüsse'],
        ['Coffee from the first minute', 'Kaffee ab der ersten Minute'],
      ],
    },
    {
      title: ['Plan of the day, hour by hour', 'Tagesplan, Stunde für Stunde'],
      stage: 'todo',
      due: 28,
      is: { part: 'programme' },
    },
    { title: ['The day itself', 'Der Tag selbst'], stage: 'todo', due: 35, is: { part: 'programme' } },
    { title: ['Thank everybody', 'Allen danken'], stage: 'todo', due: 37, is: { part: 'guests' } },
  ],
  views: [
    { type: 'LIST', name: ['List', 'Liste'] },
    { type: 'KANBAN', name: ['By part', 'Nach Bereich'], by: 'part', sum: 'cost' },
    { type: 'CALENDAR', name: ['Calendar', 'Kalender'] },
  ],
  colorBy: 'part',
})

const bugs = template({
  number: 4,
  name: ['Bugs and wishes', 'Fehler und Wünsche'],
  description: [
    'What people report, how bad it is, and what becomes of it.',
    'Was gemeldet wird, wie schlimm es ist, und was daraus wird.',
  ],
  categories: ['projects'],
  cover: 'board',
  color: 'sky',
  resourceType: 'database',
  iconClassNames: 'ti ti-bug',
  itemName: ['Report', 'Meldung'],
  itemNamePlural: ['Reports', 'Meldungen'],
  fields: {
    state: {
      type: 'Categories',
      name: ['State', 'Stand'],
      options: {
        fresh: { name: ['New', 'Neu'], colorHex: '#0089d1' },
        seen: { name: ['Confirmed', 'Bestätigt'], colorHex: '#ffb900' },
        work: { name: ['In work', 'In Arbeit'], colorHex: '#92278f' },
        fixed: { name: ['Fixed', 'Behoben'], colorHex: '#3ba744' },
        later: { name: ['Not now', 'Nicht jetzt'], colorHex: '#7f7f7f' },
      },
    },
    kind: {
      type: 'Categories',
      name: ['Kind', 'Art'],
      options: {
        stops: { name: ['Stops people', 'Hält auf'], colorHex: '#ff2540' },
        annoys: { name: ['Annoys', 'Stört'], colorHex: '#fa8b1d' },
        wish: { name: ['Wish', 'Wunsch'], colorHex: '#6e40e2' },
      },
    },
    reports: { type: 'Number', name: ['Reported by', 'Gemeldet von'], format: 'integer' },
    page: { type: 'Link', name: ['Where', 'Wo'] },
  },
  entries: [
    {
      title: ['Payment fails with a second address', 'Zahlung scheitert mit zweiter Adresse'],
      is: { state: 'work', kind: 'stops', reports: 14, page: 'https://example.org/checkout' },
      notes: [
        '1. Add a second address. 2. Choose it. 3. Pay. What happens: the page turns white.',
        '1. Zweite Adresse anlegen. 2. Auswählen. 3. Bezahlen. Was passiert: Die Seite wird weiß.',
      ],
    },
    {
      title: ['Search finds nothing with an accent', 'Suche findet nichts mit Akzent'],
      is: { state: 'seen', kind: 'annoys', reports: 6, page: 'https://example.org/search' },
    },
    { title: ['Dark colours at night', 'Dunkle Farben bei Nacht'], is: { state: 'later', kind: 'wish', reports: 9 } },
    { title: ['Receipts as one file', 'Belege als eine Datei'], is: { state: 'fresh', kind: 'wish', reports: 2 } },
    {
      title: ['Picture turns on its side', 'Bild liegt auf der Seite'],
      is: { state: 'fresh', kind: 'annoys', reports: 3, page: 'https://example.org/profile' },
    },
    {
      title: ['Signed out every morning', 'Jeden Morgen abgemeldet'],
      is: { state: 'fixed', kind: 'stops', reports: 21 },
    },
    {
      title: ['Dates in the wrong order', 'Daten in falscher Reihenfolge'],
      is: { state: 'seen', kind: 'annoys', reports: 4 },
    },
  ],
  views: [
    { type: 'KANBAN', name: ['Board', 'Tafel'], by: 'state' },
    { type: 'TABLE', name: ['By kind', 'Nach Art'], by: 'kind' },
  ],
})
// biome-ignore-end format: a record a row

export const projects: readonly TemplateContent[] = [clientProject, launchPlan, event, bugs]
