/*
 * Has `checkOwners` run on changes, so that its error can refuse them.
 */
import { defineConsequences } from '../consequences'
import { checkOwners } from './owners'

export default defineConsequences({ check: checkOwners })
