export {
  type InlineEdit,
  type InlineEditEnd,
  type InlineEditOptions,
  inlineEdit,
  inlineEditOf,
  TavrikInlineEditInterface,
} from './inline-edit'
