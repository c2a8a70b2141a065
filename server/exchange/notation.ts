/** Files are written and read as the person would who asks. */
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import type { Notation } from '#shared/exchange/write-values'
import { dateFormats, timeFormats } from '#shared/formats/dates'
import { decimalFormats } from '#shared/formats/numbers'

export function notationOf({ timezone, settings }: User, asked?: string): Notation {
  const dateFormat = asked
    ? Object.values(dateFormats).find(format => format === asked)
    : (settings?.dateFormat ?? dateFormats.ISO)
  if (!dateFormat)
    throw new TavrikError('API_VALIDATION_FAILED', `dateFormat is none of ${Object.values(dateFormats).join(', ')}`)
  const hasDecimalComma = settings?.decimalFormat === decimalFormats.DECIMAL_COMMA
  return { dateFormat, timeFormat: settings?.timeFormat ?? timeFormats.CLOCK_24, timezone, hasDecimalComma }
}

const english = {
  yes: 'Yes',
  no: 'No',
  checklists: 'Checklists',
  comments: 'Comments',
  repeats: 'Repeats',
  archived: 'Archived',
  untitled: 'Untitled',
  inbox: 'Inbox',
  importedList: 'Imported list',
  importedLists: 'Imported lists',
  column: (number: number) => `Column ${number}`,
  isEmpty: 'The file has no rows.',
  wrongQuotes: (row: number) =>
    `A quotation mark in row ${row} is out of place, or never closed. Try another delimiter.`,
  tooLarge: ({ rows, columns, cells }: Record<'rows' | 'columns' | 'cells', number>) =>
    `One import takes at most ${rows} rows, ${columns} columns and ${cells} cells. Split the file.`,
  tooManyTasks: ({ rows, lists }: Record<'rows' | 'lists', number>) =>
    `One import takes at most ${lists} lists and ${rows} tasks. Choose fewer lists.`,
  tooLongToPrint: 'This is too much for one PDF. Narrow it down with a filter, or export it as CSV.',
  sharedLists: 'Shared with me',
  serviceSilent: (service: string) => `${service} does not answer. Nothing has been imported. Try again later.`,
  serviceRefuses: (service: string) =>
    `${service} does not accept this connection any more. Close this, begin again, and allow the access once more.`,
  serviceLacks: (service: string) => `${service} does not have this any more.`,
  serviceUnreadable: (service: string) => `The answer of ${service} can't be read. Nothing has been imported.`,
}
const german: typeof english = {
  yes: 'Ja',
  no: 'Nein',
  checklists: 'Checklisten',
  comments: 'Kommentare',
  repeats: 'Wiederholung',
  archived: 'Archiviert',
  untitled: 'Ohne Titel',
  inbox: 'Eingang',
  importedList: 'Importierte Liste',
  importedLists: 'Importierte Listen',
  column: number => `Spalte ${number}`,
  isEmpty: 'Die Datei hat keine Zeilen.',
  wrongQuotes: row =>
    `Ein Anführungszeichen in Zeile ${row} steht falsch oder wird nie geschlossen. Vielleicht passt ein anderes Trennzeichen.`,
  tooLarge: ({ rows, columns, cells }) =>
    `Ein Import fasst höchstens ${rows} Zeilen, ${columns} Spalten und ${cells} Zellen. Bitte die Datei aufteilen.`,
  tooManyTasks: ({ rows, lists }) =>
    `Ein Import fasst höchstens ${lists} Listen und ${rows} Aufgaben. Bitte weniger Listen wählen.`,
  tooLongToPrint: 'Das ist zu viel für ein PDF. Bitte mit einem Filter eingrenzen oder als CSV exportieren.',
  sharedLists: 'Mit mir geteilt',
  serviceSilent: service =>
    `${service} antwortet nicht. Es wurde nichts importiert. Bitte später noch einmal versuchen.`,
  serviceRefuses: service =>
    `${service} nimmt diese Verbindung nicht mehr an. Bitte schließen, neu beginnen und den Zugriff noch einmal erlauben.`,
  serviceLacks: service => `Das gibt es bei ${service} nicht mehr.`,
  serviceUnreadable: service => `Die Antwort von ${service} ist nicht lesbar. Es wurde nichts importiert.`,
}
export type Words = typeof english
export const wordsFor = ({ settings }: User): Words => (settings?.language === 'de' ? german : english)
