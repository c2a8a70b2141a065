import { toHalfWidth } from '../text/half-width'

/** Twelve hours, said first. Midnight and noon are 0 as well as 12, and behind 12 the word adds nothing. */
const withHalfBehind = (_: string, half: string, hour: string, minutes: string): string =>
  Number(hour) > 12
    ? hour + minutes
    : `${Number(hour) || 12}${minutes} ${/^(?:오전|午前|上午)$/.test(half) ? 'AM' : 'PM'}`

const dayOfWeek = /(?<=\d[.日일]?)\s?\((?:週|周)?[日月火水木金土一二三四五六일월화수목금토](?:曜日?|요일)?\)/g

/** The year before the first of each era. In Taiwan the present one has reached three digits, and goes without its name. */
export const eras = { 令和: 2018, 平成: 1988, 昭和: 1925, 民國: 1911 } as const
const yearOfEra = /(令和|平成|昭和|民國)\s?(\d{1,3}|元)年/g
const yearOfTaiwan = /(?<!\d)(1\d\d)(?=年\s?\d\d?月|\/\d\d?\/\d)/g

/**
 * Days and times as Japanese, Chinese and Korean people write them: "2027年1月27日(水) 14時30分", "2027. 1. 27. 오후 2:30".
 */
export const spellOutEastAsianDate = (written: string): string =>
  toHalfWidth(written)
    .replace(dayOfWeek, '')
    .replace(yearOfEra, (_, era: keyof typeof eras, year) => `${eras[era] + (Number(year) || 1)}年`)
    .replace(yearOfTaiwan, year => String(eras.民國 + Number(year)))
    .replace(/(\d{4})\s?[年년]\s?(\d\d?)\s?[月월]\s?(\d\d?)\s?[日일]/g, '$1-$2-$3')
    .replace(/(\d{4})\. ?(\d\d?)\. ?(\d\d?)(?:\.(?!\d)|(?![.\d]))/g, '$1.$2.$3')
    .replace(/(\d\d?)\s?[時时시點点]\s?(\d\d?)\s?[分분]/g, '$1:$2')
    // "2時間" are two hours, and not two o'clock.
    .replace(/(\d\d?)\s?[時时시點点](?![間间간])/g, '$1:00')
    .replace(/(오전|오후|午前|午後|上午|下午)\s?(\d\d?)((?::\d\d){1,2})/g, withHalfBehind)
