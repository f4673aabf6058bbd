// Its syntax is old, since it speaks to browsers that cannot run the application and would show nothing at all.
;(function () {
  var refusal = whyNot()
  if (refusal) {
    document.write('<p style="margin: 25vh 24px; font: 18px/1.6 sans-serif">' + refusal)
    return window.stop()
  }
  var agent = navigator.userAgent.toLowerCase()
  var harmony = /harmony|huawei|honor/.test(agent)
  var height = harmony ? '48px' : /android|iphone|ipad/.test(agent) ? '40px' : '0px'
  document.documentElement.style.setProperty('--app-status-bar-height', height)
  if (harmony) document.documentElement.classList.add('is-harmonyos')

  function whyNot() {
    if (!window.AbortSignal || !AbortSignal.timeout || !CSS.supports('height', '1dvh')) {
      return '这个浏览器太旧，打不开禾禾记账，请更新到 Chrome 108、Safari 16.4、Firefox 121 或更新的版本。'
    }
    try {
      if (window.localStorage) return ''
    } catch (error) {
      // A browser that keeps nothing forbids even the look at it.
      console.warn(error)
    }
    return '浏览器不让这个网页保存数据，账目没有地方可记。请在浏览器的设置里关闭“阻止所有 Cookie”，再刷新页面。'
  }
})()
