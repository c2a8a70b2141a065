/** Fernhill Studio, four designers and their clients: what people find when they open the app for the first time. */
import type { Text } from './texts'

/** Days from today, so that the sample never grows old. */
type Day = number
export type Colleague = 'me' | 'jonas' | 'amira' | 'tomasz'

// biome-ignore format: a record a row
export const studio = {
  client: ['Kestrel Coffee', 'Kestrel Kaffee'],
  clientDescription: ['Roastery with six shops. New look by spring, new café by the harbour.', 'Rösterei mit sechs Läden. Neuer Auftritt im Frühling, neues Café am Hafen.'],
  studio: ['Studio', 'Studio'],
} satisfies Record<string, Text>

export const stages = {
  todo: ['To do', 'Offen'],
  doing: ['In progress', 'In Arbeit'],
  review: ['In review', 'In Prüfung'],
  done: ['Done', 'Erledigt'],
} satisfies Record<string, Text>
export type Stage = keyof typeof stages

// biome-ignore format: a record a row
export const phases = {
  discovery: { name: ['Discovery', 'Recherche'], colorHex: '#43bfff' },
  identity: { name: ['Identity', 'Erscheinungsbild'], colorHex: '#6e40e2' },
  packaging: { name: ['Packaging', 'Verpackung'], colorHex: '#fb7125' },
  launch: { name: ['Launch', 'Start'], colorHex: '#a7d43d' },
} satisfies Record<string, { name: Text; colorHex: string }>

// biome-ignore format: a record a row
export const kinds = {
  research: { name: ['Research', 'Recherche'], colorHex: '#439ba1' },
  design: { name: ['Design', 'Gestaltung'], colorHex: '#6e40e2' },
  print: { name: ['Print', 'Druck'], colorHex: '#fa8b1d' },
  photo: { name: ['Photo', 'Foto'], colorHex: '#ed008a' },
  web: { name: ['Web', 'Web'], colorHex: '#007aff' },
  event: { name: ['Event', 'Veranstaltung'], colorHex: '#ffb900' },
} satisfies Record<string, { name: Text; colorHex: string }>

export interface Task {
  title: Text
  stage: Stage
  owners: readonly Colleague[]
  due: Day
  /** On the due day; without it the whole day is meant. */
  time?: string
  phase: keyof typeof phases
  kind: keyof typeof kinds
  budget: number
  hours: number
  approved?: true
  supplier?: number
  notes?: Text
  link?: string
  steps?: readonly { text: Text; checked: boolean }[]
  subtasks?: readonly Text[]
  /** The tasks before it, by their place in this list. */
  waitsFor?: readonly number[]
  hasPictures?: true
}

// biome-ignore format: a record a row
export const rebrand: { name: Text; description: Text; tasks: readonly Task[] } = {
  name: ['Rebrand', 'Neuer Auftritt'],
  description: ['Everything from the first interview to the tasting evening.', 'Alles vom ersten Interview bis zum Verkostungsabend.'],
  tasks: [
    { title: ['Kick-off workshop with the roastery', 'Auftakt mit der Rösterei'], stage: 'done', owners: ['me'], due: -28, phase: 'discovery', kind: 'research', budget: 1200, hours: 16, approved: true },
    { title: ['Shelf audit in six shops', 'Regale in sechs Läden ansehen'], stage: 'done', owners: ['amira'], due: -22, phase: 'discovery', kind: 'research', budget: 900, hours: 12, approved: true },
    { title: ['Interviews with regulars', 'Gespräche mit Stammgästen'], stage: 'done', owners: ['tomasz'], due: -20, phase: 'discovery', kind: 'research', budget: 1450, hours: 18, approved: true },
    { title: ['Wordmark, round three', 'Wortmarke, dritte Runde'], stage: 'review', owners: ['jonas'], due: -1, phase: 'identity', kind: 'design', budget: 3400, hours: 42, notes: ['The client likes the tall K. Try it with a shorter leg.', 'Das hohe K gefällt. Bitte noch einmal mit kürzerem Bein.'] },
    { title: ['Colour system for eight origins', 'Farben für acht Herkünfte'], stage: 'doing', owners: ['amira'], due: 0, phase: 'identity', kind: 'design', budget: 2100, hours: 26 },
    { title: ['Typeface licence for print and web', 'Schriftlizenz für Druck und Web'], stage: 'todo', owners: ['me'], due: 1, phase: 'identity', kind: 'design', budget: 780, hours: 2, link: 'https://example.org/typefaces' },
    { title: ['Bird illustrations, second set', 'Vogelzeichnungen, zweite Reihe'], stage: 'doing', owners: ['tomasz'], due: 5, phase: 'identity', kind: 'design', budget: 2600, hours: 34 },
    {
      title: ['Brand guide, first draft', 'Gestaltungsrichtlinien, erster Entwurf'], stage: 'todo', owners: ['jonas'], due: 12, phase: 'identity', kind: 'design', budget: 1900, hours: 24, waitsFor: [3, 4],
      subtasks: [['Wordmark: space and smallest size', 'Wortmarke: Abstand und kleinste Größe'], ['Colours for print and screen', 'Farben für Druck und Bildschirm'], ['Tone of voice, with examples', 'Ton der Texte, mit Beispielen']],
    },
    {
      title: ['Label system for 250 g bags', 'Etiketten für 250-g-Tüten'], stage: 'doing', owners: ['me', 'tomasz'], due: 0, time: '17:00', phase: 'packaging', kind: 'print', budget: 4800, hours: 56, supplier: 0, waitsFor: [3], hasPictures: true,
      notes: ['One label for all eight origins. The origin sets the colour, the bird sets the roast. Works on kraft and on white.', 'Ein Etikett für alle acht Herkünfte. Die Herkunft gibt die Farbe vor, der Vogel die Röstung. Geht auf Kraftpapier und auf Weiß.'],
      steps: [
        { text: ['Grid for front and side panel', 'Raster für Vorder- und Seitenfläche'], checked: true },
        { text: ['Eight origin colours on kraft and white', 'Acht Farben auf Kraftpapier und Weiß'], checked: true },
        { text: ['Roast date field for the hand stamp', 'Feld für den Stempel mit dem Röstdatum'], checked: true },
        { text: ['Barcode and legal text', 'Strichcode und Pflichtangaben'], checked: false },
        { text: ['Proof to Kestrel', 'Probedruck an Kestrel'], checked: false },
      ],
    },
    { title: ['Dieline for the gift box', 'Stanzform für die Geschenkbox'], stage: 'todo', owners: ['amira'], due: 7, phase: 'packaging', kind: 'print', budget: 1250, hours: 14, supplier: 0 },
    { title: ['Print test on kraft paper', 'Probedruck auf Kraftpapier'], stage: 'todo', owners: ['tomasz'], due: 8, phase: 'packaging', kind: 'print', budget: 640, hours: 6, supplier: 1, waitsFor: [8] },
    { title: ['Photo shoot of the first run', 'Fotos der ersten Auflage'], stage: 'todo', owners: ['me', 'jonas'], due: 21, phase: 'packaging', kind: 'photo', budget: 2200, hours: 16, supplier: 2, waitsFor: [10] },
    { title: ['Window graphics, Harbour Street', 'Fenstergrafik am Hafen'], stage: 'todo', owners: ['jonas'], due: 26, phase: 'launch', kind: 'print', budget: 1800, hours: 20, supplier: 3 },
    { title: ['Teaser page', 'Vorschauseite'], stage: 'todo', owners: ['amira'], due: 28, phase: 'launch', kind: 'web', budget: 1600, hours: 22 },
    { title: ['Tasting evening, invitation', 'Einladung zum Verkostungsabend'], stage: 'todo', owners: ['me'], due: 33, phase: 'launch', kind: 'event', budget: 420, hours: 5 },
  ],
}

// biome-ignore format: a record a row
export const parts = {
  rooms: { name: ['Rooms', 'Räume'], colorHex: '#007aff' },
  interior: { name: ['Interior', 'Einrichtung'], colorHex: '#6e40e2' },
  opening: { name: ['Opening', 'Eröffnung'], colorHex: '#fb7125' },
} satisfies Record<string, { name: Text; colorHex: string }>

export interface Step {
  title: Text
  part: keyof typeof parts
  hours: number
  stage: Stage
  owners: readonly Colleague[]
  from: Day
  to: Day
  waitsFor?: readonly number[]
  isMilestone?: true
}

// biome-ignore format: a record a row
export const cafe: { name: Text; description: Text; steps: readonly Step[] } = {
  name: ['Harbour Street café', 'Café am Hafen'],
  description: ['From the lease to the first cup.', 'Vom Mietvertrag bis zur ersten Tasse.'],
  steps: [
    { title: ['Lease signed', 'Mietvertrag unterschrieben'], part: 'rooms', hours: 0, stage: 'done', owners: ['me'], from: -30, to: -30, isMilestone: true },
    { title: ['Measure the rooms', 'Räume ausmessen'], part: 'rooms', hours: 12, stage: 'done', owners: ['tomasz'], from: -26, to: -24, waitsFor: [0] },
    { title: ['Floor plan with the builder', 'Grundriss mit dem Bauleiter'], part: 'rooms', hours: 40, stage: 'doing', owners: ['me', 'tomasz'], from: -4, to: 2, waitsFor: [1] },
    { title: ['Counter and shelves', 'Theke und Regale'], part: 'interior', hours: 56, stage: 'todo', owners: ['tomasz'], from: 3, to: 14, waitsFor: [2] },
    { title: ['Menu boards', 'Tafeln für die Karte'], part: 'interior', hours: 30, stage: 'doing', owners: ['jonas'], from: -1, to: 6 },
    { title: ['Permit for the sign outside', 'Genehmigung für das Schild'], part: 'rooms', hours: 6, stage: 'review', owners: ['amira'], from: -10, to: 4 },
    { title: ['Crockery with the new mark', 'Geschirr mit der neuen Marke'], part: 'interior', hours: 24, stage: 'todo', owners: ['amira'], from: 5, to: 15 },
    { title: ['Espresso machine arrives', 'Espressomaschine kommt'], part: 'interior', hours: 3, stage: 'todo', owners: ['me'], from: 15, to: 15, waitsFor: [3] },
    { title: ['Evening for the neighbours', 'Abend für die Nachbarschaft'], part: 'opening', hours: 10, stage: 'todo', owners: ['jonas', 'amira'], from: 19, to: 19, waitsFor: [6, 7] },
    { title: ['Opening day', 'Eröffnung'], part: 'opening', hours: 8, stage: 'todo', owners: ['me'], from: 21, to: 21, waitsFor: [8], isMilestone: true },
  ],
}

export interface Supplier {
  name: Text
  kind: keyof typeof kinds
  link: string
  rate: number
  contract: boolean
  notes: Text
}
// biome-ignore format: a record a row
export const suppliers: { name: Text; itemName: Text; itemNamePlural: Text; records: readonly Supplier[] } = {
  name: ['Suppliers', 'Lieferanten'],
  itemName: ['Supplier', 'Lieferant'],
  itemNamePlural: ['Suppliers', 'Lieferanten'],
  records: [
    { name: ['Fold & Sons', 'Falz & Söhne'], kind: 'print', link: 'https://example.org/fold', rate: 64, contract: true, notes: ['Boxes and labels. Proofs within two days.', 'Schachteln und Etiketten. Probedruck in zwei Tagen.'] },
    { name: ['Inkwell Press', 'Druckerei Tintenfass'], kind: 'print', link: 'https://example.org/inkwell', rate: 58, contract: true, notes: ['Best on rough paper.', 'Am besten auf rauem Papier.'] },
    { name: ['Northlight Photography', 'Nordlicht Fotografie'], kind: 'photo', link: 'https://example.org/northlight', rate: 95, contract: false, notes: ['Brings her own tables and lamps.', 'Bringt Tische und Lampen mit.'] },
    { name: ['Signs by Okoro', 'Schilder Okoro'], kind: 'print', link: 'https://example.org/okoro', rate: 72, contract: false, notes: ['Paints by hand, too.', 'Malt auch von Hand.'] },
    { name: ['Small Kiln', 'Kleiner Brennofen'], kind: 'design', link: 'https://example.org/kiln', rate: 49, contract: false, notes: ['Cups from 50 pieces.', 'Tassen ab 50 Stück.'] },
  ],
}

// biome-ignore format: a record a row
export const topics = {
  kestrel: { name: ['Kestrel, weekly', 'Kestrel, wöchentlich'], colorHex: '#fb7125' },
  printing: { name: ['Printing', 'Druck'], colorHex: '#0089d1' },
  work: { name: ['How we work', 'So arbeiten wir'], colorHex: '#34c77c' },
} satisfies Record<string, { name: Text; colorHex: string }>

// biome-ignore format: a record a row
export const notes: { name: Text; start: Text; records: readonly { title: Text; day: Day; topic: keyof typeof topics; text: Text; isMarkdown?: true }[] } = {
  name: ['Meeting notes', 'Protokolle'],
  start: ['What we decided, and why. Each meeting has a page of its own.\n\n- New here? Begin with **How we work**.\n- What is still open belongs to its task, not to these pages.', 'Was wir beschlossen haben, und warum. Jede Besprechung hat ihre eigene Seite.\n\n- Neu hier? Fang mit **So arbeiten wir** an.\n- Was noch offen ist, gehört zu seiner Aufgabe, nicht auf diese Seiten.'],
  records: [
    { title: ['Kick-off with Kestrel', 'Auftakt mit Kestrel'], day: -28, topic: 'kestrel', text: ['<p>They want to be known for the people who grow the coffee, not for the machine that roasts it.</p>', '<p>Sie möchten für die Menschen bekannt sein, die den Kaffee anbauen, nicht für die Maschine, die ihn röstet.</p>'] },
    { title: ['What the regulars say', 'Was die Stammgäste sagen'], day: -19, topic: 'kestrel', text: ['<p>Most of them buy by colour.</p><ul><li>Nobody reads the back</li><li>Everybody asks for the roast date</li></ul>', '<p>Die meisten kaufen nach Farbe.</p><ul><li>Die Rückseite liest niemand</li><li>Nach dem Röstdatum fragen alle</li></ul>'] },
    { title: ['Wordmark review', 'Besprechung der Wortmarke'], day: -2, topic: 'kestrel', text: ['<p>Round three goes to the client tomorrow. <strong>Open:</strong> how it looks on a cup.</p>', '<p>Die dritte Runde geht morgen an den Kunden. <strong>Offen:</strong> wie sie auf einer Tasse aussieht.</p>'] },
    { title: ['Labels to order', 'Etiketten bestellen'], day: -1, topic: 'printing', isMarkdown: true, text: ['Kraft paper wins: the colours stay warm, and the bird needs no white behind it.\n\n| Origin | Colour | Labels |\n| --- | --- | ---: |\n| Huila | Coral | 2,400 |\n| Sidama | Indigo | 1,800 |\n| Antigua | Moss | 1,200 |\n\n1. Proof on kraft paper, *with the small bird*\n2. Final files to Inkwell Press\n\nOn screens the coral is `#fb7125`.', 'Kraftpapier gewinnt: Die Farben bleiben warm, und der Vogel braucht kein Weiß hinter sich.\n\n| Herkunft | Farbe | Etiketten |\n| --- | --- | ---: |\n| Huila | Koralle | 2.400 |\n| Sidama | Indigo | 1.800 |\n| Antigua | Moos | 1.200 |\n\n1. Probedruck auf Kraftpapier, *mit dem kleinen Vogel*\n2. Fertige Dateien an die Druckerei Tintenfass\n\nAm Bildschirm ist Koralle `#fb7125`.'] },
    { title: ['Printers and prices', 'Druckereien und Preise'], day: -12, topic: 'printing', text: ['<p>Fold & Sons is quick, Inkwell Press is better on rough paper.</p><p>Both need the files <strong>two days</strong> before the press runs.</p>', '<p>Falz & Söhne ist schnell, die Druckerei Tintenfass besser auf rauem Papier.</p><p>Beide brauchen die Dateien <strong>zwei Tage</strong> vor dem Druck.</p>'] },
    { title: ['Naming files', 'Dateien benennen'], day: -26, topic: 'work', isMarkdown: true, text: ['Client, thing, round: `kestrel-label-3`. Never *final*.', 'Kunde, Sache, Runde: `kestrel-etikett-3`. Niemals *final*.'] },
    { title: ['Showing drafts to clients', 'Entwürfe zeigen'], day: -25, topic: 'work', text: ['<ol><li>Two drafts, never three</li><li>Say what each one gives up</li><li>Ask for a choice, not for an opinion</li></ol>', '<ol><li>Zwei Entwürfe, nie drei</li><li>Sagen, worauf jeder verzichtet</li><li>Nach einer Wahl fragen, nicht nach einer Meinung</li></ol>'] },
    { title: ['Fridays', 'Freitage'], day: -24, topic: 'work', text: ['<p>Nobody meets on Fridays. Whoever needs quiet has it then.</p>', '<p>Freitags gibt es keine Termine. Wer Ruhe braucht, hat sie dann.</p>'] },
  ],
}
