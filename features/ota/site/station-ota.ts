/*
 * Gathers the functions of the client, the points keeper and the card style into the one service
 * object that screens ask.
 */
import { cachedCardStyle, refreshCardStyle } from '../share/card-style';
import { keptOtaPoints, refreshOtaPoints } from './points-keeper';
import { cachedOtaNow, refreshOtaNow, refreshOtaOp, refreshOtaStation } from './site-client';
import type { OtaSiteService } from './site-service';

export const otaSiteService: OtaSiteService = {
  // Wrapped because the interface promises a Promise.
  cachedOtaNow: async () => cachedOtaNow(),
  refreshOtaNow,
  refreshOtaStation,
  refreshOtaOp,
  keptOtaPoints: async (callsign) => keptOtaPoints(callsign),
  refreshOtaPoints,
  cachedCardStyle: async () => cachedCardStyle(),
  refreshCardStyle,
};
