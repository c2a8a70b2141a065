export { LanguagePicker, languageItems } from './language-picker'
export type { Language, TavrikLanguageService } from './language-service'
export { loadWordingsOf } from './wordings'
