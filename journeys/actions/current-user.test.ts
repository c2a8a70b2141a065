/*
 * Hands the cases for the current user to the shared testActions.
 */
import cases from './current-user.cases'
import { testActions } from './suite'

testActions(cases)
