export { nameInSentence } from '#client/core'
