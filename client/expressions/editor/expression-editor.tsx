import './expression-editor.css'
import type { Editor } from '@tiptap/core'
import {
  component,
  directive,
  mount,
  type Observable,
  ObservableValue,
  peek,
  tavrikIsOnMobile,
  text,
  uniqueName,
} from '#client/core'
import { Button, classes, DialogToggle, fieldAround, mentions } from '#client/ui'
import type { List } from '#contract/lists'
import type { ExpressionNode } from '#shared/expressions/nodes'
import type { ExpressionHost } from '../placeholder'
import { insertExpression } from './chips'
import type { EditorNode } from './editor-document'
import { ExpressionChip } from './expression-chip'

/** How an editor looks, whatever stands in it. */
export interface EditorLook {
  /** Its name for those who can't see the field around it. */
  label: string
  /** One line with a small button inside, for a value among others. */
  isCompact?: boolean
  isDisabled?: boolean
  /** Where there is a real keyboard: people type on at once. */
  autofocus?: boolean
  /** Below the text: what can be typed. */
  hint?: string
  /** Behind an @ it offers the people of this list. */
  mentionsIn?: Pick<List, 'id' | 'workspaceId'>
}

// biome-ignore lint/suspicious/noExplicitAny: the host knows its context, the editor only hands it on
interface ExpressionEditorProps extends ExpressionHost<any>, EditorLook {
  /** Read when the editor appears. From then on it holds the text. */
  document: EditorNode
  isArithmetic?: boolean
  emptyMessage?: string
  /** Hears of each of the user's own changes at once. */
  onDocument: (document: EditorNode) => void
}

/** Text with chips, and the way to choose new ones. What either means is decided by whoever uses it. */
export const ExpressionEditor = component<ExpressionEditorProps>('tavrikExpressionEditor', (props, scope) => {
  const { context$, label$, isCompact$, isDisabled$, emptyMessage$ } = props
  const field = fieldAround(scope)
  const isFixed$ = scope.ComputedObservableValue(() => Boolean(isDisabled$.getValue()))
  const isEmpty$ = ObservableValue(false)
  const editor$ = ObservableValue<Editor | undefined>(undefined)
  const placeholders = scope.service('ExpressionPlaceholderService')

  function showChip({ model, getPosition }: { model: ExpressionNode; getPosition: () => number | undefined }) {
    const element = document.createElement('span')
    const own = scope.child('chip')
    const placeholder$ = own.AsyncComputedObservableValue(
      [context$ as Observable<unknown>],
      context =>
        context
          ? props
              .getPlaceholder({ context, expression: model })
              .catch(() => placeholders.getUnknownElementPlaceholder())
          : placeholders.getInvalidExpressionPlaceholder(),
      undefined,
    )
    mount(
      own,
      element,
      <ExpressionChip
        editor={() => peek(editor$)}
        expression={model}
        getPosition={getPosition}
        placeholder$={placeholder$}
        isDisabled$={isFixed$}
      />,
    )
    return { element, onDestroy: () => own.end() }
  }

  /** What people type while the editor is on its way stands in a field of its own, input methods included. */
  let early: HTMLTextAreaElement | undefined
  const holdEarly = directive<HTMLTextAreaElement>(element => {
    early = element
    return undefined
  })
  const endComposition = async () => {
    if (early?.matches('[data-is-composing]:focus'))
      await new Promise(resolve => early?.addEventListener('compositionend', resolve, { once: true }))
  }

  const appear = directive<HTMLElement>(element => {
    const own = scope.child('editor')
    // The library is large, and few people write formulas.
    void import('./template-editor').then(async ({ createEditor, typeAtEnd }) => {
      await endComposition()
      if (own.isEnded) return
      const editor = createEditor({
        element,
        document: peek(props.document$),
        attributes: {
          class: 'tavrik-expression-editor__text',
          role: 'textbox',
          'aria-multiline': 'true',
          'aria-label': peek(label$),
          ...(field && { 'aria-describedby': field.noteId }),
          dir: 'auto',
          spellcheck: 'false',
        },
        renderPlaceholderText: ({ model }) => `[${model.type}]`,
        renderPlaceholderElement: showChip,
      })
      own.own(() => editor.destroy())
      const list = peek(props.mentionsIn$)
      if (list) own.own(mentions(own, { list })(editor.view.dom))
      own.own(isFixed$.stream(isFixed => editor.setEditable(!isFixed, false)))
      isEmpty$.setValue(editor.isEmpty)
      editor.on('update', () => {
        isEmpty$.setValue(editor.isEmpty)
        props.onDocument(editor.getJSON() as EditorNode)
      })
      const isAwaited = early?.matches(':focus')
      if (early) early.hidden = true
      if (isAwaited) editor.view.focus()
      if (isAwaited || early?.value) typeAtEnd(editor, early?.value ?? '')
      editor$.setValue(editor)
    })
    return () => {
      own.end()
      editor$.setValue(undefined)
    }
  })

  if (peek(props.autofocus$) && !tavrikIsOnMobile) scope.after(0, () => (peek(editor$)?.view ?? early)?.focus())

  // What is typed here is nobody else's shortcut, but for the keys that save and leave.
  const identifier = uniqueName('tavrik-expression-editor')
  const events = scope.service('TavrikGlobalEventService')
  const isOurs = (event: Event) =>
    !(event instanceof KeyboardEvent) ||
    !(event.key === 'Escape' || (event.key === 'Enter' && (event.ctrlKey || event.metaKey)))
  const letKeysGo = () => events.releaseExclusiveKeyListenerAccess(identifier)
  scope.own(letKeysGo)

  const opens = () => {
    const context = peek(context$)
    return context ? props.selectPlaceholderDialog({ context }) : null
  }
  /** Who is quicker than the editor has chosen before it is there. */
  const insert = (expression: ExpressionNode) =>
    void scope.own(
      ObservableValue.when(editor$, Boolean, () => insertExpression({ editor: peek(editor$) as Editor, expression })),
    )
  const drawInsertion = () => {
    const isCompact = isCompact$.getValue()
    return (
      <DialogToggle opens={opens} onResult={insert}>
        {isCompact ? (
          <Button kind="quiet" size="s" icon="braces" label={text('EXPRESSIONS.INSERT')} />
        ) : (
          <Button kind="quiet" icon="plus">
            {text('EXPRESSIONS.INSERT')}
          </Button>
        )}
      </DialogToggle>
    )
  }

  return () => {
    const isCompact = isCompact$.getValue()
    const isFixed = isFixed$.getValue()
    return (
      <div
        class={classes(
          'tavrik-expression-editor',
          isCompact && 'tavrik-expression-editor--compact',
          isFixed && 'tavrik-expression-editor--fixed',
          props.isArithmetic$.getValue() && 'tavrik-expression-editor--arithmetic',
        )}
        aria-invalid={field?.isInvalid$.getValue()}
        onFocusIn={() => events.requestExclusiveKeyListenerAccess(identifier, isOurs)}
        onFocusOut={letKeysGo}
      >
        <div class="tavrik-expression-editor__place">
          {isEmpty$.getValue() && (
            <span class="tavrik-expression-editor__empty" aria-hidden="true">
              {emptyMessage$.getValue()}
            </span>
          )}
          {!editor$.getValue() && !isFixed && (
            <textarea
              class="tavrik-expression-editor__early"
              ref={holdEarly}
              aria-label={label$.getValue()}
              onCompositionStart={({ currentTarget }) => currentTarget.setAttribute('data-is-composing', '')}
              onCompositionEnd={({ currentTarget }) => currentTarget.removeAttribute('data-is-composing')}
            />
          )}
          <div ref={appear} />
        </div>
        {!isFixed && (
          <div class="tavrik-expression-editor__foot">
            {!isCompact && <span class="ui-field__hint">{props.hint$.getValue()}</span>}
            {drawInsertion()}
          </div>
        )}
      </div>
    )
  }
})
