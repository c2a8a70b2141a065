/*
 * Hands the cases for entry files to the shared testActions.
 */
import cases from './entry-files.cases'
import { testActions } from './suite'

testActions(cases)
