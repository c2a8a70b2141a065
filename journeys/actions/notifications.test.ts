/*
 * Runs the shared suite over the notification and reminder cases.
 */
import cases from './notifications.cases'
import { testActions } from './suite'

testActions(cases)
