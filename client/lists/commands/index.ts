export { describeDependents } from './dependents'
export { pathOfWorkspace } from './places'
export { rightsOnList, rightsOnWorkspace } from './rights'
export { findWorkedOut, loadLinkedElements, nameWithLists, nameWorkedOut } from './worked-out'
