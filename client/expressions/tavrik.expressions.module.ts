import { module } from '#client/core'
import { makeExpressionPlaceholderService } from './placeholder-service'

export default module('tavrik.expressions').factory(
  'ExpressionPlaceholderService',
  ['TavrikStore', 'AuthenticationService'],
  makeExpressionPlaceholderService,
)
