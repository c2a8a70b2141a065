export { hasUnsavedText } from './unsaved-text'
