import 'temporal-polyfill/global'
import { range } from 'es-toolkit'
import { expect, test } from 'vitest'
import type { User } from '#contract/users'
import { aField } from '#shared/entries/testing'
import { findNotation, notationOf } from '#shared/exchange/find-notation'
import { readForField } from '#shared/exchange/read-for-field'
import { decimalFormats } from '#shared/formats/numbers'
import type { GeneralSettings } from '#shared/settings/settings'
import { readCsv } from './read-csv'

interface Country {
  settings: Pick<GeneralSettings, 'dateFormat' | 'decimalFormat' | 'language'>
  /** Of its files. */
  delimiters: readonly string[]
  betweenThousands: string
  currency: (amount: string) => string
  hasCents?: false
  /** A digit takes the place of each #. */
  phones: readonly string[]
}
const { DECIMAL_COMMA, DECIMAL_POINT } = decimalFormats
const countries: Readonly<Record<string, Country>> = {
  Germany: {
    settings: { dateFormat: 'DD.MM.YYYY', decimalFormat: DECIMAL_COMMA, language: 'de' },
    delimiters: [';', ','],
    betweenThousands: '.',
    currency: amount => `${amount} €`,
    phones: ['030 #######', '0176/########', '+49 171 #######'],
  },
  France: {
    settings: { dateFormat: 'DD/MM/YYYY', decimalFormat: DECIMAL_COMMA, language: 'fr' },
    delimiters: [';'],
    betweenThousands: '\u202f',
    currency: amount => `${amount} €`,
    phones: ['06.##.##.##.##', '01 ## ## ## ##'],
  },
  Switzerland: {
    settings: { dateFormat: 'DD.MM.YYYY', decimalFormat: DECIMAL_POINT, language: 'de' },
    delimiters: [';', ','],
    betweenThousands: '’',
    currency: amount => `CHF ${amount}`,
    phones: ['044 ### ## ##', '079/#######'],
  },
  'the US': {
    settings: { dateFormat: 'MM/DD/YYYY', decimalFormat: DECIMAL_POINT, language: 'en' },
    delimiters: [','],
    betweenThousands: ',',
    currency: amount => `$${amount}`,
    phones: ['555-###-####', '(212) 555-####', '212.555.####'],
  },
  Japan: {
    settings: { dateFormat: 'YYYY-MM-DD', decimalFormat: DECIMAL_POINT, language: 'ja' },
    delimiters: [','],
    betweenThousands: ',',
    currency: amount => `¥${amount}`,
    hasCents: false,
    phones: ['03-####-####', '090-####-####'],
  },
}

interface Cell {
  text: string
  /** Of a date or an amount. */
  value?: string | number
}
interface Column {
  kind: string
  cells: readonly Cell[]
}

function makeRandom(seed: number): (below: number) => number {
  let state = seed + 1
  return below => {
    state = (state * 48_271) % 2_147_483_647
    return Math.floor((state / 2_147_483_647) * below)
  }
}

function makeTable(seed: number, { settings, ...country }: Country): { columns: Column[]; delimiter: string } {
  const random = makeRandom(seed)
  const pick = <Item>(items: readonly Item[]): Item => items[random(items.length)] as Item
  const fill = (pattern: string) => pattern.replace(/#/g, () => String(random(10)))
  const writeAmount = (amount: number, digits: number) => {
    const [whole = '', cents] = amount.toFixed(digits).split('.')
    const mark = settings.decimalFormat === DECIMAL_COMMA ? ',' : '.'
    return whole.replace(/\B(?=(\d{3})+$)/g, country.betweenThousands) + (cents ? mark + cents : '')
  }
  /** Each begins a column, and then writes its cells. */
  const kinds: Readonly<Record<string, () => () => Cell>> = {
    phone: () => () => ({ text: fill(pick(country.phones)) }),
    version() {
      const product = pick(['', 'macOS ', 'v'])
      return () => ({ text: `${product}${1 + random(24)}.${random(20)}${pick(['', `.${random(9)}`])}` })
    },
    machine: () => () => ({ text: [10, random(255), random(255), random(255)].join('.') }),
    seats: () => () => {
      const first = 1 + random(20)
      return { text: pick(['', [first], [first, first + 1 + random(9)], [first, first + 1, first + 2]]).toString() }
    },
    // None of them is a date throughout.
    code() {
      const pattern = pick(['##-##-##', '25-##-###', 'A-####', '7/4#/26', '22.04.#'])
      return () => ({ text: fill(pattern) })
    },
    date: () => () => {
      const [year, month, day] = [2025 + random(4), 1 + random(12), 1 + random(28)].map(part =>
        String(part).padStart(2, '0'),
      ) as [string, string, string]
      const text = settings.dateFormat.replace('YYYY', year).replace('MM', month).replace('DD', day)
      return { text, value: `${year}-${month}-${day}` }
    },
    amount() {
      const digits = country.hasCents === false ? 0 : pick([0, 2])
      const write = pick([country.currency, (amount: string) => amount])
      return () => {
        const value = (1 + random(10 ** (2 + random(5)))) / 10 ** digits
        return { text: write(writeAmount(value, digits)), value }
      }
    },
  }
  const rows = range(1 + random(6))
  const others = range(2 + random(4)).map(() => pick(Object.keys(kinds)))
  const columns = others.toSpliced(random(others.length + 1), 0, pick(['date', 'amount'])).map((kind): Column => {
    const write = (kinds[kind] as () => () => Cell)()
    return { kind, cells: rows.map(write) }
  })
  return { columns, delimiter: pick(country.delimiters) }
}

const typeOfKind: Readonly<Record<string, 'Date' | 'Number'>> = { date: 'Date', amount: 'Number' }
function paste(columns: readonly Column[], settings: object) {
  const texts = columns.map(({ cells }) => cells.map(({ text }) => text))
  const notation = findNotation(texts, { ...notationOf({ settings, timezone: 'UTC' }), isSeen: true })
  return columns.map(
    ({ kind }, place) =>
      readForField(texts[place] ?? [], { element: aField(typeOfKind[kind] ?? 'Textfield', 'f'), notation }).values,
  )
}

function importFile(columns: readonly Column[], settings: object, delimiter: string) {
  const names = columns.map(({ kind }, place) => `${kind} ${place}`)
  const rows = (columns[0]?.cells ?? []).map((_, row) => [
    `Task ${'ABCDEF'[row]}`,
    ...columns.map(({ cells }) => `"${cells[row]?.text}"`),
  ])
  const csvString = [['Title', ...names], ...rows].map(row => row.join(delimiter)).join('\n')
  const file = { csvString, delimiter, shouldUseFirstRowAsHeader: true, titleColumn: 0 }
  const read = readCsv(file, { settings, timezone: 'UTC' } as User)
  return names.map(name => read.columns.find(column => column.name === name)?.values ?? [])
}

test.each(Object.entries(countries))(
  'dates and amounts arrive as they are written in %s, whatever stands beside them',
  (_name, country) => {
    for (const seed of range(400)) {
      const { columns, delimiter } = makeTable(seed, country)
      const wanted = columns.map(({ cells }) => cells.map(({ value }) => value))
      for (const read of [paste(columns, country.settings), importFile(columns, country.settings, delimiter)]) {
        const found = wanted.map((values, place) =>
          values.map((value, row) => value && (read[place]?.[row]?.number ?? read[place]?.[row]?.date)),
        )
        expect(found, `${seed}: ${JSON.stringify(columns)}`).toEqual(wanted)
      }
    }
  },
)
