import type { OtaPointsFeed } from './points-log';
import { unbuilt } from './unbuilt';

/** The user's points log from a time on, kept new while `active`. */
export const useOtaPoints: (active: boolean, since: number) => OtaPointsFeed = unbuilt;
