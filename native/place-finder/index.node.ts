import type { FindPlace } from './api';

/** Names are for people, who look at a page. */
export const findPlace: FindPlace = async () => null;
