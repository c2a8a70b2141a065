import { ElementControlRows } from '#client/controls'
import { peek, text } from '#client/core'
import { setupEntryDetailsDialogShortcuts } from '#client/lists'
import { defineDialog, withWholeInput } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import {
  isElementAssignments,
  isElementDueDate,
  isElementNotes,
  isElementStage,
  isElementTags,
} from '#shared/elements/elements'
import { EntryDetailsDialogChecklists } from '../checklists/entry-details-dialog-checklists'
import { EntryDetailsDialogCustomElements } from '../custom-elements'
import { DetailsFrame } from '../details-frame'
import type { EntryDetailsInput } from '../details-input'
import { detailsOptions } from '../details-options'
import { makeDetailsState } from '../details-state'
import { makeUpload } from '../upload'
import { TaskFacts } from './task-facts'

const isOfType =
  (name: FieldTypeName) =>
  ({ elementcategory }: ListElement) =>
    elementcategory === elementcategoriesByName[name].id

/** One task: what matters for it at a glance, then notes, subtasks, checklist and files. */
export const TaskDetailsDialog = withWholeInput(
  defineDialog<{ given: EntryDetailsInput }, null>(
    'TaskDetailsDialog',
    detailsOptions,
    ({ given$ }, scope, $dialog) => {
      const state = makeDetailsState(scope, peek(given$), $dialog)
      const { list$, listEntry$, listElements$, canUpdate$, isReadOnly$ } = state
      const store = scope.service('TavrikStore')
      setupEntryDetailsDialogShortcuts(scope, {
        $dialog,
        list$,
        listEntry$,
        uploadFilesForEntry: makeUpload(scope, state),
      })

      // ---- Which field has which place
      const places$ = scope.ComputedObservableValue(() => {
        const elements = listElements$.getValue()
        const find = (is: (element: ListElement) => boolean) => elements.find(is)
        return {
          assignments: find(isElementAssignments),
          dueDate: find(isElementDueDate),
          // The tick beside the title sets no more than these two.
          stage: find(
            element => isElementStage(element) && (element.elementData?.predefinedCategories?.length ?? 0) > 2,
          ),
          tags: find(isElementTags),
          notes: find(isElementNotes),
          subtasks: find(isOfType('Subentries')),
          files: find(isOfType('Files')),
        }
      })
      const others$ = scope.ComputedObservableValue(() => {
        const placed = new Set(Object.values(places$.getValue()))
        return listElements$
          .getValue()
          .filter(element => !element.isPrimary && !isElementStage(element) && !placed.has(element))
      })
      async function createTaskTagElement(): Promise<void> {
        if (peek(places$).tags) return
        const elements = store.elements({ listId: peek(list$).id })
        await store.dispatch(
          elements.create({
            name: text('TASK_TAGS'),
            elementcategory: elementcategoriesByName.Categories.id,
            resourceRole: 'tags',
          }),
        )
      }

      const drawSection = (element: ListElement | undefined) =>
        element &&
        state.hasRow(element) && (
          <section key={element.uuid} class="tavrik-task-section">
            <h2 class="ui-subheading" dir="auto">
              {element.name}
            </h2>
            <ElementControlRows list$={list$} element={element} entry$={listEntry$} isReadOnly$={isReadOnly$} />
          </section>
        )
      return () => (
        <DetailsFrame state={state}>
          {() => {
            const { assignments, dueDate, stage, tags, notes, subtasks, files } = places$.getValue()
            return (
              <>
                <TaskFacts
                  state={state}
                  assignments={assignments}
                  dueDate={dueDate}
                  stage={stage}
                  tags={tags}
                  createTags={createTaskTagElement}
                />
                {drawSection(notes)}
                {drawSection(subtasks)}
                <EntryDetailsDialogChecklists
                  list$={list$}
                  listEntry$={listEntry$}
                  isReadOnly$={isReadOnly$}
                  offersFirst={canUpdate$.getValue()}
                />
                {drawSection(files)}
                <div class="tavrik-task-section">
                  <EntryDetailsDialogCustomElements state={state} elements$={others$} />
                </div>
              </>
            )
          }}
        </DetailsFrame>
      )
    },
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    TaskDetailsDialog: typeof TaskDetailsDialog
  }
}
