export { CustomCursor } from './custom-cursor'
export { showsTap } from './tapped'
