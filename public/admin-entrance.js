// Hands the token of a link, or one that is typed, to the server, which lets this browser into the console.
const ENTRANCE = '/entrance-secret-key'

const field = document.querySelector('#entry-token')
const button = document.querySelector('button')
const status = document.querySelector('#entry-status')
/** Where in the console somebody was going. */
let place = ''

document.querySelector('form').addEventListener('submit', (event) => {
  event.preventDefault()
  const token = field.value
  field.value = ''
  void openEntrance(token)
})
// A link that is pasted over this page's own address loads nothing.
window.addEventListener('hashchange', takeLink)
takeLink()

/** The token stays neither in the address nor in the history. */
function takeLink() {
  const token = new URLSearchParams(location.hash.slice(1)).get('token')
  if (!token) place = location.hash
  history.replaceState(null, '', ENTRANCE)
  if (token) void openEntrance(token)
}

async function openEntrance(token) {
  if (button.disabled) return
  button.disabled = true
  tell('正在验证入口…')
  const refusal = await askServer(token.trim())
  if (!refusal) return location.replace(`/admin-console/${place}`)
  tell(refusal, true)
  button.disabled = false
  field.focus()
}

/** Why the token does not open the console, if it does not. */
async function askServer(token) {
  try {
    const { status: code } = await fetch(ENTRANCE, { method: 'POST', body: token, cache: 'no-store' })
    if (code === 204) return ''
    return code === 429 ? '尝试次数过多，请稍后再试。' : '入口令牌无效，请核对后重试。'
  } catch {
    return '连接失败，请稍后再试。'
  }
}

function tell(sentence, hasFailed = false) {
  status.textContent = sentence
  status.classList.toggle('failed', hasFailed)
}
