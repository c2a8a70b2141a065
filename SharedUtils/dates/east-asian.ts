import { toHalfWidth } from '../text/half-width'

/** Twelve hours, said first. Midnight and noon are 0 as well as 12, and behind 12 the word adds nothing. */
const withHalfBehind = (_: string, half: string, hour: string, minutes: string): string =>
  Number(hour) > 12
    ? hour + minutes
    : `${Number(hour) || 12}${minutes} ${/^(?:오전|午前|上午)$/.test(half) ? 'AM' : 'PM'}`

/** Days and times as Japanese, Chinese and Korean people write them: "2027年1月27日(水) 14時30分", "오후 2:30". */
export const spellOutEastAsianDate = (written: string): string =>
  toHalfWidth(written)
    .replace(/(\d{4})\s?[年년]\s?(\d\d?)\s?[月월]\s?(\d\d?)\s?[日일](?:\s?\(\p{L}\))?/gu, '$1-$2-$3')
    .replace(/(\d\d?)\s?[時时시點点]\s?(\d\d?)\s?[分분]/g, '$1:$2')
    .replace(/(\d\d?)\s?[時时시點点]/g, '$1:00')
    .replace(/(오전|오후|午前|午後|上午|下午)\s?(\d\d?)((?::\d\d){1,2})/g, withHalfBehind)
