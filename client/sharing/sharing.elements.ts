import { defineElements } from '#client/shell'

const sharingElements = defineElements({
  'tavrik-list-members-button': () => import('./members/members-button').then(file => file.ListMembersButton),
  'tavrik-workspace-members-button': () => import('./members/members-button').then(file => file.WorkspaceMembersButton),
  'tavrik-prepared-accesses': () => import('./prepared/prepared-accesses').then(file => file.PreparedAccesses),
  'tavrik-iframe-footer': () => import('./publishing/frame-footer').then(file => file.FrameFooter),
})
export default sharingElements

declare module '#client/shell' {
  interface Elements extends SharingElements {}
}
type SharingElements = typeof sharingElements
