/** Exports are asked for by an address alone, so that their values all stand in its query. */
import type { Needs } from '#client/core'
import { type AllId, askedFor } from '#contract/define'

type ExportName =
  'GET lists/:listAllId/export' | 'GET lists/:listAllId/simple-export' | 'GET workspaces/:workspaceAllId/export'

export async function fetchExport(
  http: Needs<'HttpService'>['HttpService'],
  name: ExportName,
  path: Record<string, AllId>,
  values: object,
  { asBytes = false, signal }: { asBytes?: boolean; signal?: AbortSignal | undefined } = {},
): Promise<unknown> {
  const given = Object.fromEntries(Object.entries(values).filter(([, value]) => value !== null))
  const response = await http.fetch(`/api/v1/${askedFor(name, [{ ...given, ...path }]).address}`, { signal })
  return asBytes ? response.arrayBuffer() : response.json()
}
