/** A direction in the sky: degrees from true north through east, and degrees above the horizon. */
export interface SkyDirection {
  readonly azimuth: number;
  readonly elevation: number;
}

/** One pass of the ISS over a place. Times are milliseconds since the epoch, angles degrees. */
export interface IssPass {
  readonly riseAt: number;
  readonly maxAt: number;
  readonly setAt: number;
  readonly maxElevation: number;
  readonly riseAzimuth: number;
  readonly maxAzimuth: number;
  readonly setAzimuth: number;
}
