/*
 * Hands the cases for list and workspace files to the shared testActions.
 */
import cases from './files.cases'
import { testActions } from './suite'

testActions(cases)
