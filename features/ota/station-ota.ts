import { cachedCardStyle, refreshCardStyle } from './card-style';
import { freshPoints, keptPoints } from './points-keeper';
import { cachedOtaNow, refreshOtaNow, refreshOtaOp, refreshOtaStation } from './site-client';
import type { OtaSiteService } from './site-service';

export const otaSiteService: OtaSiteService = {
  cachedOtaNow: async () => cachedOtaNow(),
  refreshOtaNow,
  refreshOtaStation,
  refreshOtaOp,
  keptPoints: async (callsign) => keptPoints(callsign),
  freshPoints,
  cachedCardStyle: async () => cachedCardStyle(),
  refreshCardStyle,
};
