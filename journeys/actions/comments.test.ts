/*
 * Hands the cases about comments to the common action suite.
 */
import cases from './comments.cases'
import { testActions } from './suite'

testActions(cases)
