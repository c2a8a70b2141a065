/** `TavrikListImporters`: the importers that this product offers, by their keys. */
import { sortBy } from 'es-toolkit'
import { type Needs, tavrikIsOnMobile } from '#client/core'
import type { ListImporter } from './define-importer'

export type ListImporters = Readonly<Record<string, ListImporter>>

declare module '#client/core' {
  interface Services {
    TavrikListImporters: ListImporters
  }
}

const files = import.meta.glob<ListImporter>('./**/*.importer.ts', { eager: true, import: 'default' })

export function makeListImporters(
  { appConfig, globals }: Needs<'appConfig' | 'globals'>,
  found: readonly ListImporter[] = Object.values(files),
): ListImporters {
  const isSupported = appConfig.get('supportsListImporter')
  const isConnected = ({ service }: ListImporter) => !service || Boolean(globals.services?.[service])
  const offered = found.filter(
    importer => (importer.isForPhones || !tavrikIsOnMobile) && isConnected(importer) && isSupported(importer),
  )
  return Object.fromEntries(
    sortBy(offered, ['sortOrder', ({ service }) => !service]).map(importer => [importer.key, importer]),
  )
}
