/**
 * Milliseconds that views wait after a change of the filter before they load or count anew, since people go on typing.
 */
export const debounceValueForReloadingViewsAfterFilterChanged = 500
