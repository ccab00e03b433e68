/*
 * Null, since a web page has no Android package to replace.
 */
import type { SideloadApk } from './api';

export const sideloadApk: SideloadApk | null = null;
