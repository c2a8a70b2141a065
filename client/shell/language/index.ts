export type { Language, TavrikLanguageService } from './language-service'
