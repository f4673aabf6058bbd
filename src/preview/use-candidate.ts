/*
 * Lets the page wear skins sent by its parent window and reports back on them. A request is
 * checked asynchronously, then put on the document, and answered after Vue has rendered. Requests
 * may overlap, so a shared counter decides which one still counts.
 */
import { nextTick, onScopeDispose, shallowRef } from 'vue'
import { DEFAULT_SKIN, findBuiltinSkin, type SkinTheme } from '@/ledger/skins/catalogue'
import { skinPackageTheme } from '@/ledger/skins/package/package-theme'
import { validateSkinPackage } from '@/ledger/skins/package/validate'
import { decodePicture } from '@/skins/library/decode-picture'
import { SAFE_TOPS } from '@/skins/studio/phone/devices'
import { hear, type PreviewAnswer, type PreviewRequest } from '@/skins/studio/phone/preview-messages'
import { applySkinToDocument } from '@/ui/skins/skins'

/** The skin that the studio asks this page to wear. What can't be worn changes nothing. */
export function useCandidate() {
  const theme = shallowRef<SkinTheme>(findBuiltinSkin(DEFAULT_SKIN)!)
  applySkinToDocument(theme.value)
  let newest = 0

  async function wear(request: PreviewRequest) {
    if (request.type !== 'coinquill:skin-preview') return
    const { revision } = request
    const number = ++newest
    try {
      const skin = await validateSkinPackage(request.package, decodePicture)
      // A later request, or the end of the scope, has raised `newest` meanwhile. Nothing has been
      // changed yet, so the old skin stays whole.
      if (number !== newest) return
      coverTop(request.safeTop)
      theme.value = skinPackageTheme(skin, 'preview')
      applySkinToDocument(theme.value)
      await nextTick()
      if (number === newest) answer({ type: 'coinquill:skin-preview-rendered', revision })
    } catch (error) {
      console.warn('The skin is refused:', error)
      if (number === newest) answer({ type: 'coinquill:skin-preview-error', revision })
    }
  }

  const stop = hear(() => parent, wear)
  onScopeDispose(() => {
    // Makes a check that is still running stale, so it can't dress the document or answer
    // afterwards.
    newest++
    stop()
  })
  // Only now, with the listener in place, may the parent send its first skin.
  answer({ type: 'coinquill:skin-preview-ready' })

  return theme
}

const answer = (message: PreviewAnswer) => parent.postMessage(message, location.origin)

function coverTop(asked: unknown) {
  // `Number(null)` would be 0, a real height, so a missing value becomes NaN, which equals nothing
  // and falls to the first entry.
  const { value } = SAFE_TOPS.find((top) => top.value === Number(asked ?? Number.NaN)) ?? SAFE_TOPS[0]!
  document.documentElement.style.setProperty('--app-status-bar-height', `${value}px`)
}
