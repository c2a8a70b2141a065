import { component, getEntryDisplayString, ObservableValue, peek, text } from '#client/core'
import type { TermValues } from '#client/filters'
import { Button, DialogToggle, Picked, Range, Select, SwitchRow } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { findChildList } from '../../references/find-child-list'
import { setTermValues, type TermEditorProps } from '../term-changes'

const maxLevel = 9
/** Sliders move in many small steps. */
const quietMs = 100

const isGiven = ({ lower, upper, connected, ancestorUuid }: TermValues) =>
  Number.isFinite(lower) || Number.isFinite(upper) || typeof connected === 'boolean' || Boolean(ancestorUuid)

/** Where an entry stands in the tree: how deep, below which entry, and whether it hangs in the tree at all. */
export const SubentriesFilter = component<TermEditorProps>('mobrinUiSubentriesFilter', ({ filter$, term$ }, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  const store = scope.service('TavrikStore')
  const { lower, upper, connected = null, ancestorUuid = null, includeAncestor = null } = peek(term$)
  const lower$ = ObservableValue(lower ?? 0)
  const upper$ = ObservableValue(upper ?? maxLevel)
  const connected$ = ObservableValue<boolean | null>(connected)
  const ancestorUuid$ = ObservableValue<string | null>(ancestorUuid)
  const includeAncestor$ = ObservableValue<boolean | null>(includeAncestor)
  const element = () => peek(term$).element as ListElement

  const values$ = scope.DistinctObservableValue(() => ({
    lower: lower$.getValue(),
    upper: upper$.getValue(),
    connected: connected$.getValue(),
    ancestorUuid: ancestorUuid$.getValue(),
    includeAncestor: includeAncestor$.getValue(),
  }))
  let isPending = false
  const write = () => {
    isPending = false
    setTermValues({ filter: peek(filter$), term: peek(term$) }, peek(values$), isGiven(peek(values$)))
  }
  scope.own(values$.onChange(() => (isPending = true)))
  scope.own(scope.DebouncedObservableValue(values$, quietMs).onChange(() => isPending && write()))
  // What was moved last counts, also when the editor goes at once.
  scope.own(() => isPending && write())

  const ancestor$ = scope.AsyncComputedObservableValue(
    [ancestorUuid$],
    async uuid => {
      if (!uuid) return null
      const [found] = await store
        .entries({ listId: element().listId })
        .loadViaUUID({ uuids: [uuid], allowDeprecated: true })
      return found ? getEntryDisplayString(found) : text('ERRORS.NOT_FOUND.NAME')
    },
    null as string | null,
  )
  const pickAncestor = async () =>
    dialogs.createDialog(
      'SelectReferenceDialog',
      {
        dialogTitle: text('SELECT_ANCESTOR_ENTRY'),
        childList: await findChildList(scope, element()),
        allowCreation: false,
      },
      { mode: 'dropdown' },
    )
  function setAncestor({ uuid }: { uuid: string }): void {
    connected$.setValue(null)
    ancestorUuid$.setValue(uuid)
    if (peek(includeAncestor$) === null) includeAncestor$.setValue(true)
  }
  function clearAncestor(): void {
    ancestorUuid$.setValue(null)
    includeAncestor$.setValue(null)
  }

  return () => (
    <span class="tavrik-term__tree">
      <span class="tavrik-term__depth">
        {text('FILTERS.LEVELS', { lower: lower$.getValue() + 1, upper: upper$.getValue() + 1 })}
        <Range label={text('FILTERS.DEPTH')} lower$={lower$} upper$={upper$} min={0} max={maxLevel} isInteger />
      </span>
      <Select
        label={text('CONNECTED_ENTRIES')}
        value$={connected$}
        options={[
          { value: null, title: text('CONNECTED_AND_UNCONNECTED_ENTRIES') },
          { value: true, title: text('CONNECTED_ENTRIES') },
          { value: false, title: text('UNCONNECTED_ENTRIES') },
        ]}
      />
      {ancestorUuid$.getValue() ? (
        <>
          <Picked name={ancestor$.getValue() ?? '…'} onRemove={clearAncestor} />
          <SwitchRow
            title={text('FILTERS.INCLUDE_ANCESTOR')}
            value={includeAncestor$.getValue() === true}
            onChange={isIncluded => includeAncestor$.setValue(isIncluded)}
          />
        </>
      ) : (
        <DialogToggle opens={pickAncestor} onResult={setAncestor}>
          <Button size="s" icon="plus">
            {text('SELECT_ANCESTOR_ENTRY')}
          </Button>
        </DialogToggle>
      )}
    </span>
  )
})
