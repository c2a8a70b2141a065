import { defineElements } from '#client/shell'

const filesElements = defineElements({
  'tavrik-user-files-view': () => import('../screens').then(file => file.screens.UserFilesView()),
})
export default filesElements

declare module '#client/shell' {
  interface Elements extends FilesElements {}
}
type FilesElements = typeof filesElements
