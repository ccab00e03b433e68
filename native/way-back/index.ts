import type { CameBack, KeepBackInside } from './api';

export const keepBackInside: KeepBackInside = () => ({ async leave() {}, forget() {} });

export const cameBack: CameBack = async () => {};
