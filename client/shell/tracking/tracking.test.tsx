import { expect, onTestFinished, test, vi } from 'vitest'
import type { Services } from '#client/core'
import type { TrackingSettings } from '#contract/page-settings'
import { openTestPage } from '../../testing'
import { found } from '../modules'
import { registerStates } from '../routes/register'
import { reportErrors } from './error-tracking'
import { makeRedaction } from './redact'
import { makeUserTrackingService } from './user-tracking-service'

const secret = 'S3cret-9f8e'

test('no address that is reported lets anybody in', async () => {
  const { application } = await openTestPage()
  registerStates(application.get('TavrikRouter'), application, found)
  const urls = application.get('TavrikUrlService')
  const { redactAddress, redactReport } = makeRedaction(urls)
  const addresses = [
    `/verify-email/abc?timestamp=1&hash=${secret}&didRegister=true`,
    `/password-reset/u1/${secret}`,
    `/organization-invite/${secret}?userShortId=u1`,
    `/organization-acquisition/${secret}`,
    `/login?code=${secret}`,
    `/login?nextState=${encodeURIComponent(`/password-reset/u1/${secret}`)}`,
    `/api/v1/auth/google/callback?state=${secret}&code=${secret}`,
    `/home#access_token=${secret}`,
  ]
  for (const address of addresses) {
    const whole = location.origin + address
    expect(
      [redactAddress(address), redactAddress(whole), `file:///index.html#!${address}`].map(redactAddress).join(),
    ).not.toContain(secret)
    const report = { request: { url: whole }, exception: [{ value: `GET ${whole} failed` }], transaction: address }
    expect(JSON.stringify(redactReport(report))).not.toContain(secret)
  }
  const list = `${location.origin}/c/x7/harbour?v=b2#top`
  expect(redactReport({ url: list, at: 5, tags: null })).toEqual({ url: list, at: 5, tags: null })
})

const script = (code: string) => URL.createObjectURL(new Blob([code], { type: 'text/javascript' }))

async function openTracking(tracking: TrackingSettings, globals: Partial<Services['globals']> = {}) {
  const { application } = await openTestPage()
  const own = application.get('globals')
  const urls = application.get('TavrikUrlService')
  const needed = {
    globals: { ...own, environment: 'production', ...globals, services: { tracking } } as Services['globals'],
    TavrikUrlService: urls,
    AuthenticationService: application.get('AuthenticationService'),
  }
  return { needed, service: makeUserTrackingService(needed) }
}

test('networks are told of each conversion, with one script a page, and only where people use a browser', async () => {
  onTestFinished(() => {
    globalThis.dataLayer = undefined
    vi.restoreAllMocks()
  })

  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const googleAds = {
    scriptUrl: 'https://ads.example/tag',
    account: 'AW-1',
    conversions: { base: { REGISTER: 'signed-up' } },
  } as const
  for (const globals of [{ environment: 'staging' }, { isMobileApp: true }] as const)
    (await openTracking({ googleAds }, globals)).service.trackRegisterConversion()
  expect(globalThis.dataLayer).toBeUndefined()

  const appended = vi.spyOn(document.head, 'append')
  const { service } = await openTracking({ googleAds })
  service.trackRegisterConversion()
  service.trackRegisterConversion()
  service.trackEmailVerificationConversion()
  const told = (globalThis.dataLayer ?? []).map(command => [...(command as IArguments)])
  expect(told.filter(([name]) => name === 'event')).toEqual(
    Array(2).fill(['event', 'conversion', { send_to: 'AW-1/signed-up' }]),
  )
  expect(appended).toHaveBeenCalledTimes(1)
})

test('errors are reported with the number of the user, and nothing that lets anybody in', async () => {
  onTestFinished(() => {
    globalThis.Sentry = undefined
  })
  const { needed } = await openTracking({})
  const scriptUrl = script(
    'Sentry = { init: options => (Sentry.options = options), setUser: user => (Sentry.user = user) }',
  )
  await reportErrors({ scriptUrl, dsn: 'https://key@errors.example/1' }, needed)
  const agent = globalThis.Sentry as unknown as { options: { beforeSend(report: object): object }; user: object }
  expect(agent.user).toEqual({ id: String(needed.AuthenticationService.getCurrentUserId()) })
  const sent = agent.options.beforeSend({ request: { url: `${location.origin}/login?code=${secret}` } })
  expect(sent).toEqual({ request: { url: `${location.origin}/login?code=redacted` } })
})
