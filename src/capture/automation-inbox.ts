// What the inbox and the shell of the application load of this room.

export {
  captureAutomationEvent,
  clearAllAutomationInbox,
  dismissAutomationEvent,
  localAutomationEvents,
  setAutomationState,
} from './captures'
export { confirmAutomationEvent } from './confirm'
export { AutomaticCaptureReviewRequired } from '@/ledger/capture/decision'
