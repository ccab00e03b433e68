/** Something that the person at the terminal can put right: the host says this one sentence and ends. */
export class CannotStart extends Error {}
