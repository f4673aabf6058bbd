/** How a record names a receipt picture, before the server has it and after. */
export const receiptAddress = (bookId: string, digest: string) =>
  `/api/v1/attachments/by-hash/${digest}/content?book_id=${encodeURIComponent(bookId)}`
