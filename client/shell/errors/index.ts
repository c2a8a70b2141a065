export type { ErrorDialogService } from './error-dialog-service'
