export type MovedNodeOperation = 'removeChild' | 'insertBefore';

/**
 * A browser that translates the page takes its texts out of their places, and the app then fails where it wants to change
 * them. From the call on it steps past them, and reports each kind of step with whether the page is translated.
 */
export type GuardTranslatedPage = (report: (operation: MovedNodeOperation, isTranslated: boolean) => void) => void;
