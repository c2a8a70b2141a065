import { defineElements } from '#client/shell'

const filesElements = defineElements({
  'tavrik-user-files-view': () => import('./user-files-view').then(file => file.UserFilesView),
})
export default filesElements

declare module '#client/shell' {
  interface Elements extends FilesElements {}
}
type FilesElements = typeof filesElements
