import { testActions } from './suite'
import cases from './workspaces.cases'

testActions(cases)
