import { component, type Scope, text } from '#client/core'
import { Button, type MenuItems, MenuToggle } from '#client/ui'

/**
 * The languages to choose from, for a menu. A choice shows at once; what the server refuses is asked about as every
 * change is.
 */
export function languageItems(scope: Scope): MenuItems {
  const { availableLanguages, getSelectedLanguage, chooseLanguage } = scope.service('TavrikLanguageService')
  const toasts = scope.service('ToastService')
  const choose = (key: string) =>
    chooseLanguage(key).catch(() =>
      toasts.error(text('PROFILE.SETTINGS.LANGUAGE.ERROR'), {
        message: text('PROFILE.SETTINGS.LANGUAGE.ERROR_TEXT'),
        uniqueKey: 'tavrik-profile-settings--language-change-failed',
      }),
    )
  return availableLanguages.map(({ key, name }) => ({
    title: name,
    isSelected: key === getSelectedLanguage().key,
    onPress: () => void choose(key),
  }))
}

export const LanguagePicker = component('tavrikLanguagePicker', (_, scope) => {
  const { getSelectedLanguage } = scope.service('TavrikLanguageService')
  return () => (
    <MenuToggle items={() => languageItems(scope)} heading={text('PROFILE.SETTINGS.LANGUAGE.TITLE')}>
      <Button kind="quiet" icon="language">
        {getSelectedLanguage().name}
      </Button>
    </MenuToggle>
  )
})
