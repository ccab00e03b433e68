/** The opacity of each station that is paler than the others, because it has been quiet. */
export type StationFades = ReadonlyMap<string, number>;
