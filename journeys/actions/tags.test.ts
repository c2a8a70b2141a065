/*
 * Runs the shared suite over the tag cases.
 */
import { testActions } from './suite'
import cases from './tags.cases'

testActions(cases)
