import type { NewAccessToken, PatStatus, QuickRecordAnswer, QuickRecordRequest } from '@/protocol/programs'
import { askServer, get, messageOr, post } from '../requests/ask-server'
import { apiFetch } from '../requests/request'
import { sessionFetch } from '../requests/session-fetch'

export const fetchPatStatus = () =>
  askServer<PatStatus>(sessionFetch, get('/api/v1/pat/token'), messageOr('获取 PAT 令牌状态失败'))

export const generatePat = () =>
  askServer<{ token: string }>(
    sessionFetch,
    post<NewAccessToken>('/api/v1/pat/generate', { name: '默认快捷指令令牌' }),
    messageOr('生成 PAT 访问令牌失败'),
  )

export const revokePat = () =>
  askServer(sessionFetch, post('/api/v1/pat/revoke'), messageOr('吊销 PAT 令牌失败'))

/** Records as another program would. */
export const quickRecordWithPat = (token: string, body: QuickRecordRequest) =>
  askServer<QuickRecordAnswer>(
    apiFetch,
    { ...post('/api/v1/quick-record', body), headers: { Authorization: `Bearer ${token}` } },
    messageOr('极速记账调用失败'),
  )
