export { RootLayout as default } from '../shell/root-layout';

/** A screen that is opened by its address has the tabs below it, as if it had been reached from there. */
export const unstable_settings = { anchor: '(tabs)' };
