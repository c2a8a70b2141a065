import './export.css'
import {
  copyToClipboardWithToast,
  directive,
  ignoreCancel,
  ObservableValue,
  peek,
  TavrikCSVService,
  text,
} from '#client/core'
import { describeError, findLazyService } from '#client/shell'
import {
  Button,
  Checkbox,
  DialogContent,
  DialogHeader,
  defineDialog,
  Field,
  Icon,
  type IconName,
  isFocusFree,
  Loaded,
  load,
  Notice,
  Segments,
  Select,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import type { FilterTree } from '#shared/filters/filter-tree'
import { isFilterEmpty } from '#shared/filters/filter-tree'
import { dateFormats } from '#shared/formats/dates'
import { viewTypes } from '#shared/views/view-types'
import { arrangementOf } from './table-view'

/** The filter of the open list, as the screen holds it. */
interface OpenFilter {
  listId: number | string | undefined
  buildFilterCriteria(): FilterTree | null
}
interface ExportInput {
  list: List
  mode?: string
  filter?: OpenFilter | FilterTree | null
  /** Exactly these. On paper only. */
  listEntries?: readonly ListEntry[]
  /** Of so many that were chosen. */
  total?: number
}

const options = {
  includeRichText: { title: 'EXPORT_LIST_DIALOG.KEEP_RICH_TEXT', isOn: true },
  includeComments: { title: 'EXPORT_LIST_DIALOG.INCLUDE_COMMENTS', isOn: true },
  includeChecklists: { title: 'EXPORT_LIST_DIALOG.INCLUDE_CHECKLISTS', isOn: true },
  quoted: { title: 'EXPORT_LIST_DIALOG.QUOTED', isOn: false },
  includeDeprecatedEntries: { title: 'EXPORT_LIST_DIALOG.INCLUDE_DEPRECATED_ENTRIES', isOn: false },
  includeRecurrences: { title: 'EXPORT_LIST_DIALOG.INCLUDE_REPEATERS', isOn: false },
} as const
type OptionName = keyof typeof options
const optionNames = Object.keys(options) as OptionName[]

interface Mode {
  format: 'csv' | 'pdf' | 'json'
  title: 'EXPORT_LIST_DIALOG.HEADING_CSV' | 'EXPORT_LIST_DIALOG.HEADING_PRINT' | 'EXPORT_LIST_DIALOG.HEADING_JSON'
  icon: IconName
  color: string
  options: readonly OptionName[]
  hasColumns: boolean
}
const modes: Readonly<Record<string, Mode>> = {
  CSV: {
    format: 'csv',
    title: 'EXPORT_LIST_DIALOG.HEADING_CSV',
    icon: 'file-spreadsheet',
    color: 'green',
    options: optionNames,
    hasColumns: true,
  },
  PDF: {
    format: 'pdf',
    title: 'EXPORT_LIST_DIALOG.HEADING_PRINT',
    icon: 'file-type-pdf',
    color: 'red',
    options: ['includeRichText', 'includeComments', 'includeChecklists', 'includeDeprecatedEntries'],
    hasColumns: true,
  },
  JSON: {
    format: 'json',
    title: 'EXPORT_LIST_DIALOG.HEADING_JSON',
    icon: 'braces',
    color: 'orange',
    options: ['includeComments', 'includeDeprecatedEntries'],
    hasColumns: false,
  },
}

interface Generated {
  blob: Blob
  /** What can be copied. */
  text?: string
}

/** A list as a file: its entries, or those of the filter, with the columns of one of its tables. */
export const ListExportDialog = defineDialog<ExportInput>(
  'ListExportDialog',
  { size: 'medium', isForm: false },
  (props, scope) => {
    const list = peek(props.list$)
    const listId = list.id
    const listEntries = peek(props.listEntries$)
    const total = peek(props.total$) ?? listEntries?.length ?? 0
    const mode = modes[String(peek(props.mode$) ?? 'CSV').toUpperCase()] ?? (modes.CSV as Mode)
    const filter = readFilter(peek(props.filter$), listId)
    const hasFilter = !listEntries && !isFilterEmpty(filter)
    const store = scope.service('TavrikStore')
    const toasts = scope.service('ToastService')
    const files = scope.service('TavrikFileService')
    const dialogs = scope.service('TavrikUiDialogService')
    const { getTranslateValues } = scope.service('AppRules')
    const names = { ...getTranslateValues({ list }), list: list.name }
    const filename = `${list.name}.${mode.format}`

    const prepared = load(scope, async () => {
      const [views, elements] = await Promise.all([
        store.listViews({ listId }).load(),
        store.elements({ listId }).load(),
      ])
      const tables = views.filter(({ type }) => type === viewTypes.TABLE)
      view$.setValue(tables[0]?.uuid ?? null)
      return { tables, elements }
    })
    const view$ = ObservableValue<string | null>(null)
    // People want what they see. What is kept for another system is to hold all: nobody notices what it lacks.
    const isFiltered$ = ObservableValue(hasFilter && mode.format !== 'json')
    const delimiter$ = ObservableValue(TavrikCSVService.getDefaultExportDelimiter().delimiter)
    const chosen$ = ObservableValue(
      Object.fromEntries(optionNames.map(name => [name, options[name].isOn])) as Record<OptionName, boolean>,
    )
    const running$ = ObservableValue<AbortController | undefined>(undefined)
    const generated$ = ObservableValue<Generated | undefined>(undefined)
    const cancel = () => peek(running$)?.abort()
    scope.own(cancel)
    // What is generated with other choices is not what is chosen now.
    for (const choice$ of [view$, isFiltered$, delimiter$, chosen$])
      scope.own(
        choice$.onChange(() => {
          cancel()
          generated$.setValue(undefined)
        }),
      )

    async function make(signal: AbortSignal): Promise<Generated> {
      const state = peek(prepared.state$)
      const { tables, elements } = state.at === 'loaded' ? state.value : { tables: [], elements: [] }
      const arrangement = arrangementOf(tables.find(({ uuid }) => uuid === peek(view$))?.settings, elements)
      const values = Object.fromEntries(mode.options.map(name => [name, peek(chosen$)[name]]))
      const request = { listId, ...arrangement, ...values, ...(peek(isFiltered$) && { filter }) }
      if (mode.format === 'pdf') {
        const service = await findLazyService(scope, 'ListExportService')?.()
        if (!service) throw new TavrikError('NOT_FOUND')
        return { blob: await service.exportAsPdf({ ...request, title: list.name, listEntries }, signal) }
      }
      const { dateFormat } = scope.service('AuthenticationService').getUserSettings()
      const answer = await scope.service('ListModelService').exportList(
        {
          ...(request as object),
          listId,
          exportFormat: mode.format,
          dateFormat: dateFormat ?? dateFormats.ISO,
          ...(mode.format === 'csv' && { delimiter: peek(delimiter$) as string }),
        } as never,
        { signal },
      )
      if (mode.format === 'csv') {
        const csv = (answer as { string: string }).string
        return { text: csv, blob: TavrikCSVService.makeCSVBlob(csv) }
      }
      const json = JSON.stringify(answer)
      return { text: json, blob: new Blob([json], { type: 'application/json;charset=utf-8' }) }
    }
    async function generate(): Promise<void> {
      if (peek(running$)) return
      const controller = new AbortController()
      running$.setValue(controller)
      generated$.setValue(undefined)
      try {
        const made = await make(controller.signal)
        if (!controller.signal.aborted) generated$.setValue(made)
      } catch (error) {
        if (!controller.signal.aborted)
          toasts.error(text('EXPORT_LIST_DIALOG.FAILED', names), { message: describeError(TavrikError.from(error)) })
      }
      running$.setValue(undefined)
    }

    const withFile = (use: (generated: Generated) => unknown) => () => {
      const generated = peek(generated$)
      if (generated) void use(generated)
    }
    const download = withFile(({ blob }) => files.downloadBlob({ blob, filename }))
    const copy = withFile(({ text: copied }) => copied && copyToClipboardWithToast(copied, toasts))
    const print = withFile(({ blob }) =>
      files.printBlob({ blob, filename }).catch(() =>
        toasts.create({
          type: 'error',
          showOkayButton: true,
          message: text('EXPORT_LIST_DIALOG.ERRORS.PRINTING_FAILED', names),
        }),
      ),
    )
    const downloadWithFiles = withFile(async ({ blob }) => {
      const archive = await dialogs
        .createDialog('ExportFilesDialog', {
          listId,
          includedFiles: { [filename]: new Uint8Array(await blob.arrayBuffer()) },
          filter: peek(isFiltered$) ? filter : null,
          includeDeprecatedEntries: peek(chosen$).includeDeprecatedEntries,
        })
        .open()
        .catch(ignoreCancel)
      if (archive) await files.downloadBlob({ blob: archive, filename: `${list.name}.zip` })
    })

    /** The button that was pressed is gone by now, and the focus with it. */
    const leadsOn = directive((actions: HTMLElement): undefined => {
      if (isFocusFree()) actions.querySelector<HTMLElement>('.tavrik-button--primary')?.focus()
    })
    const renderFoot = () => {
      const generated = generated$.getValue()
      const running = running$.getValue()
      if (!generated)
        return (
          <div class="tavrik-export__actions">
            {running && (
              <Button size="l" onPress={cancel}>
                {text('BUTTONS.CANCEL')}
              </Button>
            )}
            <Button
              kind="primary"
              size="l"
              isBusy={running !== undefined}
              disabled={prepared.state$.getValue().at !== 'loaded'}
              onPress={() => void generate()}
            >
              {text('EXPORT_LIST_DIALOG.GENERATE')}
            </Button>
          </div>
        )
      return (
        <>
          <div class="tavrik-export__file">
            <span class="ui-tile ui-tile--l" data-color={mode.color}>
              <Icon name={mode.icon} />
            </span>
            <div class="tavrik-export__name">
              <div class="ui-strong ui-truncate">{filename}</div>
              <div class="ui-meta">{text('EXPORT_LIST_DIALOG.READY')}</div>
            </div>
            <Button kind="quiet" icon="refresh" onPress={() => void generate()}>
              {text('EXPORT_LIST_DIALOG.GENERATE_AGAIN')}
            </Button>
          </div>
          <div class="tavrik-export__actions" ref={leadsOn}>
            {generated.text !== undefined && (
              <Button size="l" onPress={copy}>
                {text('BUTTONS.COPY')}
              </Button>
            )}
            {!listEntries && (
              <Button size="l" onPress={downloadWithFiles}>
                {text('EXPORT_LIST_DIALOG.WITH_FILES')}
              </Button>
            )}
            {mode.format === 'pdf' && (
              <Button size="l" icon="printer" onPress={print}>
                {text('EXPORT_LIST_DIALOG.PRINT')}
              </Button>
            )}
            <Button kind="primary" size="l" icon="download" onPress={download}>
              {text('EXPORT_LIST_DIALOG.DOWNLOAD')}
            </Button>
          </div>
        </>
      )
    }
    const [all, filtered] =
      mode.format === 'pdf'
        ? (['EXPORT_LIST_DIALOG.PRINT_ALL', 'EXPORT_LIST_DIALOG.PRINT_FILTERED'] as const)
        : (['EXPORT_LIST_DIALOG.EXPORT_ALL_ITEMS', 'EXPORT_LIST_DIALOG.EXPORT_WITH_CURRENT_FILTER'] as const)

    return () => (
      <>
        <DialogHeader title={text(mode.title, names)} />
        <DialogContent>
          <Loaded of={prepared}>
            {({ tables }) => (
              <div class="tavrik-export">
                {listEntries && listEntries.length < total && (
                  <Notice kind="warning">
                    {text('EXPORT_LIST_DIALOG.CUT', { ...names, shown: listEntries.length, count: total })}
                  </Notice>
                )}
                {hasFilter && (
                  <Segments
                    label={text('EXPORT_LIST_DIALOG.WHICH')}
                    value={isFiltered$.getValue()}
                    options={[
                      { value: false, title: text(all, names) },
                      { value: true, title: text(filtered, names) },
                    ]}
                    onChange={isFiltered => isFiltered$.setValue(isFiltered)}
                  />
                )}
                {mode.hasColumns && (
                  <div class="tavrik-export__pair">
                    <Field label={text('EXPORT_LIST_DIALOG.COLUMNS_OF')}>
                      <Select
                        value$={view$}
                        options={[
                          { value: null, title: text('EXPORT_LIST_DIALOG.NO_VIEW') },
                          ...tables.map(({ uuid, name }) => ({ value: uuid, title: name })),
                        ]}
                      />
                    </Field>
                    {mode.format === 'csv' && (
                      <Field label={text('DELIMITER')}>
                        <Select
                          value$={delimiter$}
                          options={TavrikCSVService.getExportDelimiters().map(({ delimiter, translateId }) => ({
                            value: delimiter,
                            title: text(translateId),
                          }))}
                        />
                      </Field>
                    )}
                  </div>
                )}
                <fieldset class="tavrik-export__options">
                  <legend class="ui-field__label">{text('EXPORT_LIST_DIALOG.OPTIONS')}</legend>
                  {mode.options.map(name => (
                    <Checkbox
                      key={name}
                      value={chosen$.getValue()[name]}
                      onChange={isOn => chosen$.setValue({ ...peek(chosen$), [name]: isOn })}
                    >
                      {text(options[name].title, names)}
                    </Checkbox>
                  ))}
                </fieldset>
              </div>
            )}
          </Loaded>
        </DialogContent>
        <footer class="tavrik-export__foot" aria-live="polite">
          {renderFoot()}
        </footer>
      </>
    )
  },
)

function readFilter(given: ExportInput['filter'], listId: number): FilterTree | null {
  if (!given || !('buildFilterCriteria' in given)) return (given as FilterTree | null | undefined) ?? null
  if (given.listId === listId) return given.buildFilterCriteria()
  console.error('ListExportDialog: The passed filter does not belong to the passed list.')
  return null
}

declare module '#client/ui' {
  interface Dialogs {
    ListExportDialog: typeof ListExportDialog
  }
}
