/*
 * Hands the list cases to the shared testActions.
 */
import cases from './lists.cases'
import { testActions } from './suite'

testActions(cases)
