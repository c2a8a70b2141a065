/** Begins with the server, which so refuses a wrong bound at once. */
export { limits as default } from './limits'
