import type { Scope } from '#client/core'

/** First comes what others would lose. Rejects when people think better of it. */
export async function deleteAccount(scope: Scope): Promise<void> {
  const dialogs = scope.service('TavrikUiDialogService')
  const places = await scope.service('HttpService').ask('GET users/me/unsettled-places')
  if (places.length) await dialogs.createDialog('OwnershipTransferBeforeAccountDeletionDialog', { places }).open()
  await dialogs.createDialog('AccountDeletionDialog', {}).open()
}
