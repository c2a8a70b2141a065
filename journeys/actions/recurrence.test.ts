/*
 * Runs the shared suite over the recurrence cases.
 */
import cases from './recurrence.cases'
import { testActions } from './suite'

testActions(cases)
