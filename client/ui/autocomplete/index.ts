export { type Autocomplete, type AutocompleteOptions, makeAutocomplete } from './autocomplete'
export { mentions } from './mentions'
export type { Suggestion } from './suggestion-menu'
