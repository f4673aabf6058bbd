/** What somebody has chosen in a field for files. It is emptied, so that they can choose the same file once more. */
export function takeFiles({ currentTarget }: Event): File[] {
  const field = currentTarget as HTMLInputElement
  const files = [...(field.files ?? [])]
  field.value = ''
  return files
}
