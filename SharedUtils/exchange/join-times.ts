import { untilEnd } from './cells'
import type { ReadColumn } from './read-column'

interface Column {
  name: string
  cells: string[]
}

const clock = /^\d\d?(?:(?::\d\d(?::00)?|h(?:\d\d)?)(?: ?[ap]m| ?uhr)?| uhr)$/i
/** How long something takes is written alike, so the name decides. */
const starts = new RegExp(
  `^(?:${[
    '(?:start |starting )?time|start|starts|from|begins?|beginning',
    '(?:start|anfangs)?(?:uhr)?zeit|beginn|anfang|von|ab',
    '(?:heure(?: de début| d.arrivée)?|horaire|début|de)',
    '(?:hora(?: de inicio| inicio)?|horario|inicio|desde|de)',
    '(?:ora(?: inizio| di inizio)?|orario|inizio|dalle)',
    '(?:hora de início|hora início|horário|início|das)',
    'время(?: начала)?|начало|с',
    '(?:開始)?(?:時間|時刻)|開始|시간|시작(?: ?시간)?|시각',
    '(?:aanvangs|begin|start)?tijd|aanvang|van',
    '(?:start)?tid|kl(?:ockan|okken|\\.)?|klokkesl[eæ]tt?|från|fra',
    'godz(?:ina|\\.)?|początek|čas|začátek|od|saat|başlangıç',
  ].join('|')})$`,
  'iu',
)
const ends = new RegExp(
  `^(?:${[
    'end(?:ing)? time|end|ends|to|until|finish',
    'end(?:uhr)?zeit|ende|bis',
    'heure de fin|fin|à',
    'hora(?: de)? fin|fin|hasta|a',
    'ora(?: di)? fine|fine|alle',
    'hora(?: do| de)? (?:fim|término)|fim|término|até|às',
    'время окончания|окончание|конец|до|по',
    '(?:終了|結束)(?:時間|時刻)?|(?:종료|끝)(?: ?시간)?',
    'eind(?:e|tijd)|tot|slut(?:tid)?|till?|koniec|konec|do|bitiş',
  ].join('|')})$`,
  'iu',
)

/** People like to read it between the two. */
const weekday =
  /^(?:(?:wochen)?tag|(?:week)?day|jour|día|giorno|dia(?: da semana)?|день(?: недели)?|曜日?|요일|星期|週|(?:week|vecko|uge)?dag|dzień|den|gün)$/iu

const holdsTimes = (column: Column | undefined, names: RegExp): column is Column =>
  !!column &&
  names.test(column.name.trim()) &&
  column.cells.some(cell => cell.trim()) &&
  column.cells.every(cell => !cell.trim() || clock.test(cell.trim()))

const findTimes = (columns: readonly Column[], row: number) => columns.map(({ cells }) => cells[row]?.trim() ?? '')

/**
 * Spreadsheets keep the time beside the day: "Date, Start, End". Calendars show one field, where each event would last all
 * day. Only what stands beside its day throughout is joined to it. `read` finds out what a column holds.
 */
export function joinTimes(columns: readonly Column[], read: (cells: string[]) => ReadColumn): Column[] {
  const joined: Column[] = []
  for (let place = 0; place < columns.length; place++) {
    const column = columns[place] as Column
    joined.push(column)
    const beside = columns[place + 1]
    const between = beside && weekday.test(beside.name.trim()) ? [beside] : []
    const [start, end] = columns.slice(place + 1 + between.length)
    if (!holdsTimes(start, starts)) continue
    const days = read(column.cells)
    if (days.type !== 'Date' || days.values.some(value => value?.hasTime || value?.endDate)) continue
    const times = holdsTimes(end, ends) ? [start, end] : [start]
    const cells = column.cells.map((day, row) => {
      const [from, to] = findTimes(times, row)
      return [day.trim(), from && ` ${from}`, to && untilEnd + to].join('')
    })
    const { type, values } = read(cells)
    const isWhole = values.every((value, row) => {
      const [from, to] = findTimes(times, row)
      return Boolean(value?.hasTime) === Boolean(from) && Boolean(value?.endDate) === Boolean(to)
    })
    if (type !== 'Date' || !isWhole) continue
    joined.splice(-1, 1, { name: column.name, cells }, ...between)
    place += between.length + times.length
  }
  return joined
}
