import type { KeepBackInside } from './api';

export const keepBackInside: KeepBackInside = () => ({ async leave() {}, forget() {} });
