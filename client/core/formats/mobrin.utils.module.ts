import { module } from '../module'
import { makeFormatService } from './format-service'

export default module('mobrin.utils').factory('FormatService', ['AuthenticationService'], ({ AuthenticationService }) =>
  makeFormatService(AuthenticationService.getUserSettings, () => AuthenticationService.getTimezone()),
)
