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
