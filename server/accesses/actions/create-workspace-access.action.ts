/*
 * Binds CREATE_WORKSPACE_ACCESS to the shared createAccess, without a preparing step.
 */
import { createAccess, defineAccessAction } from '../sharing'

export default defineAccessAction('CREATE_WORKSPACE_ACCESS', createAccess)
