import { TavrikError } from '#shared/errors/errors'
import { countAsking } from '../links/count-asking'
import { fetchOutside } from '../links/fetch-outside'
import { defineRoutes } from '../routes'
import { readFeedApart } from './feed-reader'

const maxBytes = 3 * 1024 * 1024
const timeout = 15_000

export default defineRoutes({
  async 'GET ical/events'(call) {
    countAsking(call, 'calendar')
    const address = call.query.url.replace(/^webcals?:/i, 'https:')
    const { status, body } = await fetchOutside(call.runtime, address, {
      headers: { accept: 'text/calendar,*/*;q=0.5' },
      mostBytes: maxBytes,
      timeout,
    })
    if (status >= 300) throw new TavrikError('NOT_FOUND', 'There is no calendar at this address.')
    return readFeedApart({ text: body.toString(), timezone: call.user.timezone }, { whose: call.user.id })
  },
})
