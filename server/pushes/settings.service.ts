/** Begins with the server, which so refuses a key that it can't read: else no phone would hear of anything. */
export { pushSetup as default } from './settings'
