import { expectedEverywhere, foundEverywhere } from './everywhere.cases'

postMessage([Temporal.Now.timeZoneId(), foundEverywhere(), expectedEverywhere()])
