;(function () {
  var agent = navigator.userAgent.toLowerCase()
  var harmony = /harmony|huawei|honor/.test(agent)
  // Harmony is asked first: an agent naming both Huawei and Android gets 48px, not 40px.
  var height = harmony ? '48px' : /android|iphone|ipad/.test(agent) ? '40px' : '0px'
  document.documentElement.style.setProperty('--app-status-bar-height', height)
  if (harmony) document.documentElement.classList.add('is-harmonyos')
})()
