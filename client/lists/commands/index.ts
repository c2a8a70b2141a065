export { pathOfWorkspace } from './places'
export { rightsOnList, rightsOnWorkspace } from './rights'
export { findWorkedOut, loadLinkedElements, nameWorkedOut } from './worked-out'
