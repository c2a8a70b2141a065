import { module } from '#client/core'
import { storedChoiceKey } from './stored-choice'

/** Whoever signs in finds what they chose before. For newcomers the setup of the app sees to that. */
export default module('tavrik.templates.chosen', { requires: ['mobrin.authentication'] }).run(
  ['AuthenticationService', 'LocalStorageService', 'tavrikLazyLoad'],
  ({ AuthenticationService, LocalStorageService, tavrikLazyLoad }) => {
    AuthenticationService.currentUser$.stream(async user => {
      if (!user || !AuthenticationService.isCurrentAppInstalled() || !LocalStorageService.getItem(storedChoiceKey))
        return
      const { TemplatesService } = await tavrikLazyLoad.load('tavrik.templates', ['TemplatesService'])
      await TemplatesService.createCachedTemplates()
    })
  },
)
