/**
 * What people write, and what it means, for each who writes it. Typed, pasted, imported or converted it is the same; only
 * what is short for something counts where the person sees at once what became of it.
 */
import type { EntryValueTypes } from '#contract/entries'
import type { ElementData } from '#contract/lists'
import type { ReadingNotation } from './write-values'

/**
 * A Thursday, two weeks after Christmas Eve. The short cases hang on it: "Fr" is the next day, and
 * "24.12." looks back to 2026 while "8.1." looks ahead. Whoever moves it has to work out those
 * values again.
 */
const today = '2027-01-07'
/**
 * Each pairs habits that must not be derived from one another: american and british share a
 * language but not the order of day and month, and polish joins English with a decimal comma. The
 * time zones decide the expected moments, so 9:00 in Berlin is 7:00 UTC in May and 8:00 UTC in
 * January. isSeen is left out, because the tests set it themselves where they need it. `satisfies`
 * checks the shape and still keeps the keys as literals.
 */
export const writers = {
  american: {
    dateFormat: 'MM/DD/YYYY',
    timeFormat: 'h:mm A',
    timezone: 'America/New_York',
    hasDecimalComma: false,
    language: 'en',
    today,
  },
  british: {
    dateFormat: 'DD/MM/YYYY',
    timeFormat: 'HH:mm',
    timezone: 'Europe/London',
    hasDecimalComma: false,
    language: 'en',
    today,
  },
  german: {
    dateFormat: 'DD.MM.YYYY',
    timeFormat: 'HH:mm',
    timezone: 'Europe/Berlin',
    hasDecimalComma: true,
    language: 'de',
    today,
  },
  french: {
    dateFormat: 'DD/MM/YYYY',
    timeFormat: 'HH:mm',
    timezone: 'Europe/Paris',
    hasDecimalComma: true,
    language: 'fr',
    today,
  },
  /** They read English, for want of their own language. */
  polish: {
    dateFormat: 'DD/MM/YYYY',
    timeFormat: 'HH:mm',
    timezone: 'Europe/Warsaw',
    hasDecimalComma: true,
    language: 'en',
    today,
  },
  japanese: {
    dateFormat: 'YYYY-MM-DD',
    timeFormat: 'HH:mm',
    timezone: 'Asia/Tokyo',
    hasDecimalComma: false,
    language: 'ja',
    today,
  },
} as const satisfies Record<string, ReadingNotation>
/**
 * Taken from the keys, so that a table row with a misspelt writer doesn't compile.
 */
export type Writer = keyof typeof writers

/**
 * Only the parts that a case is about. The test adds null for a missing end or duration, and tells
 * from a "T" in `date` whether there is a time.
 */
type DateValue = Partial<Pick<EntryValueTypes, 'date' | 'endDate' | 'duration'>>

/** `isShort`: only for whoever sees at once what became of it. */
export interface WrittenCase<Value> {
  /**
   * Whose notation the reading starts from: "3/4/26" is in March for american and in April for
   * british.
   */
  writer: Writer
  /**
   * Exactly as written, with its odd blanks, full-width digits and signs, since these are often
   * what the case is about.
   */
  text: string
  /**
   * Undefined where the text must stay unread. A guess would be a failure too.
   */
  value: Value | undefined
  isShort?: boolean
  /**
   * The name of the field, which can change the meaning: "6:30" is 6.5 under "Std." and nothing
   * under "Score".
   */
  name?: string
  /**
   * The settings of the field. They can turn an amount down, as with "$ 6,00" in a field for
   * euros.
   */
  elementData?: ElementData
}

/**
 * Holds just the code, hence the cast. The currency decides which signs are a field's own and
 * whether it has decimals: "1.250" is 1250 in yen, though american writes a decimal point, and
 * "$185.50" passes for MXN because "$" is what remains of "MX$" at home.
 */
const amountsIn = (code: string) => ({ format: { name: 'currency' }, currencyFormat: { code } }) as ElementData
/**
 * Rows must use this very object, since `numberCases` finds short ones by identity and a copy with
 * the same content would not count. Decimals are cut off towards zero, not rounded: "7,9" gives 7
 * and "-2,5" gives -2.
 */
const inWhole = { format: { name: 'integer' } } as ElementData

// biome-ignore format: a table
const numbers: readonly (readonly [Writer, string, number | undefined, (ElementData | string)?])[] = [
  ['german', '1.500', 1500],
  ['german', '1,5', 1.5],
  ['german', '1.5', 1.5],
  ['german', '1.234,56', 1234.56],
  ['german', '1,234.5', 1234.5],
  ['american', '1.500', 1.5],
  ['american', '1,500', 1500],
  ['american', '1,5', 1.5],
  ['american', '1.234,56', 1234.56],
  ['american', '.5', 0.5],
  ['american', '+2.25', 2.25],
  ['american', '007', 7],
  ['american', '1e+5', 100_000],
  ['french', '1\u202f234\u00a0567,5', 1_234_567.5],
  ['german', '1\u00a0240,80 €', 1240.8],
  ['german', 'CHF 1’240.80', 1240.8],
  ['german', '12,-', 12],
  ['german', 'CHF 72.–', 72],
  ['german', ' -   € ', 0],
  ['german', '- 18,90 €', -18.9],
  ['german', '1.234,56-', -1234.56],
  ['american', '$ (18.90)', -18.9],
  ['american', '-$1,200.50', -1200.5],
  ['american', '(18.90)', -18.9],
  ['american', '($1,200.50)', -1200.5],
  ['american', '(1,200)', -1200],
  ['german', '(18,90 €)', -18.9],
  ['american', '25%', 25],
  ['american', '₹1,20,000', 120_000],
  ['japanese', '△12,400', -12_400],
  ['japanese', '１６，５００円', 16_500],
  ['japanese', '35만원', 350_000],
  ['japanese', '3만 5천원', 35_000],
  ['japanese', '1億2,000万円', 120_000_000],
  ['japanese', '¥1.250', 1250],
  ['japanese', '1.250', 1250, amountsIn('JPY')],
  ['american', 'R$ 1.042,90', 1042.9, amountsIn('BRL')],
  ['american', '$185.50', 185.5, amountsIn('MXN')],
  ['american', 'EUR 850', 850, amountsIn('EUR')],
  ['german', '€ 1,850.25', 1850.25, amountsIn('EUR')],
  ['german', '12,50 Euro', 12.5, amountsIn('EUR')],
  ['german', '$ 6,00', undefined, amountsIn('EUR')],
  ['german', '£ 8,00', undefined, amountsIn('EUR')],
  ['american', '¥ 8', undefined, amountsIn('USD')],
  ['german', '7,9', 7, inWhole],
  ['german', '-2,5', -2, inWhole],
  ['german', '6:30', 6.5, 'Std.'],
  ['german', '6:30', undefined, 'Score'],
  ['american', '500 g', undefined],
  ['american', '1 kg', undefined],
  ['american', '3 x 4', undefined],
  ['american', '12a', undefined],
  ['american', '1.5M', undefined],
  ['german', '2 Mio.', undefined],
  ['german', '35 тыс. руб.', undefined],
  ['american', 'abc12', undefined],
  ['american', '1.2.3', undefined],
  ['american', '1 2', undefined],
  ['american', '12 34', undefined],
  ['american', '2031-03-01', undefined],
  ['american', '1e5', undefined],
  ['american', '1e+999', undefined],
  ['american', '-', undefined],
  ['american', '.', undefined],
  ['german', '€', undefined],
]
/**
 * A text in the fourth column becomes the name of the field, an object its settings, and nothing
 * means a plain number field. Cases without a value matter as much as the others: "500 g" and "1
 * kg" must not lose their units, "1 2" is two numbers, "-" and "." have no digit, and "1e+999"
 * would be Infinity. "1e+5" is read because JavaScript writes large numbers with that plus, as in
 * "1e+21"; "1e5" is not.
 */
export const numberCases: readonly WrittenCase<number>[] = numbers.map(([writer, text, value, more]) => ({
  writer,
  text,
  value,
  isShort: more === inWhole,
  ...(typeof more === 'string' ? { name: more } : { elementData: more ?? {} }),
}))

/**
 * Its literal type lets the fourth column of `dates` hold this mark and nothing else. In the third
 * column a text is a single day or moment, an object is a period, and a missing value means that
 * the date must stay unread. Moments are in UTC: "03/08/2031 22:00 - 03:30" starts at 22 + 5 =
 * 3:00 UTC on the 9th. As 3:30 lies before 22:00 it belongs to the next day, and with the clocks
 * put forward by then it is 3:30 + 4 = 7:30 UTC.
 */
const short = 'short'
// biome-ignore format: a table
const dates: readonly (readonly [Writer, string, (string | DateValue)?, (typeof short)?])[] = [
  ['german', '13.05.2026', '2026-05-13'],
  ['german', '13.5.2031', '2031-05-13'],
  ['american', '3/4/26', '2026-03-04'],
  ['british', '3/4/26', '2026-04-03'],
  ['american', '03/04/2030', '2030-03-04'],
  ['british', '03/04/2030', '2030-04-03'],
  ['american', '13/5/2031', '2031-05-13'],
  ['german', '12/30/2026', '2026-12-30'],
  // Whoever writes points puts the day first.
  ['american', '05.01.2027', '2027-01-05'],
  ['japanese', '05.01.2027', '2027-01-05'],
  ['american', '2026-05-13', '2026-05-13'],
  ['german', '2019/04/15', '2019-04-15'],
  ['japanese', '2011.4.1', '2011-04-01'],
  ['japanese', '27.01.15', '2027-01-15'],
  // Leases end in years to come, and people were born long ago.
  ['german', '31.12.30', '2030-12-31'],
  ['german', '31.03.35', '2035-03-31'],
  ['german', '12.03.63', '1963-03-12'],
  ['german', '01.02.58', '1958-02-01'],
  ['german', '31.02.2026'],
  ['american', '02/30/2019'],
  ['german', '8.1.202'],
  ['german', '4.2.20271'],
  ['german', '1.1.9', '2009-01-01', short],
  ['german', '03-11-26', '2026-11-03', short],
  ['german', '9:05'],
  ['german', '13'],
  ['american', '5 of 12'],
  ['american', 'soon'],
  ['american', 'Spring 1'],
  ['american', 'Meeting 5 March 2027'],
  ['german', '12-14'],
  // Months by their names, in any language.
  ['american', '15th April 2019', '2019-04-15'],
  ['german', '2019 April 15', '2019-04-15'],
  ['german', 'Friday, April 15, 2019', '2019-04-15'],
  ['american', 'Sept 8, 2027', '2027-09-08'],
  ['american', '8 May 27', '2027-05-08'],
  ['american', '5-Jan-27', '2027-01-05'],
  ['german', '3. März 2020', '2020-03-03'],
  ['german', 'Donnerstag, 4. März 2027', '2027-03-04'],
  ['german', 'Mo, 15.03.2027', '2027-03-15'],
  ['american', 'Mar 9, 2027', '2027-03-09'],
  ['french', 'mar 12/01/2027', '2027-01-12'],
  ['german', '10 juin 2027', '2027-06-10'],
  ['german', '3 fevr. 2027', '2027-02-03'],
  ['german', 'jueves, 2 de diciembre de 2027', '2027-12-02'],
  ['german', 'terça-feira, 5 de janeiro de 2027', '2027-01-05'],
  ['german', '5 января 2027 г.', '2027-01-05'],
  ['german', 'вт, 12.01.2027 г.', '2027-01-12'],
  // As East Asia writes them.
  ['american', '2027年1月28日(木)', '2027-01-28'],
  ['american', '令和9年1月29日', '2027-01-29'],
  ['american', '令和元年5月1日', '2019-05-01'],
  ['american', '116/1/5', '2027-01-05'],
  ['japanese', '115.11.20', '2026-11-20'],
  ['american', '115-12-08', '2026-12-08'],
  ['american', '民國115年12月31日', '2026-12-31'],
  ['american', '2027. 1. 12. (화)', '2027-01-12'],
  ['japanese', '２０２６／５／１３', '2026-05-13'],
  // With a time.
  ['german', '13.05.2031 09:00', '2031-05-13T07:00:00.000Z'],
  ['german', '13.05.31 09:00:00', '2031-05-13T07:00:00.000Z'],
  ['american', '07/01/2030 12:30 AM', '2030-07-01T04:30:00.000Z'],
  ['american', '5/13/2031, 2:30 PM', '2031-05-13T18:30:00.000Z'],
  ['german', '2019-04-15T16:47', '2019-04-15T14:47:00.000Z'],
  ['american', '2030-07-01T10:00:00+02:00', '2030-07-01T08:00:00.000Z'],
  ['german', '2019-04-15T16:47:00Z', '2019-04-15T16:47:00.000Z'],
  ['german', '13.5.31 ab 9 Uhr', '2031-05-13T07:00:00.000Z'],
  ['german', '5.1.2027 14.30 Uhr', '2027-01-05T13:30:00.000Z'],
  ['french', '05/01/2027 à 14h30', '2027-01-05T13:30:00.000Z'],
  ['american', '2027년 1월 27일 14시 30분', '2027-01-27T19:30:00.000Z'],
  ['american', '2027-01-28 오후 2:30', '2027-01-28T19:30:00.000Z'],
  // Until when.
  ['german', '05.01.2027 - 07.01.2027', { date: '2027-01-05', endDate: '2027-01-07' }],
  ['german', '24.-27.12.2026', { date: '2026-12-24', endDate: '2026-12-27' }],
  ['german', '28.12. - 3.1.2027', { date: '2026-12-28', endDate: '2027-01-03' }],
  ['german', '24.12.26 bis 27.12.26', { date: '2026-12-24', endDate: '2026-12-27' }],
  ['french', 'du 24/12/2026 au 27/12/2026', { date: '2026-12-24', endDate: '2026-12-27' }],
  ['american', '24-27 December 2026', { date: '2026-12-24', endDate: '2026-12-27' }],
  ['american', '28 Dec - 3 Jan 2027', { date: '2026-12-28', endDate: '2027-01-03' }],
  ['japanese', '2026/12/28(月)〜1/3(日)', { date: '2026-12-28', endDate: '2027-01-03' }],
  ['japanese', '115/12/24至115/12/27', { date: '2026-12-24', endDate: '2026-12-27' }],
  ['german', '13.05.2031 - 3 Tage', { date: '2031-05-13', duration: '3 day' }],
  ['american', '05/13/2031 for 3 days', { date: '2031-05-13', duration: '3 days' }],
  ['american', '05/13/2031 2:30 PM - 4:00 PM', { date: '2031-05-13T18:30:00.000Z', endDate: '2031-05-13T20:00:00.000Z' }],
  ['american', '03/04/2031 9am-2pm', { date: '2031-03-04T14:00:00.000Z', endDate: '2031-03-04T19:00:00.000Z' }],
  ['french', '13/05/2031 9h30 - 11h', { date: '2031-05-13T07:30:00.000Z', endDate: '2031-05-13T09:00:00.000Z' }],
  // On the next day, on which the clocks change.
  ['american', '03/08/2031 22:00 - 03:30', { date: '2031-03-09T03:00:00.000Z', endDate: '2031-03-09T07:30:00.000Z' }],
  ['german', '27.12.2026-24.12.2026'],
  ['german', '27.12.2026 - 24.12.2026'],
  ['german', '13.05.2031 - soon'],
  ['american', '1.2.2030 for Anna'],
  // What nobody would guess in a file.
  ['german', '24.12.', '2026-12-24', short],
  ['german', '8.1.', '2027-01-08', short],
  ['american', '8.1.', '2027-01-08', short],
  ['american', '1/8', '2027-01-08', short],
  ['american', 'tomorrow', '2027-01-08', short],
  ['german', 'Fr', '2027-01-08', short],
  ['french', "aujourd'hui", '2027-01-07', short],
  ['american', '8 Jan', '2027-01-08', short],
  ['german', 'morgen 9:10 Uhr', '2027-01-08T08:10:00.000Z', short],
]
/**
 * Wraps a plain text as `date`, so that both kinds of rows are compared alike. In periods the
 * start borrows what it lacks from the end: "24.-27.12.2026" takes month and year, and "28.12. -
 * 3.1.2027" takes the year before, as the start would otherwise lie behind the end. Periods
 * written backwards stay unread and are not turned round. Durations keep the unit that the reader
 * returns, "3 day" for "3 Tage" but "3 days" for "for 3 days", so these texts must match to the
 * letter.
 */
export const dateCases: readonly WrittenCase<DateValue>[] = dates.map(([writer, text, value, isShort]) => ({
  writer,
  text,
  value: typeof value === 'string' ? { date: value } : value,
  isShort: isShort === short,
}))
