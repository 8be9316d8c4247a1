/** Why Wrenfold can't start, in words for the person who starts it. */
export class StartFailure extends Error {}
