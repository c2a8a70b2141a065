export { EditUserProfileRows } from './edit-user-profile-rows'
