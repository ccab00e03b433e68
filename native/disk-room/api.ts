/** How many bytes the disk still takes on which the station keeps its data. Null where the platform doesn't say. */
export type DiskRoom = (() => Promise<number>) | null;
