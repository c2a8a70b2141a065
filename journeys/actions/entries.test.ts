/*
 * Hands the cases for single entries to the shared testActions.
 */
import cases from './entries.cases'
import { testActions } from './suite'

testActions(cases)
