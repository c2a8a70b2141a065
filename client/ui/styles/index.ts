export { classes } from './classes'
export { marksWhenFull } from './marks-when-full'
