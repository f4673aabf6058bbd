/*
 * Sends the skin and the height of the status bar to the page in the preview frame, and keeps
 * whether it is shown or has failed. Each request gets a higher number, and answers with another
 * number are ignored. A change of skin or height sends anew, and the listener goes with the scope.
 */
import { onScopeDispose, ref, toRaw, watch, type Ref } from 'vue'
import type { SkinPackage } from '@/ledger/skins/package/skin-package'
import { hear, type PreviewAnswer, type PreviewRequest } from './preview-messages'

/** Keeps the page on the phone in the skin. Only what it says about the newest request counts. */
export function usePreviewPage(
  frame: Readonly<Ref<HTMLIFrameElement | null>>,
  skin: () => SkinPackage,
  safeTop: Readonly<Ref<number>>,
) {
  const isShown = ref(false)
  const failure = ref('')
  let revision = 0

  function send() {
    isShown.value = false
    failure.value = ''
    const page = frame.value?.contentWindow
    if (!page) return
    // The package is sent without Vue's outer proxy, because postMessage can't clone a proxy and
    // would throw.
    const request: PreviewRequest = {
      type: 'coinquill:skin-preview',
      package: toRaw(skin()),
      safeTop: safeTop.value,
      revision: ++revision,
    }
    try {
      page.postMessage(request, location.origin)
    } catch (error) {
      console.warn('The skin could not be sent to its preview:', error)
      failure.value = '预览暂时无法载入，请重新选择皮肤包'
    }
  }

  function take(answer: PreviewAnswer) {
    // This message bears no number, so it has to be handled before the comparison. A page that
    // loads again gets the current skin this way.
    if (answer.type === 'coinquill:skin-preview-ready') return send()
    if (answer.revision !== revision) return
    if (answer.type === 'coinquill:skin-preview-rendered') isShown.value = true
    if (answer.type === 'coinquill:skin-preview-error') failure.value = '预览校验失败，请重新导入皮肤包'
  }

  watch([skin, safeTop], send)
  onScopeDispose(hear(() => frame.value?.contentWindow, take))

  return { isShown, failure, send }
}
