const units: Readonly<Record<string, number>> = {
  ...{ 百: 100, 백: 100 },
  ...{ 千: 1e3, 천: 1e3 },
  ...{ 万: 1e4, 萬: 1e4, 만: 1e4 },
  ...{ 億: 1e8, 亿: 1e8, 억: 1e8 },
}
/** Behind them stands a sign at most, as in "만원" and "万人": 백설기 is a cake. */
const signs = Object.keys(units).join('')
const inUnits = new RegExp(
  `(?<![\\d.,])(?:\\d[\\d.,]{0,15}\\s?[${signs}]{1,3}\\s?){1,4}(?:\\d[\\d,]{0,15})?(?!\\p{L}{2})`,
  'gu',
)
const part = new RegExp(`(\\d[\\d.,]*)\\s?([${signs}]*)`, 'g')

/** "35만원" as "350000원", "1億2,000万円" as "120000000円": East Asia counts in ten thousands. */
export const spellOutLargeNumber = (text: string): string =>
  text.replace(inUnits, found =>
    String(
      [...found.matchAll(part)].reduce((sum, [, digits = '', behind = '']) => {
        const factor = Array.from(behind, unit => units[unit] ?? 1).reduce((product, each) => product * each, 1)
        return sum + Math.round(Number(digits.replaceAll(',', '')) * factor)
      }, 0),
    ),
  )

/** "35 тыс.", "2 Mio.", "5k": whoever left this out would read 35, 2 and 5. */
export const isLargeUnit = (behindNumber: string): boolean =>
  /^\s*(?:k|тыс|млн|млрд|tsd|mio|mrd|mil|mila|mln|mlrd|mn|bn|thousand|tausend|(?:m|b)illion(?:s|en)?|milliarden?)(?!\p{L})/iu.test(
    behindNumber,
  )
