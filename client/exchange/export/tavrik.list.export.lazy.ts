import { module } from '#client/core'
import { makeListExportService } from './export-service'

export default module('tavrik.list.export').factory(
  'ListExportService',
  ['TavrikStore', 'ElementsTextTemplates', 'FormatService'],
  makeListExportService,
)
