/** The query by which our web sites learn that a visitor came from the app, and from which place in it. */
export function campaignQuery(place: string, version: string): string {
  return [
    'mtm_campaign=in-app',
    'mtm_source=quilvane',
    'mtm_medium=app',
    `mtm_content=${encodeURIComponent(place)}`,
    `mtm_kwd=v${encodeURIComponent(version)}`,
  ].join('&');
}
