import { start } from './start'

start().catch(reportError)
