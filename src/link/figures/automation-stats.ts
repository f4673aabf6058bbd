/*
 * Asks for the automation statistics through bookFetch, with a sentence of its own for failures.
 */
import type { AutomationStats } from '@/protocol/automation-stats'
import { askServer, get, messageOr } from '../requests/ask-server'
import { bookFetch } from '../requests/book-fetch'

export const fetchAutomationStats = () =>
  askServer<AutomationStats>(bookFetch, get('/api/v1/automation/stats'), messageOr('获取自动记账统计失败'))
