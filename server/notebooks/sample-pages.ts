/** What stands in the sample notebook: what the studio has learned about paper. A tab before a line puts it one level deeper. */
type Words = readonly [english: string, german: string]

export const name: Words = ['Workshop notes', 'Werkstattnotizen']

/** Named in the texts by their keys. */
export const tasks: Readonly<Record<string, { title: Words; isDone?: true }>> = {
  send: { title: ['Send two origins to the printer', 'Zwei Herkünfte an die Druckerei schicken'], isDone: true },
  print: { title: ['Print test on kraft paper', 'Probedruck auf Kraftpapier'] },
}

interface SamplePage {
  title: Words
  /** Of the diary, so many days ago: its title is that day. */
  daysAgo?: number
  blocks: readonly Words[]
}
export const pages: readonly SamplePage[] = [
  {
    title: ['Kraft paper', 'Kraftpapier'],
    blocks: [
      ['**What works**', '**Was funktioniert**'],
      [
        '\tDark inks print true. Light ones need white beneath, see [[Colours by origin]]',
        '\tDunkle Farben drucken sauber. Helle brauchen Weiß darunter, siehe [[Farben nach Herkunft]]',
      ],
      ['\tLines from 0.3 mm, type from 7 pt #print', '\tLinien ab 0,3 mm, Schrift ab 7 pt #Druck'],
      ['\t\tThinner lines break up on the fibres', '\t\tDünnere Linien brechen an den Fasern'],
      ['\tHand stamps dry in under a minute', '\tHandstempel trocknen in weniger als einer Minute'],
      ['**Next test**', '**Nächster Test**'],
      ['\t{send}', '\t{send}'],
      ['\t{print}', '\t{print}'],
      [
        '\tAsk [[Printers and prices]] for **120 g** too',
        '\tBei [[Druckereien und Preise]] auch nach **120 g** fragen',
      ],
      ['**Open questions**', '**Offene Fragen**'],
      ['\tDoes oil from a dark roast show through?', '\tSchlägt das Öl dunkler Röstungen durch?'],
      ['\tSame stock for [[Gift boxes]]?', '\tDasselbe Papier für [[Geschenkboxen]]?'],
    ],
  },
  {
    title: ['Colours by origin', 'Farben nach Herkunft'],
    blocks: [
      [
        'Ethiopia is ^^apricot^^, Colombia green, Sumatra a deep blue',
        'Äthiopien ist ^^Aprikose^^, Kolumbien Grün, Sumatra ein tiefes Blau',
      ],
      ['The same colour on label, shelf and menu', 'Dieselbe Farbe auf Etikett, Regal und Karte'],
    ],
  },
  {
    title: ['Printers and prices', 'Druckereien und Preise'],
    blocks: [
      ['Lindgren keeps [[Kraft paper]] in stock', 'Lindgren hat [[Kraftpapier]] auf Lager'],
      [
        '|Pieces|Price|\n|---|---|\n|1,000|€ 0.21|\n|5,000|€ 0.14|',
        '|Stück|Preis|\n|---|---|\n|1.000|0,21 €|\n|5.000|0,14 €|',
      ],
    ],
  },
  {
    title: ['Labels', 'Etiketten'],
    blocks: [
      ['Decisions', 'Entscheidungen'],
      ['\tPaper stays [[Kraft paper]], uncoated', '\tEs bleibt bei [[Kraftpapier]], ungestrichen'],
      ['\t\tWhite only for gift boxes', '\t\tWeiß nur für Geschenkboxen'],
    ],
  },
  {
    title: ['Gift boxes', 'Geschenkboxen'],
    blocks: [
      ['Materials', 'Material'],
      ['\tSleeve of kraft paper over a white box', '\tManschette aus Kraftpapier über einer weißen Box'],
    ],
  },
  {
    title: ['print', 'Druck'],
    blocks: [['Proofs by noon come back the same day', 'Andrucke bis mittags kommen am selben Tag zurück']],
  },
  {
    title: ['Menu boards', 'Menütafeln'],
    blocks: [
      ['Try kraft paper on a roll for the daily menu', 'Kraftpapier von der Rolle für die Tageskarte ausprobieren'],
    ],
  },
  {
    title: ['', ''],
    daysAgo: 6,
    blocks: [['Samples of [[Kraft paper]] arrive on Friday', 'Muster von [[Kraftpapier]] kommen am Freitag']],
  },
]
