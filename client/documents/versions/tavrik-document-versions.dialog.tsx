import '../documents.css'
import * as Y from 'yjs'
import { carryOut, ObservableValue, peek, tavrikIsOnMobile, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  isConfirmed,
  List,
  ListRow,
  ListSection,
  Loaded,
  load,
  type MenuItems,
  MenuToggle,
} from '#client/ui'
import type { DocumentVersion } from '#contract/documents'
import type { Workspace } from '#contract/lists'
import { createUUID } from '#shared/utils/random'
import type { SyncedDocument } from '../sync/document-editor-logic'
import { revertTo } from './revert'
import { VersionPreview } from './version-preview'

interface VersionsInput {
  documentEditorLogic: Pick<SyncedDocument, 'doc'>
  workspace: Workspace
  canEdit: boolean
}

const newestFirst = (one: DocumentVersion, other: DocumentVersion) =>
  String(other.created_at).localeCompare(String(one.created_at))
const shown = (versions: readonly DocumentVersion[]) =>
  versions.filter(({ deprecated_at }) => !deprecated_at).toSorted(newestFirst)

/** What was saved of a document: to look at, to name, and to go back to. */
export const TavrikDocumentVersionsDialog = defineDialog<VersionsInput>(
  'TavrikDocumentVersionsDialog',
  {
    isForm: false,
    size: 'extra-large',
    title: () => text('DOCUMENT.VERSIONS'),
    dialogClassNames: ['tavrik-ui-dialog--full-height', 'tavrik-ui-dialog--extra-large'],
  },
  ({ documentEditorLogic$, workspace$, canEdit$ }, scope, $dialog) => {
    const { doc } = peek(documentEditorLogic$)
    const workspace = peek(workspace$)
    const workspaceId = workspace.id
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const confirms = scope.service('TavrikConfirmService')
    const formats = scope.service('FormatService')
    const formatDateTime = (moment: string) => formats.dateLocale(moment)
    const accessor = store.documentVersions({ workspaceId })
    const versions = load(scope, async () => shown(await accessor.load()))
    const selected$ = ObservableValue<DocumentVersion | null>(null)

    const current = () => {
      const state = peek(versions.state$)
      return state.at === 'loaded' ? state.value : []
    }
    scope.own(
      accessor.subscribe(changes => {
        if (!changes || 'reloadNeeded' in changes) {
          versions.reload()
          return
        }
        const { added = [], changed = [], removed = [] } = changes
        const gone = new Set(removed.map(({ uuid }) => uuid))
        const all = new Map([...current(), ...changed, ...added].map(version => [version.uuid, version]))
        const left = shown([...all.values()].filter(({ uuid }) => !gone.has(uuid)))
        versions.setValue(left)
        const selected = peek(selected$)
        if (selected) selected$.setValue(left.find(({ uuid }) => uuid === selected.uuid) ?? null)
      }),
    )

    const nameOf = ({ name, created_at }: DocumentVersion) => name || formatDateTime(String(created_at))
    const versionOf = ({ uuid }: { uuid: string }) => store.documentVersion({ uuid, workspaceId })

    const savePresentText = () => versionOf({ uuid: createUUID() }).create({ snapshot: Y.encodeStateAsUpdate(doc) })
    async function createVersion(): Promise<void> {
      try {
        const created = await store.dispatch(savePresentText(), { waitForServerResponse: true })
        if (created && !tavrikIsOnMobile) selected$.setValue(created)
      } catch {
        // The shell has said why.
      }
    }
    async function updateVersionName(version: DocumentVersion): Promise<void> {
      const typed = await confirms.prompt({ title: text('DOCUMENT.VERSION_NAME'), inputValue: nameOf(version) })
      if (typed.trim() && typed.trim() !== nameOf(version))
        await store.dispatch(versionOf(version).update({ name: typed }))
    }
    async function deprecateVersion(version: DocumentVersion): Promise<void> {
      await store.dispatch(versionOf(version).deprecate({}))
      selected$.setValue(null)
    }
    async function revertToVersion(version: DocumentVersion): Promise<void> {
      const isWanted = await isConfirmed(
        confirms.confirm({
          title: text('REVERT_DOCUMENT_CONFIRMATION_DIALOG.TITLE'),
          text: text('REVERT_DOCUMENT_CONFIRMATION_DIALOG.MESSAGE'),
          okButtonText: text('BUTTONS.YES'),
          cancelButtonText: text('BUTTONS.NO'),
        }),
      )
      if (!isWanted) return
      // Colleagues may be writing: what they have added since would be gone for good.
      carryOut(store.dispatch(savePresentText()))
      revertTo(doc, version.snapshot)
      await $dialog.submit()
    }
    async function setSelectedVersion(version: DocumentVersion | null): Promise<void> {
      if (!tavrikIsOnMobile || !version) return selected$.setValue(version)
      const input = { version, workspace, title: nameOf(version), canEdit: peek(canEdit$) }
      const isAsked = (await dialogs.show('TavrikDocumentVersionPreviewDialog', input)) === null
      if (isAsked) await revertToVersion(version)
    }

    const itemsOf = (version: DocumentVersion): MenuItems => [
      { title: text('DOCUMENT.RENAME_VERSION'), icon: 'pencil', onPress: () => carryOut(updateVersionName(version)) },
      {
        title: text('DOCUMENT.DELETE_VERSION'),
        icon: 'trash',
        isDanger: true,
        onPress: () => carryOut(deprecateVersion(version)),
      },
    ]
    const drawVersion = (version: DocumentVersion) => (
      <ListRow
        key={version.uuid}
        title={nameOf(version)}
        subTitle={version.name ? formatDateTime(String(version.created_at)) : undefined}
        aria-current={selected$.getValue()?.uuid === version.uuid}
        onPress={() => setSelectedVersion(version)}
        actions={
          canEdit$.getValue() && (
            <MenuToggle items={() => itemsOf(version)}>
              <Button kind="quiet" size="s" icon="dots" label={text('RICH_TEXT_EDITOR.MORE')} />
            </MenuToggle>
          )
        }
      />
    )

    return () => {
      const selected = selected$.getValue()
      return (
        <>
          <DialogHeader title={text('DOCUMENT.VERSIONS')} />
          <DialogContent class="tavrik-document-versions">
            <div class="tavrik-document-versions__list">
              {canEdit$.getValue() && (
                <Button icon="plus" isWide onPress={createVersion}>
                  {text('DOCUMENT.SAVE_VERSION')}
                </Button>
              )}
              <List>
                <ListSection>
                  {!tavrikIsOnMobile && (
                    <ListRow
                      title={text('DOCUMENT.PRESENT_TEXT')}
                      aria-current={!selected}
                      onPress={() => setSelectedVersion(null)}
                    />
                  )}
                  <Loaded
                    of={versions}
                    empty={<p class="ui-muted tavrik-document-versions__none">{text('DOCUMENT.NO_VERSIONS')}</p>}
                  >
                    {all => all.map(drawVersion)}
                  </Loaded>
                </ListSection>
              </List>
            </div>
            {!tavrikIsOnMobile && (
              <div class="tavrik-document-versions__preview ui-scroll">
                {selected && canEdit$.getValue() && (
                  <div class="tavrik-document-versions__revert">
                    <span class="ui-truncate">{nameOf(selected)}</span>
                    <Button kind="primary" onPress={() => revertToVersion(selected)}>
                      {text('BUTTONS.REVERT')}
                    </Button>
                  </div>
                )}
                <VersionPreview workspace={workspace} snapshot={selected?.snapshot ?? Y.encodeStateAsUpdate(doc)} />
              </div>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikDocumentVersionsDialog: typeof TavrikDocumentVersionsDialog
  }
}
