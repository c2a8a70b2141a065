/** Exports are asked for by an address alone, so that their values all stand in its query. */
import type { Needs } from '#client/core'
import { type AllId, askedFor } from '#contract/define'

type ExportName = 'GET lists/:listAllId/export' | 'GET lists/:listAllId/simple-export' | 'GET workspaces/:workspaceAllId/export'

const written = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value))

/** A list stands there as its key, once for each of its values. What has no value is left out. */
function queryOf(values: object): URLSearchParams {
  const given = Object.entries(values).flatMap(([key, value]) => [value ?? []].flat().map(each => [key, written(each)]))
  return new URLSearchParams(given)
}

export async function fetchExport(
  http: Needs<'HttpService'>['HttpService'],
  name: ExportName,
  path: Record<string, AllId>,
  values: object,
  { asBytes = false } = {},
): Promise<unknown> {
  const response = await http.fetch(`/api/v1/${askedFor(name, [path]).address}?${queryOf(values)}`)
  return asBytes ? response.arrayBuffer() : response.json()
}
