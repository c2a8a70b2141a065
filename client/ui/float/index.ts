export { FloatableModal } from './floatable-modal'
