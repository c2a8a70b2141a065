import { module } from '#client/core'

/** Loading it brings all areas, whose services the widgets use. */
export default module('tavrik.userWidgets', { requires: ['tavrik.widgets'] })
