// Its syntax is old, since it speaks to browsers that cannot run the application and would show nothing at all.
;(function () {
  if (!window.AbortSignal || !AbortSignal.timeout || !CSS.supports('height', '1dvh')) {
    var sentence =
      '这个浏览器太旧，打不开禾禾记账，请更新到 Chrome 108、Safari 16.4、Firefox 121 或更新的版本。'
    document.write('<p style="margin: 25vh 24px; font: 18px/1.6 sans-serif">' + sentence)
    return window.stop()
  }
  var agent = navigator.userAgent.toLowerCase()
  var harmony = /harmony|huawei|honor/.test(agent)
  var height = harmony ? '48px' : /android|iphone|ipad/.test(agent) ? '40px' : '0px'
  document.documentElement.style.setProperty('--app-status-bar-height', height)
  if (harmony) document.documentElement.classList.add('is-harmonyos')
})()
