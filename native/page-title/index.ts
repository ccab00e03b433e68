import type { PageTitle } from './api';

/** The systems of phones tell by themselves which screen has come. */
export const pageTitle: PageTitle = { followScreen: () => () => {}, renameScreen() {} };
