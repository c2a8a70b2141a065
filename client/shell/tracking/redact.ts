/** Takes out of addresses what lets somebody in, before anything about the page is reported elsewhere. */
import { mapValues } from 'es-toolkit'
import type { Services } from '#client/core'

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

type Urls = Pick<Services['TavrikUrlService'], 'getStateFromUrl' | 'getAbsolutePathOfState'>

const secretNames = /^(hash|code|state|(\w+[_-])?token|(request|api)?key|secret|password|verify)$/i
const redacted = 'redacted'
const parameters = /([?&#])([^=&#?/]+)=([^&#\s]*)/g
const absoluteAddresses = /https?:\/\/[^\s"'<>]+/g

export function makeRedaction({ getStateFromUrl, getAbsolutePathOfState }: Urls) {
  /** One without secrets stays as it is. */
  function redactAddress(address: string): string {
    // The phone app has its path behind a "#".
    const path = /#!?(\/.*)$/.exec(address)?.[1] ?? address
    const target = getStateFromUrl({ url: path })
    const params = mapValues(target?.params ?? {}, (value, name) => redactValue(String(name), value))
    const hasSecret = target && Object.entries(target.params).some(([name, value]) => params[name] !== value)
    // What stands in the path has a name only in the state.
    return redactParameters(hasSecret ? getAbsolutePathOfState(target.name, params) : address)
  }

  /** Also those behind a "#": some sites answer there, with a token. */
  const redactParameters = (address: string): string =>
    address.replace(parameters, (whole, sign: string, name: string, written: string) => {
      const value = decode(written)
      const shown = redactValue(name, value)
      return shown === value ? whole : `${sign}${name}=${encodeURIComponent(String(shown))}`
    })

  /** An address may hold another one, to which people go on. */
  function redactValue(name: string, value: unknown): unknown {
    if (typeof value !== 'string' || !value) return value
    if (secretNames.test(name)) return redacted
    return /^(\/|https?:)/.test(value) ? redactAddress(value) : value
  }

  /** A copy of the whole report, whatever the service has put into it. */
  function redactReport<Report>(report: Report): Report {
    const copy = (value: unknown): unknown => {
      if (typeof value === 'string')
        return value.startsWith('/') ? redactAddress(value) : value.replace(absoluteAddresses, redactAddress)
      if (Array.isArray(value)) return value.map(copy)
      const isRecord = typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype
      return isRecord ? mapValues(value as Record<string, unknown>, copy) : value
    }
    return copy(report) as Report
  }
  return { redactAddress, redactReport }
}
