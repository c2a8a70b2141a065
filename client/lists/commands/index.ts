export { pathOfWorkspace } from './places'
export { rightsOnList, rightsOnWorkspace } from './rights'
