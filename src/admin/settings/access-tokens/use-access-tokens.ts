/*
 * Lists the access tokens for audit, filtered and paged by the server, and lets the operator
 * block, restore or delete one. Filters are kept between visits, and the lasting answer holds the
 * rows while the next page is read. Both changes go through `act`, which confirms, attempts and
 * then reads the list again.
 */
import { computed, reactive } from 'vue'
import { ask } from '@/link/requests/ask'
import type { OpenApiTokenAuditRow } from '@/protocol/console/access-tokens'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'
import { kept } from '../../kept'
import { useGuarded } from '../../privacy/use-guarded'
import { useLasting } from '../../privacy/use-lasting'
import { useSearch } from '../../table/use-search'

const ROOT = '/api/admin/openapi/tokens'

const LASTS = '此操作不可逆，已配置此 Token 的外部调用将立即失效。'

const useFilters = kept(() => reactive({ search: '', status: '' as '1' | '0' | '' }))

/** The tokens with which other programs record for people. */
export function useAccessTokens() {
  const filters = useFilters()
  const { attempt, isBusyWith } = useDeed()
  // '0' is a filled string and thus truthy, so it is sent as a status; only '' becomes undefined.
  const { question, search, searchSoon, turnTo } = useSearch(() => ({
    search: filters.search.trim() || undefined,
    status: filters.status || undefined,
  }))
  const { answer, busy, failure, again } = useGuarded((signal) =>
    ask(`GET ${ROOT}`, { query: question.value }, '获取 PAT 令牌审计列表失败', { signal }),
  )
  const tokensPage = useLasting(answer)

  /** Each deed asks first. */
  async function act(
    { id }: OpenApiTokenAuditRow,
    confirmation: [message: string, title: string, icon: string],
    deed: () => Promise<unknown>,
  ) {
    // Declining ends here, with neither a request nor a new read.
    if (!(await showAppConfirm(...confirmation))) return
    // The id marks the row that is at work, which `isBusyWith` can be asked about.
    await attempt('错误', deed, undefined, id)
    // Runs after a failure, too, since the row may have changed elsewhere.
    void again()
  }

  function handleToggleTokenStatus(token: OpenApiTokenAuditRow) {
    const isValid = token.status === 1
    const verb = isValid ? '强制封禁' : '恢复正常'
    return act(
      token,
      [`确定要${verb}${nameOf(token)}吗？`, `${verb}令牌`, isValid ? '🔒' : '🔓'],
      async () => {
        // The opposite of the status in the row that was pressed: 1 sends 0, anything else sends
        // 1.
        const sent = { token: token.id, body: { status: isValid ? 0 : 1 } }
        await ask(`POST ${ROOT}/:token/status`, sent, '更新令牌状态失败')
        void showAppAlert(`令牌已${verb}`, '成功', '✅')
      },
    )
  }

  const handleDeleteToken = (token: OpenApiTokenAuditRow) =>
    act(token, [`确定要彻底删除${nameOf(token)}吗？${LASTS}`, '彻底删除令牌', '🗑️'], async () => {
      await ask(`DELETE ${ROOT}/:token`, { token: token.id }, '删除令牌失败')
      void showAppAlert('令牌已彻底物理删除', '删除成功', '✅')
    })

  return {
    filters,
    tokensPage,
    stats: computed(() => tokensPage.value?.stats),
    busy,
    failure,
    again,
    isBusyWith,
    loadOpenApiTokens: search,
    handleOpenApiSearchDebounced: searchSoon,
    turnTo,
    handleToggleTokenStatus,
    handleDeleteToken,
  }
}

/**
 * A token named "till" with the prefix "ab" reads 令牌「till」(ab...).
 */
const nameOf = ({ name, token_prefix }: OpenApiTokenAuditRow) => `令牌「${name}」(${token_prefix}...)`
