/**
 * The currencies of number fields. Fields keep the `code` of one, among them some that are no longer current.
 * The first three are the most used; the others follow by code, as people find them.
 */
import { escapeRegExp, partition, uniq } from 'es-toolkit'
import { toHalfWidth } from '../text/half-width'
import { spellOutLargeNumber } from './large-numbers'

// biome-ignore format: a table
const rows = [
  // code, symbol, symbol_native, name, name_plural, decimal_digits
  ['USD', '$', '$', 'US Dollar', 'US dollars', 2],
  ['CAD', 'CA$', '$', 'Canadian Dollar', 'Canadian dollars', 2],
  ['EUR', '€', '€', 'Euro', 'euros', 2],
  ['AED', 'AED', 'د.إ.\u200f', 'United Arab Emirates Dirham', 'UAE dirhams', 2],
  ['AFN', '؋', '؋', 'Afghan Afghani', 'Afghan Afghanis', 0],
  ['ALL', 'ALL', 'Lekë', 'Albanian Lek', 'Albanian lekë', 0],
  ['AMD', '֏', '֏', 'Armenian Dram', 'Armenian drams', 0],
  ['ARS', 'ARS', '$', 'Argentine Peso', 'Argentine pesos', 2],
  ['AUD', 'A$', '$', 'Australian Dollar', 'Australian dollars', 2],
  ['AZN', '₼', '₼', 'Azerbaijani Manat', 'Azerbaijani manats', 2],
  ['BAM', 'KM', 'KM', 'Bosnia-Herzegovina Convertible Mark', 'Bosnia-Herzegovina convertible marks', 2],
  ['BDT', '৳', '৳', 'Bangladeshi Taka', 'Bangladeshi takas', 2],
  ['BGN', 'BGN', 'лв.', 'Bulgarian Lev', 'Bulgarian leva', 2],
  ['BHD', 'BD', 'د.ب.\u200f', 'Bahraini Dinar', 'Bahraini dinars', 3],
  ['BIF', 'BIF', 'FBu', 'Burundian Franc', 'Burundian francs', 0],
  ['BND', 'BND', '$', 'Brunei Dollar', 'Brunei dollars', 2],
  ['BOB', 'BOB', 'Bs', 'Bolivian Boliviano', 'Bolivian bolivianos', 2],
  ['BRL', 'R$', 'R$', 'Brazilian Real', 'Brazilian reals', 2],
  ['BWP', 'P', 'P', 'Botswanan Pula', 'Botswanan pulas', 2],
  ['BYR', 'BYR', 'BYR', 'Belarusian Ruble', 'Belarusian rubles', 0],
  ['BZD', 'BZD', '$', 'Belize Dollar', 'Belize dollars', 2],
  ['CDF', 'CDF', 'FC', 'Congolese Franc', 'Congolese francs', 2],
  ['CHF', 'CHF', 'CHF', 'Swiss Franc', 'Swiss francs', 2],
  ['CLP', 'CLP', '$', 'Chilean Peso', 'Chilean pesos', 0],
  ['CNY', 'CN¥', '¥', 'Chinese Yuan', 'Chinese yuan', 2],
  ['COP', 'COP', '$', 'Colombian Peso', 'Colombian pesos', 0],
  ['CRC', '₡', '₡', 'Costa Rican Colón', 'Costa Rican colóns', 0],
  ['CVE', 'CVE', '$', 'Cape Verdean Escudo', 'Cape Verdean escudos', 2],
  ['CZK', 'Kč', 'Kč', 'Czech Koruna', 'Czech korunas', 2],
  ['DJF', 'DJF', 'Fdj', 'Djiboutian Franc', 'Djiboutian francs', 0],
  ['DKK', 'DKK', 'kr.', 'Danish Krone', 'Danish kroner', 2],
  ['DOP', 'DOP', 'RD$', 'Dominican Peso', 'Dominican pesos', 2],
  ['DZD', 'DZD', 'د.ج.\u200f', 'Algerian Dinar', 'Algerian dinars', 2],
  ['EEK', 'EEK', 'kr', 'Estonian Kroon', 'Estonian kroons', 2],
  ['EGP', 'E£', 'ج.م.\u200f', 'Egyptian Pound', 'Egyptian pounds', 2],
  ['ERN', 'ERN', 'Nfk', 'Eritrean Nakfa', 'Eritrean nakfas', 2],
  ['ETB', 'ETB', 'ብር', 'Ethiopian Birr', 'Ethiopian birrs', 2],
  ['GBP', '£', '£', 'British Pound', 'British pounds', 2],
  ['GEL', '₾', '₾', 'Georgian Lari', 'Georgian laris', 2],
  ['GHS', 'GH₵', 'GH₵', 'Ghanaian Cedi', 'Ghanaian cedis', 2],
  ['GNF', 'FG', 'FG', 'Guinean Franc', 'Guinean francs', 0],
  ['GTQ', 'Q', 'Q', 'Guatemalan Quetzal', 'Guatemalan quetzals', 2],
  ['HKD', 'HK$', 'HK$', 'Hong Kong Dollar', 'Hong Kong dollars', 2],
  ['HNL', 'L', 'L', 'Honduran Lempira', 'Honduran lempiras', 2],
  ['HRK', 'kn', 'kn', 'Croatian Kuna', 'Croatian kunas', 2],
  ['HUF', 'Ft', 'Ft', 'Hungarian Forint', 'Hungarian forints', 0],
  ['IDR', 'Rp', 'Rp', 'Indonesian Rupiah', 'Indonesian rupiahs', 0],
  ['ILS', '₪', '₪', 'Israeli New Shekel', 'Israeli new shekels', 2],
  ['INR', '₹', '₹', 'Indian Rupee', 'Indian rupees', 2],
  ['IQD', 'IQD', 'د.ع.\u200f', 'Iraqi Dinar', 'Iraqi dinars', 0],
  ['IRR', 'IRR', 'ریال', 'Iranian Rial', 'Iranian rials', 0],
  ['ISK', 'ISK', 'kr.', 'Icelandic Króna', 'Icelandic krónur', 0],
  ['JMD', 'JMD', '$', 'Jamaican Dollar', 'Jamaican dollars', 2],
  ['JOD', 'JOD', 'د.أ.\u200f', 'Jordanian Dinar', 'Jordanian dinars', 3],
  ['JPY', '¥', '￥', 'Japanese Yen', 'Japanese yen', 0],
  ['KES', 'KES', 'Ksh', 'Kenyan Shilling', 'Kenyan shillings', 2],
  ['KHR', '៛', '៛', 'Cambodian Riel', 'Cambodian riels', 2],
  ['KMF', 'CF', 'CF', 'Comorian Franc', 'Comorian francs', 0],
  ['KRW', '₩', '₩', 'South Korean Won', 'South Korean won', 0],
  ['KWD', 'KWD', 'د.ك.\u200f', 'Kuwaiti Dinar', 'Kuwaiti dinars', 3],
  ['KZT', '₸', '₸', 'Kazakhstani Tenge', 'Kazakhstani tenges', 2],
  ['LBP', 'L£', 'ل.ل.\u200f', 'Lebanese Pound', 'Lebanese pounds', 0],
  ['LKR', 'LKR', 'රු.', 'Sri Lankan Rupee', 'Sri Lankan rupees', 2],
  ['LTL', 'Lt', 'Lt', 'Lithuanian Litas', 'Lithuanian litai', 2],
  ['LVL', 'Ls', 'Ls', 'Latvian Lats', 'Latvian lati', 2],
  ['LYD', 'LYD', 'د.ل.\u200f', 'Libyan Dinar', 'Libyan dinars', 3],
  ['MAD', 'MAD', 'د.م.\u200f', 'Moroccan Dirham', 'Moroccan dirhams', 2],
  ['MDL', 'MDL', 'L', 'Moldovan Leu', 'Moldovan lei', 2],
  ['MGA', 'Ar', 'Ar', 'Malagasy Ariary', 'Malagasy ariaries', 0],
  ['MKD', 'MKD', 'ден.', 'Macedonian Denar', 'Macedonian denari', 2],
  ['MMK', 'K', 'K', 'Myanmar Kyat', 'Myanmar kyats', 0],
  ['MOP', 'MOP', 'MOP$', 'Macanese Pataca', 'Macanese patacas', 2],
  ['MUR', 'MUR', 'Rs', 'Mauritian Rupee', 'Mauritian rupees', 0],
  ['MXN', 'MX$', '$', 'Mexican Peso', 'Mexican pesos', 2],
  ['MYR', 'RM', 'RM', 'Malaysian Ringgit', 'Malaysian ringgits', 2],
  ['MZN', 'MZN', 'MTn', 'Mozambican Metical', 'Mozambican meticals', 2],
  ['NAD', 'NAD', '$', 'Namibian Dollar', 'Namibian dollars', 2],
  ['NGN', '₦', '₦', 'Nigerian Naira', 'Nigerian nairas', 2],
  ['NIO', 'C$', 'C$', 'Nicaraguan Córdoba', 'Nicaraguan córdobas', 2],
  ['NOK', 'NOK', 'kr', 'Norwegian Krone', 'Norwegian kroner', 2],
  ['NPR', 'NPR', 'नेरू', 'Nepalese Rupee', 'Nepalese rupees', 2],
  ['NZD', 'NZ$', '$', 'New Zealand Dollar', 'New Zealand dollars', 2],
  ['OMR', 'OMR', 'ر.ع.\u200f', 'Omani Rial', 'Omani rials', 3],
  ['PAB', 'PAB', 'B/.', 'Panamanian Balboa', 'Panamanian balboas', 2],
  ['PEN', 'PEN', 'S/', 'Peruvian Sol', 'Peruvian soles', 2],
  ['PHP', '₱', '₱', 'Philippine Peso', 'Philippine pesos', 2],
  ['PKR', 'PKR', 'Rs', 'Pakistani Rupee', 'Pakistani rupees', 0],
  ['PLN', 'zł', 'zł', 'Polish Zloty', 'Polish zlotys', 2],
  ['PYG', '₲', 'Gs.', 'Paraguayan Guarani', 'Paraguayan guaranis', 0],
  ['QAR', 'QAR', 'ر.ق.\u200f', 'Qatari Riyal', 'Qatari riyals', 2],
  ['RON', 'lei', 'lei', 'Romanian Leu', 'Romanian lei', 2],
  ['RSD', 'RSD', 'RSD', 'Serbian Dinar', 'Serbian dinars', 0],
  ['RUB', '₽', '₽', 'Russian Ruble', 'Russian rubles', 2],
  ['RWF', 'RF', 'RF', 'Rwandan Franc', 'Rwandan francs', 0],
  ['SAR', 'SAR', 'ر.س.\u200f', 'Saudi Riyal', 'Saudi riyals', 2],
  ['SDG', 'SDG', 'ج.س.', 'Sudanese Pound', 'Sudanese pounds', 2],
  ['SEK', 'SEK', 'kr', 'Swedish Krona', 'Swedish kronor', 2],
  ['SGD', 'SGD', '$', 'Singapore Dollar', 'Singapore dollars', 2],
  ['SOS', 'SOS', 'S', 'Somali Shilling', 'Somali shillings', 0],
  ['SYP', 'SYP', 'ل.س.\u200f', 'Syrian Pound', 'Syrian pounds', 0],
  ['THB', '฿', '฿', 'Thai Baht', 'Thai baht', 2],
  ['TND', 'TND', 'د.ت.\u200f', 'Tunisian Dinar', 'Tunisian dinars', 3],
  ['TOP', 'T$', 'T$', 'Tongan Paʻanga', 'Tongan paʻanga', 2],
  ['TRY', '₺', '₺', 'Turkish Lira', 'Turkish Lira', 2],
  ['TTD', 'TTD', '$', 'Trinidad & Tobago Dollar', 'Trinidad & Tobago dollars', 2],
  ['TWD', 'NT$', '$', 'New Taiwan Dollar', 'New Taiwan dollars', 2],
  ['TZS', 'TZS', 'TSh', 'Tanzanian Shilling', 'Tanzanian shillings', 0],
  ['UAH', '₴', '₴', 'Ukrainian Hryvnia', 'Ukrainian hryvnias', 2],
  ['UGX', 'UGX', 'USh', 'Ugandan Shilling', 'Ugandan shillings', 0],
  ['UYU', 'UYU', '$', 'Uruguayan Peso', 'Uruguayan pesos', 2],
  ['UZS', 'UZS', 'soʻm', 'Uzbekistani Som', 'Uzbekistani som', 0],
  ['VEF', 'VEF', 'Bs.', 'Venezuelan Bolívar', 'Venezuelan bolívars', 2],
  ['VND', '₫', '₫', 'Vietnamese Dong', 'Vietnamese dong', 0],
  ['XAF', 'FCFA', 'FCFA', 'Central African CFA Franc', 'Central African CFA francs', 0],
  ['XOF', 'F CFA', 'F CFA', 'West African CFA Franc', 'West African CFA francs', 0],
  ['YER', 'YER', 'ر.ي.\u200f', 'Yemeni Rial', 'Yemeni rials', 0],
  ['ZAR', 'R', 'R', 'South African Rand', 'South African rand', 2],
  ['ZMK', 'ZMK', 'ZMK', 'Zambian Kwacha', 'Zambian kwachas', 0],
] as const

export type CurrencyCode = (typeof rows)[number][0]
export interface Currency {
  readonly code: CurrencyCode
  /** Told apart from all others: of two dollars, one is "$". */
  readonly symbol: string
  /** As it is written in the currency's own country. */
  readonly symbol_native: string
  readonly name: string
  readonly name_plural: string
  readonly decimal_digits: 0 | 2 | 3
  readonly rounding: number
}

export const currencies = Object.fromEntries(
  rows.map(([code, symbol, symbol_native, name, name_plural, decimal_digits]) => [
    code,
    { symbol, name, symbol_native, decimal_digits, rounding: code === 'CHF' ? 0.05 : 0, code, name_plural },
  ]),
) as Readonly<Record<CurrencyCode, Currency>>

/** Their countries have the euro by now. */
const formerCurrencies: readonly CurrencyCode[] = ['BGN', 'EEK', 'HRK', 'LTL', 'LVL']
/** To choose from. Many are called pound, dollar or franc: that of one's own region comes first. */
export function sortCurrencies(region: string | undefined): readonly Currency[] {
  const isOwn = ({ code }: Currency) => code.slice(0, 2) === region && !formerCurrencies.includes(code)
  return partition(Object.values(currencies), isOwn).flat()
}

const dollar = 'US$'
/** A letter alone can mean anything. */
const spellings = uniq([dollar, ...rows.flatMap(row => row.slice(0, 3) as string[])])
  .filter(({ length }) => length > 1)
  .toSorted((a, b) => b.length - a.length)
/** What stands before or behind an amount: "€", "R$", "CHF". For a regular expression with the flag "u". */
export const currencySign = `(?:${spellings.map(escapeRegExp).join('|')}|\\p{Sc})`

/**
 * Of "kr" nobody knows whose, unless it is that of the region, and a "$" in Mexico is a peso. Without `areAmounts`, letters
 * say little: "TOP 3" is a point on an agenda.
 */
export function findCurrency(sign: string, areAmounts: () => boolean, region?: string): Currency | undefined {
  const all = Object.values(currencies)
  const regional = all.find(({ code, symbol_native }) => symbol_native === sign && code.slice(0, 2) === region)
  if (regional && (/\p{Sc}/u.test(sign) || areAmounts())) return regional
  const own = all.find(({ symbol }) => symbol === (sign === dollar ? '$' : sign))
  if (own && (own.code === sign || /\p{Sc}/u.test(sign))) return own
  const [found, ...others] = own
    ? [own]
    : all.filter(each => [each.code, each.symbol_native].includes(sign) && !formerCurrencies.includes(each.code))
  return found && !others.length && areAmounts() ? found : undefined
}

const signIn = new RegExp(currencySign, 'u')
export const findSign = (amount: string): string => signIn.exec(amount)?.[0] ?? ''

/** "¥1,250": of yen and won there is no smaller coin. */
export function isWithoutDecimals(amount: string): boolean {
  const sign = findSign(amount)
  return sign !== '' && findCurrency(sign, () => true)?.decimal_digits === 0
}

/** One for each currency that amounts name: "€ 5" and "5 EUR" are in the same. Empty for a bare number. */
export function findCurrencyKey(amount: string, region?: string): string {
  const sign = findSign(tidyAmount(amount))
  return sign && (findCurrency(sign, () => true, region)?.code ?? sign)
}

/** Spreadsheets fill the place of the digits with blanks. */
const dash = new RegExp(`^(?:(${currencySign})\\p{Zs}{0,40}[-–—]|[-–—]\\p{Zs}{0,40}(${currencySign}))$`, 'u')
/** "($18.90)", as spreadsheets write what is owed. */
const signInBrackets = new RegExp(
  `^\\((${currencySign})?\\p{Zs}?(\\d[\\d.,'’\\p{Zs}]{0,40}?)\\p{Zs}?(${currencySign})?\\)$`,
  'u',
)
const signOfWord: Readonly<Record<string, string>> = { 円: '¥', 원: '₩', руб: '₽' }
const wordBehindNumber = /(?<=\d\s?)(円|원|руб)\.?$/u
/** What is longer is no amount, and takes its time. */
const maxLength = 100
/**
 * "24,200円" as "24,200¥". Korean and Japanese keyboards write their sign as a backslash. "-   €" as "0.– €": spreadsheets
 * set a dash for nothing.
 */
export function tidyAmount(written: string): string {
  const amount = written.trim()
  if (amount.length > maxLength) return amount
  return spellOutLargeNumber(toHalfWidth(amount))
    .replace(/^(-?)\\(?=\d)/, '$1')
    .replace(wordBehindNumber, (_, word) => signOfWord[word] ?? word)
    .replace(signInBrackets, '$1($2)$3')
    .replace(dash, (_, inFront = '', behind = '') => `0.– ${inFront}${behind}`.trim())
}

/** What a field keeps of its currency: the code, and sometimes how to write it. */
export interface CurrencyFormat {
  readonly code?: string
  readonly symbol?: string
  readonly decimal_digits?: number
}

/** How amounts of a field are written. What the field doesn't keep itself comes from the currency that it names. */
export function getCurrencyOf(format: CurrencyFormat | null | undefined): { symbol: string; decimal_digits: number } {
  const { code = '', symbol, decimal_digits } = format ?? {}
  const known = Object.hasOwn(currencies, code) ? currencies[code as CurrencyCode] : undefined
  return { symbol: symbol ?? known?.symbol ?? code, decimal_digits: decimal_digits ?? known?.decimal_digits ?? 2 }
}
