/*
 * Hands the cases about accesses to the common action suite.
 */
import cases from './accesses.cases'
import { testActions } from './suite'

testActions(cases)
