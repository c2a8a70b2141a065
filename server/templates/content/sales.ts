import { type TemplateContent, template } from '../template-content'

// biome-ignore-start format: a record a row
const editorialCalendar = template({
  number: 5,
  name: ['Editorial calendar', 'Redaktionsplan'],
  description: [
    'Posts and newsletters by day and channel, from the idea to the last word.',
    'Beiträge und Newsletter nach Tag und Kanal, von der Idee bis zum letzten Wort.',
  ],
  categories: ['sales'],
  cover: 'calendar',
  color: 'pink',
  resourceType: 'database',
  iconClassNames: 'ti ti-calendar-event',
  itemName: ['Post', 'Beitrag'],
  itemNamePlural: ['Posts', 'Beiträge'],
  fields: {
    day: { type: 'Date', name: ['Appears', 'Erscheint'] },
    channel: {
      type: 'Categories',
      name: ['Channel', 'Kanal'],
      options: {
        blog: { name: ['Blog', 'Blog'], colorHex: '#007aff' },
        newsletter: { name: ['Newsletter', 'Newsletter'], colorHex: '#fa8b1d' },
        pictures: { name: ['Pictures', 'Bilder'], colorHex: '#ed008a' },
        talk: { name: ['Talk', 'Vortrag'], colorHex: '#34c77c' },
      },
    },
    state: {
      type: 'Categories',
      name: ['State', 'Stand'],
      options: {
        idea: { name: ['Idea', 'Idee'], colorHex: '#7f7f7f' },
        draft: { name: ['Draft', 'Entwurf'], colorHex: '#ffb900' },
        checked: { name: ['Checked', 'Geprüft'], colorHex: '#6e40e2' },
        out: { name: ['Published', 'Erschienen'], colorHex: '#3ba744' },
      },
    },
  },
  entries: [
    {
      title: ['How we choose our suppliers', 'Wie wir unsere Lieferanten wählen'],
      is: { day: -6, channel: 'blog', state: 'out' },
    },
    {
      title: ['Five questions to our founder', 'Fünf Fragen an unsere Gründerin'],
      is: { day: -2, channel: 'newsletter', state: 'out' },
    },
    {
      title: ['A morning in the workshop', 'Ein Morgen in der Werkstatt'],
      is: { day: 1, channel: 'pictures', state: 'checked' },
      notes: [
        'Six pictures, no text in them. The first one shows hands.',
        'Sechs Bilder ohne Text. Das erste zeigt Hände.',
      ],
    },
    {
      title: ['What our customers taught us', 'Was unsere Kunden uns beigebracht haben'],
      is: { day: 4, channel: 'blog', state: 'draft' },
      notes: [
        'Three customers, one paragraph each. Ask before you name them.',
        'Drei Kunden, je ein Absatz. Vor dem Nennen fragen.',
      ],
    },
    { title: ['Spring letter', 'Frühlingsbrief'], is: { day: 8, channel: 'newsletter', state: 'draft' } },
    { title: ['Trade fair, our table', 'Messe, unser Tisch'], is: { day: [10, 12], channel: 'talk', state: 'idea' } },
    { title: ['Before and after', 'Vorher und nachher'], is: { day: 13, channel: 'pictures', state: 'idea' } },
    {
      title: ['Mistakes that we do not make twice', 'Fehler, die wir nicht zweimal machen'],
      is: { day: 18, channel: 'blog', state: 'idea' },
    },
  ],
  views: [
    { type: 'CALENDAR', name: ['Calendar', 'Kalender'] },
    { type: 'KANBAN', name: ['By state', 'Nach Stand'], by: 'state' },
    { type: 'TABLE', name: ['Table', 'Tabelle'] },
  ],
  colorBy: 'channel',
})

const pipeline = template({
  number: 6,
  name: ['Sales pipeline', 'Verkaufschancen'],
  description: [
    'Leads by stage, with their value and the next step.',
    'Interessenten nach Stufe, mit ihrem Wert und dem nächsten Schritt.',
  ],
  categories: ['sales', 'finance'],
  cover: 'chart',
  color: 'green',
  resourceType: 'database',
  iconClassNames: 'ti ti-filter-dollar',
  itemName: ['Lead', 'Interessent'],
  itemNamePlural: ['Leads', 'Interessenten'],
  fields: {
    stage: {
      type: 'Categories',
      name: ['Stage', 'Stufe'],
      options: {
        contact: { name: ['First contact', 'Erster Kontakt'], colorHex: '#43bfff' },
        need: { name: ['Need is clear', 'Bedarf geklärt'], colorHex: '#0089d1' },
        offer: { name: ['Offer sent', 'Angebot verschickt'], colorHex: '#fa8b1d' },
        won: { name: ['Won', 'Gewonnen'], colorHex: '#3ba744' },
        lost: { name: ['Lost', 'Verloren'], colorHex: '#7f7f7f' },
      },
    },
    value: { type: 'Number', name: ['Value', 'Wert'], format: 'euros' },
    next: { type: 'Date', name: ['Next step', 'Nächster Schritt'] },
    website: { type: 'Link', name: ['Website', 'Webseite'] },
  },
  entries: [
    {
      title: ['Otter & Oak, new shop signs', 'Otter & Eiche, neue Ladenschilder'],
      is: { stage: 'offer', value: 8400, next: 2, website: 'https://example.org/otter' },
      notes: [
        'Ana decides, her brother pays. Call on Tuesdays.',
        'Ana entscheidet, ihr Bruder zahlt. Dienstags anrufen.',
      ],
    },
    {
      title: ['Lighthouse Clinic, waiting room', 'Praxis am Leuchtturm, Wartezimmer'],
      is: { stage: 'need', value: 12500, next: 1 },
    },
    { title: ['Small Kiln, catalogue', 'Kleiner Brennofen, Katalog'], is: { stage: 'contact', value: 3200, next: 5 } },
    {
      title: ['City library, children’s corner', 'Stadtbücherei, Kinderecke'],
      is: { stage: 'need', value: 9800, next: 8 },
    },
    { title: ['Harbour Rowing Club, boat names', 'Ruderclub am Hafen, Bootsnamen'], is: { stage: 'won', value: 1900 } },
    {
      title: ['Night bakery, delivery vans', 'Nachtbäckerei, Lieferwagen'],
      is: { stage: 'offer', value: 6700, next: 3 },
    },
    {
      title: ['Fern & Moss, garden maps', 'Farn & Moos, Gartenpläne'],
      is: { stage: 'lost', value: 2400 },
      notes: ['Too dear for this year. Ask again in autumn.', 'Dieses Jahr zu teuer. Im Herbst wieder fragen.'],
    },
    {
      title: ['Two Bridges Hotel, room numbers', 'Hotel Zwei Brücken, Zimmernummern'],
      is: { stage: 'contact', value: 5600, next: 4 },
    },
  ],
  views: [
    { type: 'KANBAN', name: ['Board', 'Tafel'], by: 'stage', sum: 'value' },
    { type: 'TABLE', name: ['Table', 'Tabelle'] },
    { type: 'CALENDAR', name: ['Next steps', 'Nächste Schritte'] },
  ],
  colorBy: 'stage',
})

const customersAndOrders: TemplateContent = {
  number: 7,
  name: ['Customers and orders', 'Kunden und Aufträge'],
  description: [
    'Two lists that know each other: who buys from you, and what you owe them.',
    'Zwei Listen, die sich kennen: wer bei euch kauft, und was ihr noch liefern müsst.',
  ],
  categories: ['sales'],
  cover: 'table',
  color: 'ocean',
  lists: [
    {
      name: ['Customers', 'Kunden'],
      resourceType: 'database',
      iconClassNames: 'ti ti-address-book',
      itemName: ['Customer', 'Kunde'],
      itemNamePlural: ['Customers', 'Kunden'],
      fields: {
        kind: {
          type: 'Categories',
          name: ['Kind', 'Art'],
          options: {
            shop: { name: ['Shop', 'Laden'], colorHex: '#fa8b1d' },
            office: { name: ['Office', 'Büro'], colorHex: '#007aff' },
            person: { name: ['Private', 'Privat'], colorHex: '#34c77c' },
          },
        },
        contact: { type: 'Textfield', name: ['Contact', 'Ansprechpartner'] },
        website: { type: 'Link', name: ['Website', 'Webseite'] },
      },
      entries: [
        {
          title: ['Corner Books', 'Bücher an der Ecke'],
          is: {
            kind: 'shop',
            contact: ['Ines, mornings only', 'Ines, nur vormittags'],
            website: 'https://example.org/books',
          },
        },
        {
          title: ['Baker & Partner', 'Becker & Partner'],
          is: { kind: 'office', contact: ['Mr Baker', 'Herr Becker'] },
        },
        { title: ['Lena Fields', 'Lena Felder'], is: { kind: 'person', contact: ['By e-mail', 'Per E-Mail'] } },
        {
          title: ['The Green Bicycle', 'Das grüne Fahrrad'],
          is: {
            kind: 'shop',
            contact: ['Sami, in the workshop', 'Sami, in der Werkstatt'],
            website: 'https://example.org/bicycle',
          },
        },
      ],
      views: [
        { type: 'TABLE', name: ['Table', 'Tabelle'] },
        { type: 'KANBAN', name: ['By kind', 'Nach Art'], by: 'kind' },
      ],
    },
    {
      name: ['Orders', 'Aufträge'],
      resourceType: 'database',
      iconClassNames: 'ti ti-package',
      itemName: ['Order', 'Auftrag'],
      itemNamePlural: ['Orders', 'Aufträge'],
      fields: {
        customer: { type: 'References', name: ['Customer', 'Kunde'], to: 'before' },
        state: {
          type: 'Categories',
          name: ['State', 'Stand'],
          options: {
            ordered: { name: ['Ordered', 'Bestellt'], colorHex: '#0089d1' },
            made: { name: ['In work', 'In Arbeit'], colorHex: '#92278f' },
            sent: { name: ['Sent', 'Verschickt'], colorHex: '#ffb900' },
            paid: { name: ['Paid', 'Bezahlt'], colorHex: '#3ba744' },
          },
        },
        amount: { type: 'Number', name: ['Amount', 'Betrag'], format: 'euros' },
        promised: { type: 'Date', name: ['Promised for', 'Zugesagt für'] },
      },
      entries: [
        {
          title: ['Two shelves for the window', 'Zwei Regale fürs Fenster'],
          is: { customer: 0, state: 'made', amount: 680, promised: 6 },
        },
        {
          title: ['Meeting table, oak', 'Besprechungstisch, Eiche'],
          is: { customer: 1, state: 'ordered', amount: 2350, promised: 20 },
        },
        { title: ['Repair of a chair', 'Reparatur eines Stuhls'], is: { customer: 2, state: 'paid', amount: 75 } },
        {
          title: ['Bench for waiting customers', 'Bank für wartende Kunden'],
          is: { customer: 3, state: 'sent', amount: 540, promised: -1 },
        },
        {
          title: ['Sign above the door', 'Schild über der Tür'],
          is: { customer: 3, state: 'ordered', amount: 310, promised: 12 },
        },
      ],
      views: [
        { type: 'KANBAN', name: ['Board', 'Tafel'], by: 'state', sum: 'amount' },
        { type: 'TABLE', name: ['Table', 'Tabelle'] },
      ],
    },
  ],
}
// biome-ignore-end format: a record a row

export const sales: readonly TemplateContent[] = [editorialCalendar, pipeline, customersAndOrders]
