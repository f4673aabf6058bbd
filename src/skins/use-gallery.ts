import { computed, ref } from 'vue'
import type { SkinCatalogRow } from '@/ledger/skins/skin-row'
import { fetchPointsCenter, getPointsCenter, keepPointsCenter } from '@/link/points/points'
import {
  exchangeSkinWithPoints,
  getSkinList,
  isSkinListKnown,
  loadMoreSkins,
  loadSkins,
} from '@/link/skins/skin-list'
import { selectSkin } from '@/shell/skin/use-skin'
import { live } from '@/storage/live'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'

/** The skins on offer, and what can be done with them. */
export function useGallery() {
  const list = live(getSkinList)
  const points = live(() => getPointsCenter().points)
  /** The one that could be had for points. */
  const offeredId = ref('')
  const offered = computed(() => list.value.data.find(({ id }) => id === offeredId.value))

  /** An exchange that failed may have been paid all the same, and a skin that can't be worn may be gone. */
  const failures = ref(0)
  const { busy } = useAnswer(async () => {
    void failures.value
    await loadSkins().catch((error) => console.warn('Failed to load skins, showing those known here:', error))
  })
  const isAwaited = computed(() => busy.value && !isSkinListKnown())
  useAnswer(async () => {
    void failures.value
    keepPointsCenter(await fetchPointsCenter())
  })

  const { busy: isLoadingMore, failure, attempt: attemptInPlace } = useDeed({ inPlace: true })
  const loadMore = () => attemptInPlace('加载更多装扮', loadMoreSkins)

  const { attempt: wear } = useDeed()

  /** The one that was pressed last, until it is on: a package may have to be fetched first. */
  const awaited = ref<string>()

  async function choose(skin: SkinCatalogRow) {
    if (!skin.is_owned && skin.points_price) return void (offeredId.value = skin.id)
    const { id } = skin
    awaited.value = id
    // Each press counts, also while the server still has to hear of the one before.
    if (!(await wear('佩戴装扮', () => selectSkin(id), undefined, Symbol(id)))) failures.value++
    if (awaited.value === id) awaited.value = undefined
  }

  const { busy: isExchanging, attempt } = useDeed()

  async function exchange({ id }: SkinCatalogRow) {
    let outcome = ''
    const pay = async () => void (outcome = await exchangeSkinWithPoints(id))
    if (!(await attempt('积分兑换', pay, '兑换失败，请检查积分是否充足'))) return void failures.value++
    offeredId.value = ''
    void selectSkin(id)
    void showAppAlert(`${outcome}，已为您佩戴新装扮！`, '积分兑换', '🎉')
  }

  return {
    list,
    points,
    isAwaited,
    isLoadingMore,
    failure,
    loadMore,
    choose,
    awaited,
    offeredId,
    offered,
    isExchanging,
    exchange,
  }
}
