/*
 * Reads, creates and revokes the user's access token, and records an entry with a token handed in
 * by the caller, which goes out as the bearer in the `Authorization` header.
 */
import type { QuickRecordRequest } from '@/protocol/programs'
import { ask } from '../requests/ask'

export const fetchPatStatus = () => ask('GET /api/v1/pat/token', {}, '获取 PAT 令牌状态失败')

export const generatePat = () =>
  ask('POST /api/v1/pat/generate', { body: { name: '默认快捷指令令牌' } }, '生成 PAT 访问令牌失败')

export const revokePat = () => ask('POST /api/v1/pat/revoke', {}, '吊销 PAT 令牌失败')

/** Records as another program would. */
export const quickRecordWithPat = (token: string, body: QuickRecordRequest) =>
  ask('POST /api/v1/quick-record', { once: true, body }, '极速记账调用失败', {
    headers: { Authorization: `Bearer ${token}` },
  })
