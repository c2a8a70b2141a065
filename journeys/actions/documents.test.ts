/*
 * Hands the document cases to the shared testActions.
 */
import cases from './documents.cases'
import { testActions } from './suite'

testActions(cases)
