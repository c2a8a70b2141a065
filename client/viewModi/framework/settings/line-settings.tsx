import type { ViewSettingsProps } from '#client/lists'
import { type CardLook, CardSettings } from './card-settings'

/** Cards in one line have no room for more. */
export const lineLook: CardLook = { maxListElements: 6, imagePosition: 'none' }
export const LineSettings = (props: ViewSettingsProps) => <CardSettings {...props} usual={lineLook} isInLine />
