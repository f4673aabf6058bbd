import { ref } from 'vue'

/** How many payments wait for a person, as the inbox has counted them last. */
export const waitingPayments = ref(0)
