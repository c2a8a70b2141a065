/*
 * Runs the shared suite over the organization cases.
 */
import cases from './organizations.cases'
import { testActions } from './suite'

testActions(cases)
