import { makeAttempts, Problem } from '#client/account'
import { ObservableValue, peek, type Scope, text } from '#client/core'
import {
  DialogContent,
  DialogHeader,
  defineDialog,
  Form,
  type IconName,
  ListRow,
  ListSection,
  MenuToggle,
} from '#client/ui'
import type { OwnedPlace, UnsettledPlace } from '#contract/leaving'
import { createUUID } from '#shared/utils/random'

const icons = {
  List: 'list',
  Workspace: 'folder',
  Organization: 'building',
  Server: 'server',
} as const satisfies Record<OwnedPlace['resourceType'], IconName>
const keyOf = ({ resourceType, resourceId }: OwnedPlace) => `${resourceType} ${resourceId}`

const nameOf = ({ resourceType, name }: UnsettledPlace) =>
  resourceType === 'Server' ? text('LEAVING.SERVER_NAME') : name
function describe({ resourceType, contents }: UnsettledPlace): string | undefined {
  if (resourceType === 'Server') return text('LEAVING.SERVER')
  if (resourceType === 'Organization') return text('LEAVING.ORGANIZATION')
  return contents.length ? text('LEAVING.CONTENTS', { count: contents.length }) : undefined
}

/** An organization gets a second administrator: it passes to them with the account. */
async function handOver(scope: Scope, { resourceType, resourceId: id }: OwnedPlace, userId: number): Promise<unknown> {
  const store = scope.service('TavrikStore')
  const options = { waitForServerResponse: true, manualErrorHandling: true, addToUndoStack: false }
  if (resourceType === 'List') return store.dispatch(store.list({ id }).transferOwnership({ userId }), options)
  if (resourceType === 'Workspace')
    return store.dispatch(store.workspace({ id }).transferOwnership({ userId }), options)
  if (resourceType === 'Server') return scope.service('HttpService').ask('PUT admin/successor', { userId })
  const accesses = store.organizationAccesses({ organizationId: id })
  const present = (await accesses.load()).find(access => access.userId === userId)
  const roleId = 'organizationAdmin'
  return present
    ? store.dispatch(accesses.update({ uuid: present.uuid, roleId }), options)
    : store.dispatch(accesses.create({ uuid: createUUID(), userId, roleId }), options)
}

/** Everything that others work in gets somebody who looks after it, before the account goes. */
export const OwnershipTransferBeforeAccountDeletionDialog = defineDialog<{ places: readonly UnsettledPlace[] }, null>(
  'OwnershipTransferBeforeAccountDeletionDialog',
  { size: 'medium' },
  (props, scope, $dialog) => {
    const places$ = ObservableValue<readonly UnsettledPlace[]>(peek(props.places$))
    /** By the key of a place. Without a choice it is the one who may do most there. */
    const chosenIds$ = ObservableValue<Readonly<Record<string, number>>>({})
    const { attempt, failure$, sayProblem } = makeAttempts()
    const successorOf = (place: UnsettledPlace) =>
      place.successors.find(({ id }) => id === chosenIds$.getValue()[keyOf(place)]) ?? place.successors[0]

    async function handOverAll(): Promise<void> {
      for (const place of peek(places$)) {
        const userId = successorOf(place)?.id
        if (userId === undefined) continue
        // What lies within first: afterwards it may be out of reach.
        for (const each of [...place.contents, place]) await handOver(scope, each, userId)
      }
    }
    $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
      if (isCancel) return reject()
      await attempt(handOverAll)
      const left = await scope
        .service('HttpService')
        .ask('GET users/me/unsettled-places')
        .catch(() => peek(places$))
      // Something may have been handed over before it failed, or shared since.
      places$.setValue(left)
      if (!peek(failure$) && !peek(places$).length) resolve(null)
    })

    const drawPlace = (place: UnsettledPlace) => {
      const successor = successorOf(place)
      const key = keyOf(place)
      return (
        <MenuToggle
          key={key}
          heading={nameOf(place)}
          isAtEnd
          items={() =>
            place.successors.map(({ id, fullname }) => ({
              title: fullname,
              isSelected: id === successor?.id,
              onPress: () => chosenIds$.setValue({ ...peek(chosenIds$), [key]: id }),
            }))
          }
        >
          <ListRow
            icon={icons[place.resourceType]}
            title={nameOf(place)}
            subTitle={describe(place)}
            right={successor?.fullname}
            opens="dropdown"
            onPress={() => {}}
          />
        </MenuToggle>
      )
    }
    return () => (
      <>
        <DialogHeader title={text('LEAVING.TITLE')} submit={text('LEAVING.HAND_OVER')} />
        <DialogContent>
          <Form onSubmit={() => $dialog.submit()}>
            <p>{text('LEAVING.WHY')}</p>
            <ListSection>{places$.getValue().map(drawPlace)}</ListSection>
            <Problem>{sayProblem()}</Problem>
          </Form>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OwnershipTransferBeforeAccountDeletionDialog: typeof OwnershipTransferBeforeAccountDeletionDialog
  }
}
