import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { canonicalJson } from '@/base/canonical-json'
import { useSyncStatus } from '@/link/sync/sync-status'
import type { RecoveryReceipt } from '@/storage/store/meta-values'
import { useDeed } from '@/ui/use-deed'
import { applyLegacyRecovery } from './apply-legacy-recovery'
import { MAX_LEGACY_BYTES, parseLegacyBackup, writeLegacyBackup } from './legacy-backup'
import { noMappings } from './normalize-legacy-row'
import {
  prepareLegacyRecovery,
  type LegacyChoices,
  type LegacyRecoveryPreview,
} from './prepare-legacy-recovery'

export type LegacyRecovery = ReturnType<typeof useLegacyRecovery>

const FAILED = '无法核对这份数据，请检查备份、账号权限与网络后重试。'
const TOO_LARGE = '备份超过 5 MiB，请拆分后再核对。'

/** Old data on its way into a book: first what would become of it, then the yes. */
export function useLegacyRecovery() {
  const source = ref<'device' | 'file'>('device')
  const file = shallowRef<File>()
  const isOwner = ref(false)
  const choices = reactive<LegacyChoices>({
    bookId: '',
    sourceBook: '',
    mappings: noMappings(),
  })

  const preview = shallowRef<LegacyRecoveryPreview>()
  /** The choices that the preview was made for. */
  const previewed = ref('')
  const receipt = shallowRef<RecoveryReceipt>()

  const { isOnline } = useSyncStatus()
  const { busy, failure, attempt, giveUp } = useDeed({ inPlace: true })
  const isApplying = ref(false)
  // Whoever leaves waits for no preview any more. What became of their yes they hear all the same.
  onScopeDispose(() => {
    if (!isApplying.value) giveUp()
  })

  const isStale = computed(() => previewed.value !== canonicalJson(choices))
  const isTooLarge = computed(() => source.value === 'file' && (file.value?.size ?? 0) > MAX_LEGACY_BYTES)
  const canPreview = computed(() => {
    const hasSource = source.value === 'device' || (file.value !== undefined && !isTooLarge.value)
    return isOnline.value && !busy.value && isOwner.value && hasSource && choices.bookId !== ''
  })

  watch(
    [source, file, isOwner, () => choices.bookId],
    () => {
      preview.value = undefined
      choices.sourceBook = ''
      choices.mappings = noMappings()
    },
    { flush: 'sync' },
  )
  // What had failed was about another choice. Not later: by then the next preview may be on its way.
  watch([source, file, isOwner, choices], () => giveUp(), { flush: 'sync' })

  const look = () =>
    attempt(FAILED, async () => {
      const asked = canonicalJson(choices)
      const text = source.value === 'file' ? await file.value!.text() : await writeLegacyBackup(true)
      preview.value = await prepareLegacyRecovery(parseLegacyBackup(text), choices)
      previewed.value = asked
    })

  async function apply() {
    isApplying.value = true
    const isDone = await attempt(FAILED, async () => {
      receipt.value = await applyLegacyRecovery(preview.value!)
    })
    isApplying.value = false
    // Whatever refuses it asks for a new preview.
    if (!isDone) previewed.value = ''
  }

  return {
    source,
    file,
    isOwner,
    choices,
    preview,
    isStale,
    receipt,
    isOnline,
    canPreview,
    isApplying,
    busy,
    failure: computed(() => (isTooLarge.value ? TOO_LARGE : failure.value)),
    look,
    apply,
  }
}
