export interface EditedForm<Form> {
  form: Form
  /** What the user's edits began with. */
  saved: Form
}

export const keysOf = <Form extends object>(form: Form) => Object.keys(form) as (keyof Form)[]

export const isEdited = <Form extends object>({ form, saved }: EditedForm<Form>, key: keyof Form) =>
  form[key] !== saved[key]

/** What is stored by now, with the user's own edits: somebody else may have changed the other fields meanwhile. */
export function keepEdits<Form extends object>(edited: EditedForm<Form>, stored: Form): Form {
  const own = keysOf(edited.form).filter((key) => isEdited(edited, key))
  return { ...stored, ...Object.fromEntries(own.map((key) => [key, edited.form[key]])) }
}
