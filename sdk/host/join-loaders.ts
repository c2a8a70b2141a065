import type { LoadersByResource } from '../interfaces'

/** Several areas may add functions to one resource. */
export function joinLoaders(areas: readonly LoadersByResource[]): LoadersByResource {
  const joined: Record<string, object> = {}
  for (const [resource, functions] of areas.flatMap(area => Object.entries(area)))
    joined[resource] = { ...joined[resource], ...functions }
  return joined
}
