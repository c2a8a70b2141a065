import { component, text } from '#client/core'
import { languageItems } from '#client/shell'
import { ListSection } from '#client/ui'
import { ChoiceRow } from '../choice-row'

export const ProfileLocaleSettings = component('tavrikProfileLocaleSettings', (_, scope) => {
  const { getSelectedLanguage } = scope.service('TavrikLanguageService')
  return () => (
    <ListSection>
      <ChoiceRow title={text('PROFILE.SETTINGS.LANGUAGE.TITLE')} value={getSelectedLanguage().name} items={() => languageItems(scope)} />
    </ListSection>
  )
})
