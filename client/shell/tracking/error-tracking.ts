/** Reports the page's uncaught errors to the server of whoever runs it, with the number of the user and nothing else. */
import { loadScript, type Needs } from '#client/core'
import type { TrackingSettings } from '#contract/page-settings'
import { makeRedaction } from './redact'

/** As much of the SDK as is used here. */
interface ErrorAgent {
  init(options: {
    dsn: string
    environment: string
    release: string
    /** Steps before the error would tell what people have read and typed. */
    maxBreadcrumbs: 0
    beforeSend(report: object): object
  }): void
  setUser(user: { id: string }): void
}

declare global {
  var Sentry: ErrorAgent | undefined
}

export async function reportErrors(
  { scriptUrl, dsn }: NonNullable<TrackingSettings['errors']>,
  { globals, AuthenticationService, TavrikUrlService }: Needs<'globals' | 'AuthenticationService' | 'TavrikUrlService'>,
): Promise<void> {
  await loadScript(scriptUrl)
  const agent = globalThis.Sentry
  if (!agent) return
  agent.init({
    dsn,
    environment: globals.environment,
    release: globals.version,
    maxBreadcrumbs: 0,
    beforeSend: makeRedaction(TavrikUrlService).redactReport,
  })
  let last: string | undefined
  AuthenticationService.currentUser$.stream(user => {
    const id = user ? String(user.id) : ''
    if (id !== last) agent.setUser({ id })
    last = id
  })
}
