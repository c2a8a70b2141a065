/*
 * Hands the cases about connections to the common action suite.
 */
import cases from './connections.cases'
import { testActions } from './suite'

testActions(cases)
