/*
 * Shows editing in place on single-line, cramped and multi-line texts, with a question before a
 * reset and with a save that fails. One small component serves all of them and differs only by the
 * options it passes on.
 */
import { component, directive, ObservableValue } from '#client/core'
import { type InlineEditOptions, inlineEdit } from './inline-edit'

export const title = 'Editing in place'

const Text = component<{ text: string; options?: InlineEditOptions; class?: string }>(
  'sampleInlineEdit',
  ({ text$, options$, class$ }, scope) => {
    const shown$ = ObservableValue(text$.getValue())
    // An emptied text falls back to the one given at first, so the sample never ends up blank.
    const onEditEnd = ({ newValue }: { newValue: string }) => shown$.setValue(newValue || text$.getValue())
    // The options come last and may replace `onEditEnd`: the state that can't be saved puts in one
    // that rejects, and `shown$` then keeps its text.
    const edits = directive(inlineEdit(scope, { onEditEnd, ...options$.getValue() }))
    return () => (
      <div ref={edits} class={class$.getValue()}>
        {shown$.getValue()}
      </div>
    )
  },
)

export const states = {
  'A title': () => <Text class="ui-bar__title" text="Label system for 250 g bags" />,
  'A line with too little room': () => (
    <div style="width: 160px">
      <Text class="ui-truncate" text="Typeface licence for print and web" options={{ selectTextInitially: true }} />
    </div>
  ),
  'Several lines': () => (
    <Text
      text="One label for all eight origins. The origin sets the colour, the bird sets the roast."
      options={{ multiline: true }}
    />
  ),
  'Asks before it drops what was typed': () => (
    <Text text="Works on kraft and on white." options={{ confirmResetOnEscape: true }} />
  ),
  'Can’t be saved': () => (
    <Text text="Ask Elif for the proofs" options={{ onEditEnd: () => Promise.reject(new Error('no connection')) }} />
  ),
}
