/** The lock stays as it is. The message is a sentence for the person. */
export class LockRefusal extends Error {}
