/** What a member may do in a book. Only those who look on may not change it. */
export function capabilitiesOf(role: string) {
  const writes = role !== 'viewer'
  return { view: true, add: writes, edit: writes, delete: writes, view_attachments: true }
}
