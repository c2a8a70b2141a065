import { module } from '#client/core'
import { backgroundThemes } from '#shared/constants/data-model/backgrounds'
import { backgroundsNeeds, makeBackgroundsService } from './backgrounds-service'
import { themeClasses } from './looks'

/** Read by the start page before anything is drawn. Absent while the device decides. */
const lastThemeKey = 'tavrik-theme'

export default module('tavrik.themes', { requires: ['mobrin.authentication'] })
  .factory('BackgroundsService', backgroundsNeeds, makeBackgroundsService)
  .run(
    ['BackgroundsService', 'LocalStorageService'],
    ({ BackgroundsService: { activeBackground$, settings$ }, LocalStorageService }) => {
      const remember = () => {
        const background = activeBackground$.getValue()
        const { dark, backgroundId } = settings$.getValue()
        if (!background || background.listId) return
        if (typeof dark === 'boolean' || backgroundId)
          LocalStorageService.setItem(lastThemeKey, themeClasses[background.theme])
        else LocalStorageService.removeItem(lastThemeKey)
      }
      settings$.onChange(remember)
      activeBackground$.onChange(background => {
        if (!background) return
        const { body } = document
        body.classList.remove(...Object.values(themeClasses))
        body.classList.add(
          themeClasses[background.theme] ?? themeClasses[backgroundThemes.LIGHT],
          'tavrik-theme-loaded',
        )
        // The bars of the browser and of the phone take the colour of the desk.
        const desk = getComputedStyle(body).getPropertyValue('--tav-surface-app')
        for (const meta of document.querySelectorAll('meta[name=theme-color]')) meta.setAttribute('content', desk)
        remember()
      })
    },
  )
