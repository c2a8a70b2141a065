import { expect, onTestFinished, test, vi } from 'vitest'
import texts from '#localization/en/ui.date.json'
import { getLocalizedUserSettings, getUserSettingsWithDefaults } from '#shared/settings/settings'
import { setTexts } from '../text/texts'
import { type FormatService, makeFormatService } from './format-service'

const at = (day: number, hour = 9) => new Date(2031, 2, day, hour, 5).getTime()
const serviceFor = (language: string, timezone?: string) =>
  makeFormatService(
    () => getUserSettingsWithDefaults(getLocalizedUserSettings(language)),
    () => timezone,
    () => at(12),
  )
type Call = (format: FormatService) => string

test.each<[string, string, Call]>([
  ['1,234.568', '1.234,568', format => format.formatDecimalNumber(1234.5678)],
  ['1.2 thousand', '1,2 Tausend', format => format.formatCompactNumber(1200)],
  ['3 hours', '3 Stunden', format => format.formatDuration(3, 'hour')],
  ['03/12/2031 9:05 AM', '12.03.2031 09:05', format => format.formatDateTime(at(12))],
  ['', '', format => [0, '', 'soon', null].map(format.formatDate).join('') + format.dateLocaleHumanized('soon')],
  ['Yesterday 11:05 PM', 'Gestern 23:05', format => format.dateLocaleHumanized(at(11, 23))],
  ['in 2 days', 'in 2 Tagen', format => format.dateLocaleHumanized(at(14, 1), false)],
  ['03/20/2031', '20.03.2031', format => format.dateLocaleHumanized(at(20), false)],
  ['Today', 'Heute', format => format.dateLocaleDurationHumanized(at(12, 11))],
  ['in 2 hours', 'in 2 Stunden', format => format.dateLocaleDurationHumanized(at(12, 11), true)],
  ['10 days ago 9:05 AM', 'vor 10 Tagen 09:05', format => format.dateLocaleDurationHumanized(at(2))],
])('%s, in German %s', (english, german, call) =>
  expect([call(serviceFor('en')), call(serviceFor('de'))]).toEqual([english, german]),
)

test('a moment is told by the clock of the account, and a day stays that day', () => {
  const [west, east] = ['Pacific/Pago_Pago', 'Pacific/Kiritimati'].map(zone => {
    const { formatDateTime, formatDate } = serviceFor('de', zone)
    return [formatDateTime('2031-03-12T10:30:00.000Z'), formatDate('2031-03-12')]
  })
  expect([west, east]).toEqual([
    ['11.03.2031 23:30', '12.03.2031'],
    ['13.03.2031 00:30', '12.03.2031'],
  ])
})

function refuse(): never {
  throw new RangeError('Not supported')
}

test('where the browser knows no currencies and units, the usual ones are written all the same', () => {
  setTexts(texts)
  const refusing = vi.spyOn(Intl, 'NumberFormat').mockImplementation(refuse)
  onTestFinished(() => refusing.mockRestore())
  const { formatCurrency, formatBytes, formatDuration } = serviceFor('en')
  expect([
    formatCurrency(12, 'eur'),
    formatCurrency(-5.5, 'usd'),
    formatBytes(2048, 'byte'),
    formatDuration(1, 'hour'),
    formatDuration(0, 'hour'),
  ]).toEqual(['12€', '-$5.50', '2,048 byte', '1 hour', '0 hours'])
  expect(() => formatCurrency(1, 'chf')).toThrow('Invalid currency code: chf')
})
