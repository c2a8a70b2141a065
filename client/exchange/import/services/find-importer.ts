import type { Scope } from '#client/core'
import type { ListImporter } from '../define-importer'

/** A wizard whose importer this product does not offer was opened by mistake. */
export function getImporter(scope: Scope, key: string): ListImporter {
  const importer = scope.service('TavrikListImporters')[key]
  if (!importer) throw new Error(`The importer ${key} is not available in this context.`)
  return importer
}
