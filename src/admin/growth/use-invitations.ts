import { reactive } from 'vue'
import { ask } from '@/link/requests/ask'
import type { InvitationsQuestion } from '@/protocol/console/growth'
import { kept } from '../kept'
import { useRecords } from './use-records'

type Status = NonNullable<InvitationsQuestion['status']>

const useFilters = kept(() => reactive({ search: '', choice: '' as Status | '' }))

export const useInvitations = () =>
  useRecords(useFilters(), ({ choice: status, ...query }, signal) =>
    ask('GET /api/admin/invite-records', { query: { ...query, status } }, '获取邀请推广记录失败', { signal }),
  )
