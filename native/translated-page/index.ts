import type { GuardTranslatedPage } from './api';

/** There is no page. */
export const guardTranslatedPage: GuardTranslatedPage = () => {};
