export { classes } from './classes'
