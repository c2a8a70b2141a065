/*
 * Registers `makeUserTagsService` under the module and service names that `loadUserTags` asks for,
 * so these names have to match.
 */
import { module } from '#client/core'
import type texts from '#localization/en/tags.json'
import { makeUserTagsService } from './user-tags-service'

export default module('tavrik.addons.user').factory(
  'TavrikUserTagsService',
  ['TavrikStore', 'AuthenticationService'],
  makeUserTagsService,
)

declare module '#client/core' {
  interface Texts extends TagTexts {}
}
type TagTexts = typeof texts
