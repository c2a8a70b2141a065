export { pathOfWorkspace } from './places'
export { rightsOnList, rightsOnWorkspace } from './rights'
export { findWorkedOut } from './worked-out'
