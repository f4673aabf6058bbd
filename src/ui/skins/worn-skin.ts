import { computed, readonly, ref } from 'vue'
import { DEFAULT_SKIN } from '@/ledger/skins/catalogue'
import { applySkinToDocument, customSkinVersion, resolveSkin } from './skins'

const skinId = ref(DEFAULT_SKIN)
export const currentSkinId = readonly(skinId)

/** The skin that the page wears. */
export const currentTheme = computed(() => {
  void customSkinVersion.value
  return resolveSkin(skinId.value)
})

export function wearSkin(id: string) {
  skinId.value = id
  applySkinToDocument(currentTheme.value)
}
