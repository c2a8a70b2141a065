/*
 * Registers the picture pool as a service and adds the image texts to the known text keys.
 */
import { module } from '#client/core'
import type texts from '#localization/en/ui.image.json'
import { makeSrcPool } from './src-pool'

export default module('tavrik.ui').factory('TavrikUiSrcPool', ['HttpService', 'DeviceShell'], makeSrcPool)

declare module '#client/core' {
  interface Texts extends ImageTexts {}
}
type ImageTexts = typeof texts
