/*
 * Gives the answers from which the first run starts. What this build has no service for begins as
 * null, which counts as not asked; the licence has to be agreed to by hand.
 */
import { STATION_FEATURES } from '../../engine/station-features';
import { analyticsDefaultsToOn, analyticsIsConfigured } from '../../foundation/reports/analytics';
import type { OnboardingAnswers } from './answers';

const HOUSE = { table: '/', code: '-' };

/** What holds until the user says otherwise. */
export function firstAnswers(): OnboardingAnswers {
  return {
    callsign: '',
    symbol: HOUSE,
    agreed: false,
    beaconing: true,
    place: null,
    aprsIs: true,
    history: STATION_FEATURES.cloud ? true : null,
    usageData: analyticsIsConfigured() ? analyticsDefaultsToOn() : null,
    radio: null,
  };
}
