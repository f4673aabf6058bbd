// `npm run bench` takes these from here, for what it measures on the server.
export { askAssistant } from './asking'
export { keepTenYears } from './household'
