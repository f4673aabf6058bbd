import type { Database } from '../database/database'

// After an older backup came back, a device may delete a record that the server has lost and another device still holds.

export const noteEarlyDeletion = (database: Database, bookId: string, recordId: string) =>
  database.run(
    'INSERT OR IGNORE INTO early_deletions (book_id, transaction_id) VALUES (?, ?)',
    bookId,
    recordId,
  )

export const wasDeletedEarly = (database: Database, bookId: string, recordId: string): boolean =>
  database.get('SELECT 1 FROM early_deletions WHERE book_id = ? AND transaction_id = ?', bookId, recordId) !==
  undefined
