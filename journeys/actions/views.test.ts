import { testActions } from './suite'
import cases from './views.cases'

testActions(cases)
