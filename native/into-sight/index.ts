import type { BringIntoSight } from './api';

/** A phone's lists are scrolled by those who have drawn them only. */
export const bringIntoSight: BringIntoSight = () => {};
