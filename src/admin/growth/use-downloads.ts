import { reactive } from 'vue'
import { ask } from '@/link/requests/ask'
import { kept } from '../kept'
import { useRecords } from './use-records'

const useFilters = kept(() => reactive({ search: '', choice: '' }))

export const useDownloads = () =>
  useRecords(useFilters(), ({ choice: platform, ...query }, signal) =>
    ask('GET /api/admin/download-logs', { query: { ...query, platform } }, '获取 App 下载统计流水失败', {
      signal,
    }),
  )
