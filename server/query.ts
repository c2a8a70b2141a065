import { checked } from '#contract/check'
import { TavrikError } from '#shared/errors'
import type { Descriptions } from '#shared/validate'

/** Addresses hold texts only: reads each as the type that its description names, and checks them. */
export function readQuery(given: Record<string, string>, descriptions: Descriptions = {}): Record<string, unknown> {
  const values = Object.entries(given).flatMap(([name, text]) => {
    const description = descriptions[name]
    return description ? [[name, readValue(name, text, [description.type ?? []].flat())]] : []
  })
  return checked(Object.fromEntries(values), descriptions)
}

function readValue(name: string, text: string, types: readonly string[]): unknown {
  if (text === 'null' && types.includes('null')) return null
  if (types.includes('string')) return text
  if (types.includes('number') && text.trim() !== '') return Number(text)
  try {
    return JSON.parse(text)
  } catch {
    throw new TavrikError('API_VALIDATION_FAILED', `${name} can't be read`)
  }
}
