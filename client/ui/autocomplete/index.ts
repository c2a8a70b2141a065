export { type Autocomplete, type AutocompleteOptions, makeAutocomplete } from './autocomplete'
export type { Suggestion } from './suggestion-menu'
