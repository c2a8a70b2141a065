/*
 * Hands the field cases to the shared testActions.
 */
import cases from './elements.cases'
import { testActions } from './suite'

testActions(cases)
