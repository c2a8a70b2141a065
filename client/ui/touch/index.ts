export { showsTap } from './tapped'
