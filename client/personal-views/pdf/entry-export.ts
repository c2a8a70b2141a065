/** Prints what a view over many lists shows, or saves it as a PDF. The library comes with the first export. */
import { isCancel, ObservableValue, peek, type Scope, text } from '#client/core'
import { describeError } from '#client/shell'
import { type MenuItems, multiSelectDialog } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import type { FieldsOfList, GroupedEntries } from '../entries/grouped-entries'
import type { PersonalView } from '../frame/open-view'
import { concretizeVirtualElement, type VirtualElement } from '../virtual/virtual-elements'

type ExportTarget = 'print' | 'download'

export function entryExport(scope: Scope, { view, virtualElements$ }: PersonalView, entries: GroupedEntries) {
  const toasts = scope.service('ToastService')
  const dialogs = scope.service('TavrikUiDialogService')
  const templates = scope.service('ElementsTextTemplates')
  const files = scope.service('TavrikFileService')
  /** Fields that are left out, by their keys. */
  const hidden$ = ObservableValue<readonly string[]>([])
  const running = new Set<ExportTarget>()

  function filterListElements({ listElements }: FieldsOfList): readonly ListElement[] {
    const hidden = (peek(virtualElements$) ?? []).filter(({ key }) => peek(hidden$).includes(key))
    const left = new Set(hidden.map(element => concretizeVirtualElement(element, listElements)?.uuid))
    return listElements.filter(({ uuid }) => !left.has(uuid))
  }

  async function run(way: ExportTarget): Promise<void> {
    if (running.has(way)) return
    running.add(way)
    const toast = toasts.create({ title: text('PERSONAL_VIEWS.PREPARING'), showSpinner: true })
    try {
      const [{ writePdf }] = await Promise.all([import('./write-pdf'), entries.loadAll()])
      const blob = await writePdf({
        title: view.name,
        groups: peek(entries.groups$),
        isGrouped: entries.isGrouped,
        lists: peek(entries.listsById$),
        fields: peek(entries.listElementsByListId$) ?? {},
        filterListElements,
        templates,
      })
      const file = { blob, filename: `${view.name}.pdf` }
      await (way === 'print' ? files.printBlob(file) : files.downloadBlob(file))
    } catch (error) {
      if (!isCancel(error))
        toasts.error(text('PERSONAL_VIEWS.EXPORT_FAILED'), { message: describeError(TavrikError.from(error)) })
    } finally {
      running.delete(way)
      toast.dismiss()
    }
  }

  const countShown = () => {
    const all = virtualElements$.getValue()?.length ?? 0
    const hidden = hidden$.getValue().length
    return hidden ? `${all - hidden}/${all}` : text('PERSONAL_VIEWS.ALL_FIELDS')
  }
  function chooseFields(): void {
    const all = peek(virtualElements$) ?? []
    const dialog = multiSelectDialog<VirtualElement>(dialogs, {
      options: all,
      key: 'key',
      displayKey: 'name',
      titleTranslateId: 'PERSONAL_VIEWS.EXPORTED_FIELDS',
      initialOptions: all.filter(({ key }) => !peek(hidden$).includes(key)),
      // An entry without its title would say nothing.
      isOptionDisabled: ({ resourceRole }: VirtualElement) => resourceRole === 'title',
    } as never)
    dialog.open().then(
      shown => hidden$.setValue(all.filter(element => !shown.includes(element)).map(({ key }) => key)),
      () => {},
    )
  }

  return {
    items: (): MenuItems => [
      { title: text('PERSONAL_VIEWS.PRINT'), icon: 'printer', onPress: () => void run('print') },
      { title: text('PERSONAL_VIEWS.SAVE_PDF'), icon: 'file-type-pdf', onPress: () => void run('download') },
      {
        title: text('PERSONAL_VIEWS.EXPORTED_FIELDS'),
        icon: 'columns-3',
        value: countShown(),
        hasMore: true,
        onPress: chooseFields,
      },
    ],
  }
}
