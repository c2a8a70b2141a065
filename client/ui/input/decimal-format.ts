import { defineContext, type Observable } from '#client/core'
import type { DecimalFormat } from '#shared/formats/numbers'

/**
 * How the person at the screen writes decimals. Whoever knows their settings offers it; until then the language
 * decides.
 */
export const DecimalFormatContext = defineContext<Observable<DecimalFormat>>('decimal format')
