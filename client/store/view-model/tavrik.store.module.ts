/*
 * Makes the view class injectable as `ViewModel`, built with its services.
 */
import { module } from '#client/core'
import { makeViewModel, viewModelNeeds } from './view-model'

export default module('tavrik.store').factory('ViewModel', viewModelNeeds, makeViewModel)
