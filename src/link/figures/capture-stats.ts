/*
 * Asks for the automation statistics of the presently active book.
 */
import { getActiveBookId } from '@/storage/active-book'
import { ask } from '../requests/ask'

export const fetchAutomationStats = () =>
  ask('GET /api/v1/automation/stats', { book_id: getActiveBookId() }, '获取自动记账统计失败')
