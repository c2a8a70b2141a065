/**
 * The advertising networks that are told of a conversion: who came by one of their advertisements, and stayed. Each sets
 * itself up at its first conversion. Where its script doesn't come, what it would be told stays here.
 */
import { loadScript } from '#client/core'
import type { TrackingSettings } from '#contract/page-settings'

/** Tells a network of one conversion, by the name or number that it has there. */
type Report<Value> = (value: Value) => void
type Settings<Name extends keyof TrackingSettings> = Omit<NonNullable<TrackingSettings[Name]>, 'conversions'>

/** As the networks describe them: their scripts look for these, and take their place. */
declare global {
  var dataLayer: unknown[] | undefined
  var uetq: { push(...record: unknown[]): unknown } | undefined
  var UET: (new (options: { ti: string; q: unknown }) => { push(...record: unknown[]): unknown }) | undefined
  var _linkedin_data_partner_ids: string[] | undefined
  var lintrk: ((command: 'track', data: { conversion_id: number }) => void) & { q?: unknown[] }
}

const load = (url: string) =>
  loadScript(url).then(
    () => true,
    error => {
      console.warn('A script of an advertising network did not come', error)
      return false
    },
  )

export function openGoogleAds({ scriptUrl, account }: Settings<'googleAds'>): Report<string> {
  globalThis.dataLayer ??= []
  const layer = globalThis.dataLayer
  // Its script tells commands from other things by their being `arguments`.
  function send(..._command: unknown[]): void {
    // biome-ignore lint/complexity/noArguments: see above
    layer.push(arguments)
  }
  send('set', 'allow_ad_personalization_signals', false)
  send('js', new Date())
  send('config', account)
  void load(`${scriptUrl}${scriptUrl.includes('?') ? '&' : '?'}id=${encodeURIComponent(account)}`)
  return label => send('event', 'conversion', { send_to: `${account}/${label}` })
}

export function openMicrosoftAds({ scriptUrl, tag }: Settings<'microsoftAds'>): Report<string> {
  const queue: unknown[] = []
  globalThis.uetq ??= queue
  void load(scriptUrl).then(isLoaded => {
    if (!isLoaded || !globalThis.UET) return
    globalThis.uetq = new globalThis.UET({ ti: tag, q: globalThis.uetq })
    globalThis.uetq.push('pageLoad')
  })
  return action => void globalThis.uetq?.push('event', action, {})
}

export function openLinkedIn({ scriptUrl, partner }: Settings<'linkedIn'>): Report<number> {
  globalThis._linkedin_data_partner_ids ??= []
  globalThis._linkedin_data_partner_ids.push(partner)
  if (!globalThis.lintrk) {
    const queue: unknown[] = []
    globalThis.lintrk = Object.assign((...command: unknown[]) => void queue.push(command), { q: queue })
  }
  void load(scriptUrl)
  return conversion => globalThis.lintrk('track', { conversion_id: conversion })
}
