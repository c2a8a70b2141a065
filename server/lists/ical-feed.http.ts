import { defineHttp } from '../routes'
import { writeIcalFeed } from './ical-feed'

export default defineHttp({
  async 'GET lists/:listAllId/ical/:icalHash'({ database, path, request, address }) {
    const filter = new URL(request.url).searchParams.get('filter')
    const feed = await writeIcalFeed(database, path.listAllId, String(path.icalHash), filter, address)
    return new Response(feed, {
      headers: { 'content-type': 'text/calendar; charset=utf-8', 'cache-control': 'private, max-age=300' },
    })
  },
})
