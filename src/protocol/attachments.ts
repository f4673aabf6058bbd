/** Answers an upload: its pictures, in their order. */
export interface UploadedAttachments {
  items: UploadedAttachment[]
  /** As in the feed. */
  past: string
}

export interface UploadedAttachment {
  attachment_id: string
  book_id: string
  sha256: string
  status: 'READY'
}
