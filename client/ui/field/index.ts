export { Field, type FieldProps } from './field'
export { type ControlState, type FieldAround, FieldContext, fieldAround } from './field-around'
export { Form, FormContext, type FormController, FormErrorMessage, makeForm, SubmitButton } from './form'
export { TextAreaField, TextField } from './text-field'
