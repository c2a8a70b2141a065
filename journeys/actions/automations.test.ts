/*
 * Hands the cases about automations to the common action suite.
 */
import cases from './automations.cases'
import { testActions } from './suite'

testActions(cases)
