/*
 * Reads the query of an export, folding the repeated keys of each array parameter into one JSON
 * text before readQuery checks it.
 */
import { TavrikError } from '#shared/errors'
import type { Descriptions, ParametersOf } from '#shared/validate'
import { readQuery } from '../core/formats'

function readMember(name: string, text: string): unknown {
  try {
    return /^(?:[[{]|\d+$|null$)/.test(text) ? JSON.parse(text) : text
  } catch {
    throw new TavrikError('API_VALIDATION_FAILED', `${name} can't be read`)
  }
}

/** Pages name a list by repeating its key, everybody else as one JSON text: both are read. */
export function readExportQuery<D extends Descriptions>(request: Request, descriptions: D): ParametersOf<D> {
  const given = new URL(request.url).searchParams
  const texts = Object.fromEntries(given)
  for (const [name, { type }] of Object.entries(descriptions)) {
    if (!given.has(name) || ![type].flat().includes('array')) continue
    // A JSON array opens by one level and null drops out: ids=1&ids=[2,3]&ids=null becomes
    // [1,2,3]. fromEntries above kept just the last text of a repeated key.
    texts[name] = JSON.stringify(given.getAll(name).flatMap(text => readMember(name, text) ?? []))
  }
  return readQuery(texts, descriptions) as ParametersOf<D>
}
