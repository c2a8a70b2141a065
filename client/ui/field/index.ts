export { Field, type FieldProps } from './field'
export { type FieldAround, fieldAround } from './field-around'
export { Form, FormContext, type FormController, FormErrorMessage, makeForm, SubmitButton } from './form'
export { TextAreaField, TextField } from './text-field'
