/** A command that the login check held back longer before the login is left to the user. */
export const RESEND_WITHIN_MS = 600_000;
