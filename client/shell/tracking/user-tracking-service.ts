/**
 * `TavrikUserTrackingService`: what advertising networks and the counter of the registration are told. It is there only
 * where such services are set up: others look for it with `findService`.
 */
import { loadScript, type Needs, ObservableValue } from '#client/core'
import type { Conversion, Conversions, TrackingSettings } from '#contract/page-settings'
import { openGoogleAds, openLinkedIn, openMicrosoftAds } from './ad-networks'
import { makeRedaction } from './redact'

export interface TavrikUserTrackingService {
  isErrorTrackingEnabled(): boolean
  /** Once a page. */
  startStatCounter(): void
  trackRegisterConversion(): void
  trackEmailVerificationConversion(): void
}

declare module '#client/core' {
  interface Services {
    TavrikUserTrackingService: TavrikUserTrackingService
  }
}

interface Network<Value> {
  conversions: Conversions<Value>
  open(): (value: Value) => void
}

export function makeUserTrackingService({
  globals,
  TavrikUrlService,
}: Needs<'globals' | 'TavrikUrlService'>): TavrikUserTrackingService {
  const { environment, isMobileApp, appType } = globals
  const { counter, googleAds, microsoftAds, linkedIn }: TrackingSettings = globals.services.tracking ?? {}
  const isUsageTracked = environment === 'production'
  const { redactAddress } = makeRedaction(TavrikUrlService)

  /** These scripts read the page's address themselves. One that lets somebody in is left before they come. */
  function whenAddressHasNoSecret(action: () => void): void {
    ObservableValue.when(
      TavrikUrlService.state$,
      () => redactAddress(location.href) === location.href,
      () => action(),
    )
  }

  function trackIn<Value>({ conversions, open }: Network<Value>): (event: Conversion) => void {
    let report: ((value: Value) => void) | undefined
    return event => {
      const value = conversions[appType]?.[event]
      if (value === undefined) return
      report ??= open()
      report(value)
    }
  }
  const networks = [
    googleAds && trackIn({ conversions: googleAds.conversions, open: () => openGoogleAds(googleAds) }),
    microsoftAds && trackIn({ conversions: microsoftAds.conversions, open: () => openMicrosoftAds(microsoftAds) }),
    linkedIn && trackIn({ conversions: linkedIn.conversions, open: () => openLinkedIn(linkedIn) }),
  ]
  function track(event: Conversion): void {
    if (isUsageTracked && !isMobileApp)
      whenAddressHasNoSecret(() => {
        for (const tell of networks) tell?.(event)
      })
  }

  let isCounting = false
  return {
    isErrorTrackingEnabled: () => environment !== 'development',
    startStatCounter() {
      if (!counter || !isUsageTracked || isCounting) return
      isCounting = true
      whenAddressHasNoSecret(() => {
        Object.assign(globalThis, counter.values)
        loadScript(counter.scriptUrl).catch(error => console.warn('The page counter did not come', error))
      })
    },
    trackRegisterConversion: () => track('REGISTER'),
    trackEmailVerificationConversion: () => track('EMAIL_VERIFICATION'),
  }
}
