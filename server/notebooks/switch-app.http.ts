import type { AppType } from '#shared/apps/apps'
import { TavrikError } from '#shared/errors/errors'
import { issueKey } from '../accounts/keys'
import { readNextPath } from '../accounts/links'
import { defineHttp } from '../routes'
import { findAppHosts } from './app-hosts'

/**
 * The way to another app of the suite. Browsers keep a session for one host, so a key that works once signs people in
 * at the other.
 */
export default defineHttp({
  'GET auth/apps/:appType': call => {
    const { database, runtime, caller, path, request } = call
    const here = new URL(request.url)
    const hostname = findAppHosts(runtime, here)[path.appType as AppType]
    if (!hostname) throw new TavrikError('NOT_FOUND')
    const next = readNextPath(call)
    // What only acts for somebody stays within its own rights.
    const key = caller.user && !caller.delegate && issueKey(database, 'session', caller.user.id)
    const location = key ? `/api/v1/auth/login/${key}?${new URLSearchParams({ next })}` : next
    return new Response(null, {
      status: 303,
      headers: { location: `//${hostname}${here.port && `:${here.port}`}${location}`, 'cache-control': 'no-store' },
    })
  },
})
