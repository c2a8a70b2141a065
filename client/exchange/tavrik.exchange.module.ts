import { module } from '#client/core'
import { makeListImporters } from './import/importers'

export default module('tavrik.exchange', { requires: ['tavrik.ui'] }).factory(
  'TavrikListImporters',
  ['appConfig'],
  makeListImporters,
)
