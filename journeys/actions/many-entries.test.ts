/*
 * Runs the shared suite over each action in these cases.
 */
import cases from './many-entries.cases'
import { testActions } from './suite'

testActions(cases)
