export { SetValueInput } from './set-value-input'
